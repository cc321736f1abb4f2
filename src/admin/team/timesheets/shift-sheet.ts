import { html, nothing } from 'lit-html'
import { BUSINESS_ID, db } from '../../../shared/business/backend.ts'
import { insertOnce } from '../../../shared/business/new-rows.ts'
import { changedRows, messageOf } from '../../../shared/platform/rows.ts'
import { shortDayLabel } from '../../../shared/rules/days.ts'
import { known } from '../../../shared/rules/pay-rows.ts'
import { dayOf } from '../../../shared/rules/time.ts'
import {
  awaitsApproval,
  type DayEstimate,
  memberName,
  type TeamMember,
  type WeekShift,
} from '../../../shared/rules/timesheet-card.ts'
import { moneyField } from '../../../shared/ui/amount-fields.ts'
import * as TovrenaEditSheet from '../../../shared/ui/edit-sheet.ts'
import { rememberOpener } from '../../../shared/ui/focus.ts'
import { showToast } from '../../../shared/ui/toast.ts'
import { clock, timeField } from './format.ts'
import { changesOf, type ShiftForm, timesOf } from './shift-change.ts'
import { refresh, state, thisWeek } from './week.ts'

/** Adds, corrects, approves and deletes shifts. The back end notes who did it. */

type Subject = { shift: WeekShift } | { estimate: DayEstimate } | null

export function openShiftSheet(person: TeamMember, subject: Subject = null): void {
  const shift = subject && 'shift' in subject ? subject.shift : undefined
  const estimate = subject && 'estimate' in subject ? subject.estimate : undefined
  const approves = Boolean(estimate || (shift && awaitsApproval(shift)))
  const start = shift?.clock_in ?? estimate?.start
  const rate = known(shift?.hourly_rate)
  const opened: ShiftForm = {
    date: start ? dayOf(start) : (state.week ?? thisWeek()).start,
    in: timeField(start) || '08:00',
    out: timeField(shift?.clock_out ?? estimate?.end),
    rate: rate === null ? null : Math.round(rate * 100),
  }
  const form = { ...opened }
  const id = shift?.id ?? crypto.randomUUID()
  const typed = TovrenaEditSheet.typedInto(form, 'ts')
  const returnFocus = rememberOpener()

  const sheet = TovrenaEditSheet.open({
    title: approves ? 'Estimated shift' : shift ? 'Edit shift' : 'Add shift',
    saveLabel: approves ? 'Approve shift' : 'Save shift',
    body: html`
      <p class="ts-whose">${memberName(person)}</p>
      ${TovrenaEditSheet.field({ ...typed('date'), label: 'Date', type: 'date' })}
      <div class="ts-times">
        ${TovrenaEditSheet.field({ ...typed('in'), label: 'Clock in', type: 'time' })}
        ${TovrenaEditSheet.field({ ...typed('out'), label: 'Clock out', type: 'time' })}
      </div>
      ${
        estimate
          ? nothing
          : moneyField({
              id: 'ts-rate',
              label: 'Hourly rate',
              optional: true,
              placeholder: '',
              cents: form.rate,
              help: rateHelp(shift, rate),
              onInput: (cents) => {
                form.rate = cents
              },
            })
      }
      <p class="fld-help">
        ${approves ? 'Approving counts this shift for pay. ' : nothing}Changes are recorded with your name. A clock-out
        after midnight goes on the next day.
      </p>
    `,
    validate: () => ({
      'ts-date': form.date ? '' : 'Choose the date.',
      'ts-in': form.in ? '' : 'Choose the clock-in time.',
      'ts-out': form.out || shift ? '' : 'Add the clock-out time too.',
      'ts-rate': form.rate === null || form.rate >= 0 ? '' : 'Enter the hourly rate as a number, or leave it blank.',
    }),
    onSave: async () => {
      try {
        showToast(await save(), 'success')
      } catch (error) {
        const what = estimate ? 'save the estimate' : approves ? 'save and approve the shift' : 'save the shift'
        throw new Error(`Could not ${what}: ${messageOf(error)}`)
      }
      void readAnew()
    },
    ...(shift && {
      deleteLabel: 'Delete shift',
      deleteName: `${memberName(person)} · ${shortDayLabel(opened.date)}, ${spanOf(shift)}`,
      deleteMessage: 'The change is recorded with your name.',
      onDelete: async () => {
        try {
          await changedRows(db.from('time_entries').delete().eq('id', id).select('id'))
        } catch (error) {
          throw new Error(`Could not delete: ${messageOf(error)}`)
        }
        showToast('Shift deleted.', 'success')
        void readAnew()
      },
    }),
  })
  sheet.saveBtn.id = 'ts-entry-save'

  /** The row of a shift that was approved or deleted goes only now, and would take the focus with it. */
  async function readAnew(): Promise<void> {
    await refresh()
    if (document.activeElement === document.body) returnFocus()
  }

  /** Answers with what to tell the person. */
  async function save(): Promise<string> {
    if (estimate) {
      const times = timesOf(form, opened, { clock_in: estimate.start, clock_out: estimate.end })
      const { error } = await db.rpc('shift_estimate_save', {
        p_employee: person.id,
        p_start: times.clock_in,
        p_end: times.clock_out!,
        p_id: id,
      })
      if (error) throw error
      return 'Shift saved and approved.'
    }
    if (!shift) {
      const rate = form.rate === null ? {} : { hourly_rate: form.rate / 100 }
      const values = { ...timesOf(form, opened), ...rate }
      const row = { id, business_id: BUSINESS_ID, employee_id: person.id, ...values }
      const isNew = await insertOnce(db.from('time_entries').insert(row))
      // Only the answer was lost the first time; since then the form may have changed.
      if (!isNew) await changedRows(db.from('time_entries').update(values).eq('id', id).select('id'))
      return 'Shift saved.'
    }
    const changes = changesOf(form, opened, shift)
    const isChanged = Object.keys(changes).length > 0
    if (isChanged) await changedRows(db.from('time_entries').update(changes).eq('id', id).select('id'))
    if (!approves) return 'Shift saved.'
    const { error } = await db.rpc('shift_approve', { p_entry: id })
    if (error) throw error
    return isChanged ? 'Shift saved and approved.' : 'Shift approved.'
  }
}

function rateHelp(shift: WeekShift | undefined, rate: number | null): string {
  if (!shift) return 'Blank takes the rate from Employees → Pay.'
  return rate === null ? 'Not set. Blank keeps it out of the total.' : "This shift's normal rate."
}

const spanOf = ({ clock_in, clock_out }: WeekShift) => clock(clock_in) + (clock_out ? ` – ${clock(clock_out)}` : '')
