/*
 * Opens a sheet for the lines of a stored job and its hand-set total, and stores what was changed.
 * The fields and the checks share one state object, which RecordForm makes out of the stored job.
 * Before a save, the person may be asked whether a hand-set total still holds. The save then loads
 * the job anew, checks the state again, writes the lines and after them the price columns. These
 * are two separate writes, so the lines can be stored although the price fails; isWritten
 * remembers that until the sheet closes and the caller gets the answer.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { jobLine, telling } from '../business/activity-log.ts'
import { db } from '../business/backend.ts'
import { changeJob, loadJob, writeJob } from '../business/jobs.ts'
import { mayNotSeePrices } from '../business/money.ts'
import { RecordForm } from '../business/record-form.ts'
import type { JobRecord } from '../business/records/job.ts'
import { findCustomer, findJob } from '../business/store.ts'
import { holds } from '../business/stored.ts'
import { staysByHand } from '../money/set-by-hand.ts'
import { failureText } from '../platform/rows.ts'
import { toCents } from '../rules/values/cents.ts'
import type { Line } from '../rules/values/followers.ts'
import { moneyField } from '../ui/fields/amount-fields.ts'
import { showToast } from '../ui/layers/toast.ts'
import { rows } from '../ui/lists/row.ts'
import { field, switchRow } from '../ui/sheet/edit-sheet.ts'
import { customerRow } from './customer-card.ts'
import { linesOf, totalOf } from './lines.ts'
import { linesCard } from './lines-card.ts'
import { overrideColumns, type SavedLines, savedLines, savedProblems, totalByHand } from './saved-lines.ts'
import { type BuilderView, openSheet } from './sheet.ts'

/** Edits the lines of a saved job; answers whether anything was written. */
export function editItems(jobId: string): Promise<boolean> {
  const known = findJob(jobId)
  if (!known) return Promise.resolve(false)
  // Answered in onClose alone. A save that fails leaves the promise open, so the person can try
  // again on the same sheet.
  return new Promise((resolve) => {
    let isWritten = false
    // One line, however many tries it takes.
    const line = jobLine(known, 'Line items changed')
    const edit = new RecordForm({
      find: () => findJob(jobId),
      form: (job = known) => savedLines(job),
      columns: overrideColumns,
      together: [['price_override', 'price_override_reason']],
      lists: ['vehicles'],
      lines: ['items'],
      aside: ['customerId', 'vehicles'],
      read: () => loadJob(jobId),
      // The sheet is declared further down, so it may only be read inside a function here. A
      // redraw asked for before openSheet has returned would throw.
      redraw: () => sheet.redraw(),
    })
    const state = edit.form
    // Remembers a yes to the question in beforeSave, so that another try at saving doesn't ask it
    // again.
    let isKept = false
    const sheet = openSheet({
      title: 'Line items',
      saveLabel: 'Save line items',
      discardQuestion: 'Discard your changes?',
      body: (refresh) => form({ state, refresh }),
      validate: () => savedProblems(state, !mayNotSeePrices()),
      isDirty: () => edit.isDirty,
      async beforeSave() {
        const [byHand, ofLines] = [totalByHand(state), totalOf(state)]
        // Both totals are in dollars. If the override was stored over lines of 180 and they still
        // come to 180, there is nothing to ask; at 230 the person decides whether the total set by
        // hand stays.
        const isSame = ofLines === findJob(jobId)?.priceOverride?.originalTotal
        // Whoever set it just now, or may not see it, isn't asked.
        if (isKept || byHand === null || isSame || edit.writes('price_override') || mayNotSeePrices()) return
        isKept = await staysByHand(byHand, ofLines)
        // Dropping the override here, before save runs, lets edit.columns() see the change along
        // with the lines.
        if (!isKept) state.override = null
      },
      async save() {
        try {
          // The job is read again because its stored lines decide below whether the changed ones
          // are enough or the whole list has to go.
          const job = await loadJob(jobId)
          // Two people together may have taken off the last line.
          const [wrong] = Object.values(savedProblems(state, !mayNotSeePrices()))
          // Thrown inside the try, so the message gets the same opening words as a failed write.
          if (wrong) throw new Error(wrong)
          const { changed, removed } = edit.lineChange('items')
          if (changed.length || removed.length) {
            // The first edit of a job from before lines existed stores all of them.
            const p_items = job.items.length ? changed : linesOf(state)
            const change = { p_job: jobId, p_items, p_removed: removed }
            // The last function tells from a job whether this change is already in it: it gives
            // true if so, and undefined if the job is absent or differs.
            await writeJob(
              jobId,
              async () => {
                await telling(db.rpc('job_save_items', change), line).throwOnError()
                return true
              },
              (now) => (now && hasLines(now, p_items, removed)) || undefined,
            )
            // Set before the price is tried. If that fails and the person then leaves, the caller
            // still hears that something was written.
            isWritten = true
          }
          const price = edit.columns()
          if (Object.keys(price).length) {
            await changeJob(job, { columns: price, lines: [line] })
            isWritten = true
          }
        } catch (error) {
          throw new Error(failureText("Couldn't save the line items:", error))
        }
        if (!isWritten) return
        showToast('Line items saved', 'success')
      },
      onClose() {
        edit.close()
        resolve(isWritten)
      },
    })
  })
}

/**
 * Compares by id and ignores lines that somebody else added. With a wanted and b removed, a job
 * holding a and c passes if a has the wanted values; one holding a and b does not.
 */
const hasLines = ({ items }: JobRecord, wanted: readonly Line[], removed: readonly string[]) =>
  wanted.every((line) => items.some((item) => item.id === line.id && holds(item, line))) &&
  !items.some(({ id }) => removed.includes(id))

function form(view: BuilderView<SavedLines>): TemplateResult {
  const customer = findCustomer(view.state.customerId)
  return html`
    ${customer ? rows(customerRow(customer)) : nothing}
    <section class="es-part" aria-labelledby="jb-lines-title">
      <h3 class="card-title" id="jb-lines-title">Vehicles & services</h3>
      ${linesCard(view, { byHand: totalByHand(view.state) })}
    </section>
    ${
      mayNotSeePrices()
        ? nothing
        : html`<section class="es-part">
            <h3 class="card-title">Adjust total price</h3>
            ${overrideFields(view)}
          </section>`
    }
  `
}

/**
 * An override of null means that the lines' total holds. Switching it on starts from that total in
 * cents, so 149.50 becomes 14950 and the price stays as it was until somebody types. Switching it
 * off discards the price and the reason together.
 */
function overrideFields({ state, refresh }: BuilderView<SavedLines>): TemplateResult {
  const { override } = state
  return html`
    ${switchRow({
      id: 'jb-override',
      label: 'Charge a different total than the lines add up to',
      help: 'Discounts and codes still apply on top. Payments and invoices follow the new total.',
      checked: override !== null,
      onChange: (on) => {
        state.override = on ? { price: toCents(totalOf(state)), reason: '' } : null
        refresh(on ? 'jb-override-price' : undefined)
      },
    })}
    ${
      override
        ? html`<div class="es-grid2">
            ${moneyField({
              id: 'jb-override-price',
              label: 'Total price',
              cents: override.price,
              onInput: (cents) => {
                override.price = cents
              },
            })}
            ${field({
              id: 'jb-override-reason',
              label: 'Reason',
              optional: true,
              value: override.reason,
              attrs: { placeholder: 'e.g. Fleet rate', maxlength: 120, autocomplete: 'off' },
              onInput: (text) => {
                override.reason = text
              },
            })}
          </div>`
        : nothing
    }
  `
}
