/*
 * Lets the person search the jobs and choose one to record a payment for. `query` and `picked` are
 * the whole state; the rows and the chosen job are worked out from them at each drawing. Saving
 * stores nothing: once the sheet closes as saved, Collect Payment opens for the chosen job.
 */
import { unseen } from '../../../shared/business/unseen.ts'
import './payment-picker.css'
import { html, type TemplateResult } from 'lit-html'
import { formatListDate } from '../../../shared/business/formats.ts'
import { jobTitle } from '../../../shared/business/job-view.ts'
import { isPartMissing, missingNotice } from '../../../shared/business/part-missing.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import { JOBS, onChange, oncePerChange } from '../../../shared/business/store.ts'
import { deviceToday } from '../../../shared/business/today.ts'
import { jobFinder } from '../../../shared/rules/lists/lists.ts'
import { balanceDue } from '../../../shared/rules/money/job-balance.ts'
import { formatMoney } from '../../../shared/rules/values/locale.ts'
import { searchField } from '../../../shared/ui/fields/search-field.ts'
import { emptyState } from '../../../shared/ui/lists/empty-state.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { byUrgency } from './payment-rows.ts'

const MOST_SHOWN = 50

/**
 * Shared by all openings and wrapped in `oncePerChange`, so that typing does not have to sort all
 * jobs again at each key.
 */
const choose = oncePerChange(() => jobFinder(byUrgency(JOBS, deviceToday())))

/** Lets the person choose the job that is paid, and goes on to Collect Payment. */
export function openPaymentPicker(): void {
  let query = ''
  /** The first one found until another is picked. */
  let picked = ''
  // A new search drops the pick, which may not be among the new results; the first of them takes
  // its place.
  const search = (text: string) => {
    query = text
    pick('')
  }
  const pick = (id: string) => {
    picked = id
    sheet.redraw()
    sheet.setSaveDisabled(!chosen())
  }
  // With 120 jobs the one in 80th place is not listed until the search narrows the results enough.
  const found = () => choose()({ query }).slice(0, MOST_SHOWN)
  // Undefined only when nothing is picked and nothing found, and then `pick` disables the button.
  const chosen = () => picked || found()[0]?.id
  const sheet = TovrenaEditSheet.open({
    title: 'Record Payment',
    saveLabel: 'Continue',
    className: 'pay-pick',
    isDirty: () => false,
    // Enter in the search field submits, so typing and Enter go on with the first match.
    body: () => html`
      <div @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && sheet.submit()}>
        ${searchField({
          id: 'payment-job',
          label: 'Select Job',
          placeholder: 'Search job #, customer or phone',
          value: query,
          onInput: search,
        })}
      </div>
      ${missingNotice('jobs')} ${list(found(), chosen(), pick)}
    `,
    onSave: () => undefined,
    onClose: (reason) => {
      // Stops first, so that no later store change redraws a closed sheet.
      stop()
      const id = chosen()
      if (reason === 'saved' && id) screens.openCollectPayment?.(id)
    },
  })
  // Picks the same job again: the rows and the button are brought up to date, and the choice
  // stays.
  const stop = onChange(() => pick(picked))
  // Sets the button for the first time, as `open` was not told whether there is a job to choose.
  pick('')
}

function list(found: readonly JobRecord[], chosen: string | undefined, pick: (id: string) => void): TemplateResult {
  if (!found.length) {
    // It may be among those that are on their way.
    if (isPartMissing()) return html``
    // If there are jobs at all, it is the search that left none, and the message says so.
    const isNarrowed = JOBS.length > 0
    return emptyState({
      icon: 'jobs',
      title: isNarrowed ? 'No jobs match.' : unseen('jobs') || 'No jobs available yet',
      isNarrowed,
    })
  }
  return rows(
    found.map((job) =>
      row({
        title: `#${job.jobNumber} — ${job.customer.name}`,
        sub: [jobTitle(job), job.undated ? 'Not scheduled yet' : formatListDate(job.date)].join(' · '),
        end: job.status === 'Cancelled' ? 'Cancelled' : `Balance: ${formatMoney(balanceDue(job))}`,
        current: job.id === chosen,
        onPick: () => pick(job.id),
      }),
    ),
    'Select Job',
  )
}
