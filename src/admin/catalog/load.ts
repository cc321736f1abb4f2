import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { isOwnerOrManager, isOwnerRole } from '../../shared/business/person.ts'
import { readCatalog } from '../../shared/business/reads.ts'
import { CATALOG_ADDONS, CATALOG_CATEGORIES, CATALOG_SERVICES, changed } from '../../shared/business/store.ts'
import { takeCatalog } from '../../shared/business/taking.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import { readAll } from '../../shared/platform/rows.ts'
import {
  buildDraft,
  type CatalogDraft,
  type CommissionRow,
  diff,
  nothingSent,
  opCount,
} from '../../shared/rules/catalog/catalog.ts'
import { holdTyped } from '../../shared/ui/layers/typed.ts'
import type { Baseline } from './send-changes.ts'

/** The catalog as it is being edited. */
export const editor = {
  /** Nothing can be edited before the rows are there: what was never read must not be written. */
  state: 'reading' as 'reading' | 'ready' | 'failed',
  saving: false,
  error: '',
  query: '',
  draft: { categories: [], addons: [] } as CatalogDraft,
  baseline: { categories: [], services: [], addons: [], commissions: null, sent: nothingSent() } as Baseline,
  /** What the packages showed when the draft was made; what no package shows after a save can go. */
  photos: [] as string[],
}

export const canEdit = isOwnerRole
export const isDirty = () => canEdit() && opCount(diff(editor.baseline, editor.draft)) > 0

holdTyped('changes in Products & Services', isDirty)

/** Whether somebody left in the middle of changes and can go on with them. */
export const isInterrupted = () => editor.state === 'ready' && isDirty() && arePricesTheirs()

/** On another device they may have been given to other vehicle types. */
function arePricesTheirs(): boolean {
  const types = new Map(CATALOG_SERVICES.map(({ id, vehicle_type }) => [id, vehicle_type]))
  const { services, sent } = editor.baseline
  return services.every(
    ({ id, vehicle_type }) =>
      !types.has(id) || types.get(id) === vehicle_type || sent.services.get(id)?.has('vehicle_type'),
  )
}

/** What is being edited follows the names that vehicle types got here. */
export function renameTypes(names: ReadonlyMap<string, string>): void {
  const { draft, baseline } = editor
  const prices = draft.categories.flatMap(({ packages }) => packages.flatMap(({ rows }) => rows))
  for (const price of [...prices, ...baseline.services]) {
    price.vehicle_type = names.get(price.vehicle_type ?? '') ?? price.vehicle_type
  }
}

let commissions: CommissionRow[] | null = null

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

async function readVehicleTypes(): Promise<void> {
  if (!isOwnerRole()) return
  const { data, error } = await db.from('business_settings').select('vehicle_types').eq('business_id', BUSINESS_ID)
  if (error) console.warn('[catalog] vehicle types not read:', error.message)
  else if (APP_CONFIG.settings && data[0]) APP_CONFIG.settings.vehicle_types = data[0].vehicle_types
}

async function readCommissions(): Promise<void> {
  commissions = null
  if (!isOwnerOrManager()) return
  try {
    commissions = await readAll((from, to) =>
      db.from('service_commissions').select('service_id,commission_pct').order('service_id').range(from, to),
    )
  } catch (error) {
    console.warn('[catalog] commission % not available:', error)
  }
}

/** Begins anew from what the console knows. */
export function newDraft(): void {
  const copy = <Row extends object>(rows: readonly Row[]) => rows.map((row) => ({ ...row }))
  const baseline = {
    categories: copy(CATALOG_CATEGORIES),
    services: copy(CATALOG_SERVICES),
    addons: copy(CATALOG_ADDONS),
    commissions,
    sent: nothingSent(),
  }
  editor.baseline = baseline
  editor.draft = buildDraft(baseline.categories, baseline.services, baseline.addons, commissions)
  editor.photos = [...new Set(baseline.services.flatMap(({ image_url }) => image_url ?? []))]
  editor.error = ''
}
