import { takeCatalog } from '../../shared/business/answers.ts'
import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { isOwnerOrManager, isOwnerRole } from '../../shared/business/person.ts'
import { readCatalog } from '../../shared/business/reads.ts'
import {
  CATALOG_ADDONS,
  CATALOG_CATEGORIES,
  CATALOG_SERVICES,
  changed,
  oncePerChange,
} from '../../shared/business/store.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import { latest } from '../../shared/platform/latest.ts'
import { readAll } from '../../shared/platform/rows.ts'
import {
  CatalogEdit,
  type CommissionRow,
  opCount,
  type StoredCatalog,
  validate,
  vehicleTypes,
} from '../../shared/rules/catalog/catalog.ts'
import { holdTyped } from '../../shared/ui/layers/typed.ts'

let commissions: CommissionRow[] | null = null

/** What the console knows of the catalog. */
const storedCatalog = oncePerChange<StoredCatalog>(() => ({
  categories: [...CATALOG_CATEGORIES],
  services: [...CATALOG_SERVICES],
  addons: [...CATALOG_ADDONS],
  commissions,
  vehicleTypes: vehicleTypes(APP_CONFIG.settings?.vehicle_types),
}))

/** The catalog as it is being edited. Whoever leaves in the middle of it goes on with it later. */
export const editor = {
  /** Nothing can be edited before the rows are there: what was never read must not be written. */
  state: 'reading' as 'reading' | 'ready' | 'failed',
  saving: false,
  error: '',
  query: '',
  /** How many packages of each category are drawn. */
  drawn: new Map<string, number>(),
  /** Packages and add-ons whose forms are open; the others are lines. */
  open: new Set<string>(),
  /** Packages that were added on this page stay in sight, however long their category is. */
  added: new Set<string>(),
  edit: new CatalogEdit(storedCatalog()),
}

export const canEdit = isOwnerRole

/** What only brings rows into today's form is stored without a word, unless something is wrong with them. */
export function isDirty(): boolean {
  const { state, edit } = editor
  if (state !== 'ready' || !canEdit() || !opCount(edit.ops())) return false
  return edit.isDirty || validate(edit.form).length > 0
}

holdTyped('changes in Products & Services', isDirty)

/** What nobody touched here follows what others store. */
export function followStored(): void {
  editor.edit.follow(storedCatalog())
}

/** Begins anew from what the console knows. */
export function newEdit(): void {
  editor.edit = new CatalogEdit(storedCatalog())
  editor.error = ''
}

/** Reads the catalog for the whole console. Answers whether all of it could be read. */
export async function loadCatalog(): Promise<boolean> {
  const [missed] = await Promise.all([
    // The types come first: the catalog's own list of them follows from both.
    Promise.all([readCatalogRows(), readVehicleTypes()]).then(([rows]) => takeCatalog(rows)),
    readCommissions(),
  ])
  changed()
  return !missed.some(Boolean)
}

/** Waits for all, so that nothing else takes over half of them. */
async function readCatalogRows() {
  const reads = readCatalog()
  await Promise.all(Object.values(reads))
  return reads
}

const vehicleTypesRead = latest()

async function readVehicleTypes(): Promise<void> {
  if (!isOwnerRole()) return
  const isCurrent = vehicleTypesRead()
  const { data, error } = await db
    .from('business_settings')
    .select('vehicle_types,former_vehicle_types')
    .eq('business_id', BUSINESS_ID)
  if (!isCurrent()) return
  if (error) console.warn('[catalog] vehicle types not read:', error.message)
  else if (APP_CONFIG.settings) Object.assign(APP_CONFIG.settings, data[0])
}

/** Those that are known stay when they can't be read: one that was typed here still has to be stored. */
async function readCommissions(): Promise<void> {
  if (!isOwnerOrManager()) return
  try {
    commissions = await readAll((from, to) =>
      db.from('service_commissions').select('service_id,commission_pct').order('service_id').range(from, to),
    )
  } catch (error) {
    console.warn('[catalog] commission % not available:', error)
  }
}
