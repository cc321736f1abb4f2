import { logLine } from '../../shared/business/activity-log.ts'
import { CATALOG_SERVICES } from '../../shared/business/store.ts'
import { askAgain } from '../../shared/platform/ask-again.ts'
import { latest } from '../../shared/platform/latest.ts'
import { isUnanswered, messageOf, NoAnswer } from '../../shared/platform/rows.ts'
import { opCount, validate } from '../../shared/rules/catalog/catalog.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { showErrors } from '../../shared/ui/sheet/edit-sheet/errors.ts'
import { removePictures } from '../core/public-picture.ts'
import { activeView, redraw } from '../core/views.ts'
import { canEdit, editor, followStored, isDirty, loadCatalog, newEdit } from './load.ts'
import { photosSent } from './photo.ts'
import { writeCatalog } from './write.ts'

/**
 * Products & Services from its opening to its saving. What is edited stands in load.ts; the whole catalog is one form with one
 * "Save catalog". It writes what differs from the stored rows, in one call (write.ts).
 */

const ERRORS_SHOWN = 3
const DUPLICATE = '23505'

const newLine = () => logLine('settings', 'saved', { ref: 'Products & Services' }, 'Products & Services updated')

/** Until a save has come through, the next press goes on with it. */
let line = newLine()

const ask = latest()

/** Each coming to the view begins with what is stored now, or goes on where the person left. */
export async function openCatalog(): Promise<void> {
  if (editor.saving) return
  const isCurrent = ask()
  followStored()
  if (!isDirty()) editor.state = 'reading'
  redraw()
  const isRead = await loadCatalog()
  // Whoever came back meanwhile waits for a later answer.
  if (!isCurrent() || editor.state === 'ready') return
  // Rows from before categories are brought into today's form, so that nobody finds changes that they did not make.
  if (isRead) await saveCatalog({ quiet: true })
  if (editor.state === 'reading') editor.state = isRead ? 'ready' : 'failed'
  if (!isRead) askAgain(null, openAgain)
  redraw()
}

const openAgain = () => activeView() === 'products' && openCatalog()

export function discardEdits(): void {
  newEdit()
  line = newLine()
  // A save without an answer may have stored some of them.
  void loadCatalog()
}

export async function saveCatalog({ quiet = false } = {}): Promise<void> {
  if (editor.saving || !canEdit()) return
  editor.saving = true
  editor.error = ''
  redraw()
  try {
    if (!quiet) {
      const form = document.querySelector('.cat-editor')
      if (form && !showErrors(form, null, () => undefined)) return
      await photosSent()
    }
    if (isRight(quiet)) await store(quiet)
  } finally {
    editor.saving = false
    redraw()
    // Whoever went to another view meanwhile doesn't see the bar.
    if (!quiet && editor.error && activeView() !== 'products') showToast(editor.error, 'error')
  }
}

function isRight(quiet: boolean): boolean {
  const errors = validate(editor.edit.form)
  if (!quiet) editor.error = errors.slice(0, ERRORS_SHOWN).join(' ')
  return !errors.length
}

const photosShown = () => CATALOG_SERVICES.flatMap(({ image_url }) => image_url ?? [])

/** What packages showed since the last save: what none of them shows after the next one can go. */
let photos: ReadonlySet<string> = new Set()

/** Writes what differs from what is stored by now, others' changes included. */
async function store(quiet: boolean): Promise<void> {
  const { edit } = editor
  const missing = () => edit.ops({ skipTaxable: quiet })
  if (!quiet && !(await loadCatalog())) return tellFailure('The catalog could not be read')
  followStored()
  photos = new Set([...photos, ...photosShown()])
  if (tellDeleted()) return
  edit.settleSlugs()
  if (!isRight(quiet) || (quiet && !opCount(missing()))) return
  edit.columns()
  try {
    await writeCatalog(missing(), quiet ? undefined : line)
  } catch (error) {
    const isRead = await loadCatalog()
    followStored()
    // Another Owner's console has just done the same.
    if ((quiet && isDuplicate(error)) || (isRead && tellDeleted())) return
    if (!isRead && isUnanswered(error)) {
      editor.error = new NoAnswer().message
      return
    }
    if (!isRead || opCount(missing())) return tellFailure(reasonOf(error))
    // Only the answer was lost.
    edit.columns()
  }
  edit.stored()
  await finish(quiet)
}

async function finish(quiet: boolean): Promise<void> {
  if (!quiet) {
    showToast('Products & Services saved', 'success')
    line = newLine()
  }
  if (!(await loadCatalog())) {
    editor.state = 'failed'
    return
  }
  followStored()
  const shown = photosShown()
  removePictures([...photos].filter((photo) => !shown.includes(photo)))
  photos = new Set(shown)
  // What was added here and on another device may stand in the same place of the order.
  if (!quiet) await store(true)
}

function tellFailure(reason: string): void {
  editor.error = `Could not save everything: ${reason}. Your changes are still here — fix it and save again.`
}

function tellDeleted(): boolean {
  const gone = editor.edit.forgetDeleted()
  if (gone.length) tellFailure(`${gone.join(', ')} was deleted on another device`)
  return gone.length > 0
}

const isDuplicate = (error: unknown) => (error as { code?: string }).code === DUPLICATE

/** Rows bring their own ids, so only the name in a category's link can be taken. */
const reasonOf = (error: unknown) =>
  isDuplicate(error)
    ? 'A category of the same name was just added on another device'
    : messageOf(error).replace(/\.$/, '')
