import { logActivity } from '../../shared/business/activity-log.ts'
import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { deleteOnce } from '../../shared/business/new-rows.ts'
import { CATALOG_ADDONS, CATALOG_CATEGORIES, CATALOG_SERVICES } from '../../shared/business/store.ts'
import { latest } from '../../shared/platform/latest.ts'
import { changedRows, messageOf, readIn, rowsOf } from '../../shared/platform/rows.ts'
import { diff, opCount, validate } from '../../shared/rules/catalog/catalog.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { removePictures } from '../core/public-picture.ts'
import { redraw } from '../core/views.ts'
import { canEdit, editor, isDirty, isInterrupted, loadCatalog, newDraft } from './load.ts'
import { photosSent } from './photo.ts'
import { type CatalogTable, type CatalogTables, forgetDeleted, sendChanges, settleSlugs } from './send-changes.ts'

const ERRORS_SHOWN = 3
const DUPLICATE = '23505'

const tables: CatalogTables = {
  put: (table, rows) => changedRows(store(table, rows)),
  change: async (table, id, columns) => {
    await changedRows(db.from(table).update(columns).eq('id', id).select('id'))
  },
  remove: (table, ids) => deleteOnce(table, ...ids),
  categoriesOf: async (addon) => {
    const rows = rowsOf(await db.from('business_addons').select('category_ids').eq('id', addon))
    return rows[0]?.category_ids ?? null
  },
  putCommissions: async (rows) => {
    await changedRows(
      db
        .from('service_commissions')
        .upsert([...rows], { onConflict: 'service_id' })
        .select('service_id'),
    )
  },
  removeCommissions: async (services) => {
    await readIn(services, (group) =>
      db.from('service_commissions').delete().in('service_id', group).select('service_id'),
    )
  },
}

function store(table: CatalogTable, rows: readonly { id: string }[]) {
  const stamped = rows.map((row) => ({ ...row, business_id: BUSINESS_ID }))
  return db
    .from(table)
    .upsert(stamped as never[])
    .select('*')
}

const ask = latest()

/** Each coming to the view begins with what is stored now, or goes on where the person left. */
export async function openCatalog(): Promise<void> {
  if (editor.saving || isInterrupted()) return
  const isCurrent = ask()
  editor.state = 'reading'
  newDraft()
  redraw()
  const isRead = await loadCatalog()
  // Whoever came back meanwhile may be typing by the time this answer is there.
  if (!isCurrent()) return
  if (isRead) {
    newDraft()
    // Rows from before categories are brought into today's form, so that nobody finds changes that they did not make.
    await saveCatalog({ quiet: true })
    if (editor.state === 'reading') editor.state = 'ready'
  } else editor.state = 'failed'
  redraw()
}

/** What others changed shows at once, unless somebody is editing here. */
export async function followCatalog(): Promise<void> {
  const isFree = () => editor.state === 'ready' && !editor.saving && !isDirty()
  // A photo that is still on its way belongs to the draft.
  await photosSent()
  if (!isFree() || !(await loadCatalog()) || !isFree()) return
  newDraft()
  redraw()
}

export async function saveCatalog({ quiet = false } = {}): Promise<void> {
  if (editor.saving || !canEdit()) return
  editor.saving = true
  editor.error = ''
  redraw()
  try {
    await photosSent()
    await sendIfRight(quiet)
  } finally {
    editor.saving = false
    redraw()
  }
}

async function sendIfRight(quiet: boolean): Promise<void> {
  const { draft, baseline } = editor
  settleSlugs(draft, baseline, CATALOG_CATEGORIES)
  const errors = validate(draft)
  if (!errors.length && opCount(diff(baseline, draft, { skipTaxable: quiet }))) await send(quiet)
  else if (!quiet) editor.error = errors.slice(0, ERRORS_SHOWN).join(' ')
}

async function send(quiet: boolean): Promise<void> {
  const { draft, baseline, photos } = editor
  try {
    await sendChanges(baseline, draft, tables, { quiet })
  } catch (error) {
    const isRead = await loadCatalog()
    // Another Owner's console has just done the same.
    if (quiet && isRead && isDuplicate(error)) return newDraft()
    const stored = { categories: CATALOG_CATEGORIES, services: CATALOG_SERVICES, addons: CATALOG_ADDONS }
    const gone = isRead ? forgetDeleted(baseline, draft, stored) : []
    const reason = gone.length ? `${gone.join(', ')} was deleted on another device` : reasonOf(error)
    editor.error = `Could not save everything: ${reason}. Your changes are still here — fix it and save again.`
    return
  }
  if (!quiet) {
    showToast('Products & Services saved', 'success')
    logActivity('settings', 'saved', { ref: 'Products & Services' }, 'Products & Services updated')
  }
  if (await loadCatalog()) {
    const shown = new Set(CATALOG_SERVICES.map(({ image_url }) => image_url))
    removePictures(photos.filter((photo) => !shown.has(photo)))
    newDraft()
    // What was added here and on another device may stand in the same place of the order.
    if (!quiet) await sendIfRight(true)
  } else editor.state = 'failed'
}

const isDuplicate = (error: unknown) => (error as { code?: string }).code === DUPLICATE

/** Rows bring their own ids, so only the name in a category's link can be taken. */
const reasonOf = (error: unknown) =>
  isDuplicate(error)
    ? 'A category of the same name was just added on another device'
    : messageOf(error).replace(/\.$/, '')
