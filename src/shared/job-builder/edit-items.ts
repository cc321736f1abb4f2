import { html, nothing, type TemplateResult } from 'lit-html'
import { logJobActivity } from '../business/activity-log.ts'
import { db } from '../business/backend.ts'
import { loadJob, writeJob } from '../business/jobs.ts'
import { mayNotSeePrices } from '../business/money.ts'
import type { JobRecord } from '../business/records/job.ts'
import { findCustomer } from '../business/store.ts'
import { changedRows, messageOf } from '../platform/rows.ts'
import { toCents } from '../rules/cents.ts'
import { moneyField } from '../ui/amount-fields.ts'
import { confirmReplace } from '../ui/confirm-replace.ts'
import { field, switchRow } from '../ui/edit-sheet.ts'
import { placeholderRows } from '../ui/placeholder.ts'
import { rows } from '../ui/row.ts'
import { showToast } from '../ui/toast.ts'
import { customerRow } from './customer-card.ts'
import { linesOf, totalOf } from './lines.ts'
import { linesCard } from './lines-card.ts'
import { linesKey, overrideColumns, type SavedLines, savedLines, savedProblems } from './saved-lines.ts'
import { type BuilderView, openSheet } from './sheet.ts'

/** Edits the lines of a saved job; answers whether any were written. */
export function editItems(jobId: string): Promise<boolean> {
  return new Promise((resolve) => {
    let edit: { job: JobRecord; state: SavedLines; opened: string; stored: string } | null = null
    let isWritten = false
    const sheet = openSheet({
      title: 'Line items',
      saveLabel: 'Save line items',
      body: (refresh) => (edit ? form({ state: edit.state, refresh }) : placeholderRows('Loading line items…', 3)),
      validate: () => edit && savedProblems(edit.state, !mayNotSeePrices()),
      isDirty: () => edit !== null && JSON.stringify(edit.state) !== edit.opened,
      async save() {
        if (!edit || JSON.stringify(edit.state) === edit.opened) return
        const { job, state, stored } = edit
        try {
          const now = linesKey(savedLines(await loadJob(jobId)))
          if (now !== stored && now !== linesKey(state) && !(await confirmReplace('line items'))) return false
          const lines = { p_job: jobId, p_items: linesOf(state) }
          await writeJob(jobId, () => db.rpc('job_save_items', lines).throwOnError())
          isWritten = true
          await savePrice(job, state)
        } catch (error) {
          throw new Error(`Couldn't save the line items: ${messageOf(error)}`)
        }
        logJobActivity(job, 'Line items changed')
        showToast('Line items saved', 'success')
      },
      onClose: () => resolve(isWritten),
    })
    sheet.setSaveDisabled(true)
    // A save replaces all lines, so they have to be the ones that are stored now.
    loadJob(jobId).then(
      (job) => {
        const state = savedLines(job)
        edit = { job, state, opened: JSON.stringify(state), stored: linesKey(state) }
        sheet.setSaveDisabled(false)
        sheet.redraw()
      },
      (error) => {
        sheet.close()
        showToast(messageOf(error), 'error')
      },
    )
  })
}

async function savePrice(job: JobRecord, state: SavedLines): Promise<void> {
  const columns = overrideColumns(state)
  const stored = overrideColumns(savedLines(job))
  if (JSON.stringify(columns) === JSON.stringify(stored)) return
  await writeJob(job.id, () => changedRows(db.from('jobs').update(columns).eq('id', job.id).select('id')))
}

function form(view: BuilderView<SavedLines>): TemplateResult {
  const customer = findCustomer(view.state.customerId)
  return html`
    ${customer ? rows(customerRow(customer)) : nothing}
    <section class="es-part" aria-labelledby="jb-lines-title">
      <h3 class="card-title" id="jb-lines-title">Vehicles & services</h3>
      ${linesCard(view)}
    </section>
    ${mayNotSeePrices() ? nothing : html`<section class="es-part">${overrideFields(view)}</section>`}
  `
}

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
        refresh()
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
