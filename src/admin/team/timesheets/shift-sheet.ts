/*
 * Opens the form in which one person's shift is added, corrected, approved or deleted, and carries
 * out what was chosen there. A RecordForm holds the values, the sheet draws them and checks them
 * through columnsOf and timesFault, and save then calls an RPC for an estimate, inserts a new row,
 * or updates the stored one and approves it where needed. One id, settled when the sheet opens,
 * ties these steps together, and the stored row is looked up by it in the loaded week. Each
 * attempt to save or delete is followed by a new read of the week, also when it failed.
 */
import { html, nothing } from 'lit-html'
import { BUSINESS_ID, db } from '../../../shared/business/backend.ts'
import { deleteOnce, insertOnce } from '../../../shared/business/new-rows.ts'
import { once } from '../../../shared/business/once.ts'
import { currentPrefs } from '../../../shared/business/preferences.ts'
import { RecordForm } from '../../../shared/business/record-form.ts'
import { failureText, onceMore, writeChanges } from '../../../shared/platform/rows.ts'
import { dayOf, hours, weekOf } from '../../../shared/rules/pay/hours.ts'
import { payFault } from '../../../shared/rules/pay/pay-field.ts'
import { known } from '../../../shared/rules/pay/pay-rows.ts'
import {
  type DayEstimate,
  memberName,
  type TeamMember,
  type WeekShift,
} from '../../../shared/rules/pay/timesheet-card.ts'
import { awaitsApproval } from '../../../shared/rules/pay/unconfirmed.ts'
import { type Day, isWithin, shortDayLabel } from '../../../shared/rules/time/days.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { rateField } from '../../../shared/ui/fields/amount-fields.ts'
import { rememberOpener } from '../../../shared/ui/layers/opener.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { clock } from './format.ts'
import { columnsOf, formOf, newForm, TOGETHER, timesFault } from './shift-change.ts'
import { refresh, shownWeek, state, thisWeek } from './week.ts'

/** Adds, corrects, approves and deletes shifts. The back end notes who did it. */

type Subject = { shift: WeekShift } | { estimate: DayEstimate } | null

/**
 * Without a subject the sheet adds a shift, with a shift it edits that row, and with an estimate
 * it starts from the estimated times under a new id.
 */
export function openShiftSheet(person: TeamMember, subject: Subject = null): void {
  const shift = subject && 'shift' in subject ? subject.shift : undefined
  const estimate = subject && 'estimate' in subject ? subject.estimate : undefined
  const isEstimate = Boolean(estimate || (shift && awaitsApproval(shift)))
  // A stored shift that awaits approval and a closed one that ran long are both approved by
  // saving. Approving makes the clock-out compulsory, see mayBeOpen.
  const approves = isEstimate || Boolean(shift && isLong(shift))
  // Made once per sheet, not per attempt, so that saving again after a lost answer meets the same
  // row instead of adding a second one.
  const id = shift?.id ?? newId()
  /** What a new shift may be stored as. */
  let sent = ''
  // Looks at the loaded week on every call, so the answer can change after a refresh. It is
  // undefined while that week has no row with this id.
  const stored = () => state.loaded?.entries.find((entry) => entry.id === id)
  const opened = estimate ? { clock_in: estimate.start, clock_out: estimate.end } : shift
  const edit = new RecordForm({
    find: stored,
    // Called without a row it falls back to what the sheet was opened with, and to an empty form
    // when that is missing too.
    form: (row = opened) => (row ? formOf(row) : newForm(dayOnScreen(person))),
    columns: columnsOf,
    together: TOGETHER,
    read: shift && refresh,
    // The sheet is declared further down, so this may only run once it has been opened.
    redraw: () => sheet.redraw(),
  })
  // The fields write into this one object, and body, validate and save read it.
  const { form } = edit
  const typed = TovrenaEditSheet.typedInto(form, 'ts')
  const returnFocus = rememberOpener()

  const sheet = TovrenaEditSheet.open({
    title: isEstimate ? 'Estimated shift' : shift ? 'Edit shift' : 'Add shift',
    saveLabel: approves ? 'Approve shift' : 'Save shift',
    // An estimate has no rate field because shift_estimate_save is given no rate.
    body: () => html`
      <p class="ts-whose">${memberName(person)}</p>
      ${TovrenaEditSheet.field({ ...typed('date'), label: 'Date', type: 'date' })}
      <div class="ts-times">
        ${TovrenaEditSheet.field({ ...typed('in'), label: 'Clock in', type: 'time' })}
        ${TovrenaEditSheet.field({ ...typed('out'), label: 'Clock out', type: 'time' })}
      </div>
      ${
        estimate
          ? nothing
          : rateField({
              id: 'ts-rate',
              label: 'Hourly rate',
              optional: true,
              placeholder: '',
              cents: form.rate,
              help: rateHelp(shift),
              onInput: (cents) => {
                form.rate = cents
              },
            })
      }
      <p class="fld-help">
        ${isEstimate ? 'Approving counts this shift for pay. ' : nothing}Changes are recorded with your name. A clock-out
        after midnight goes on the next day.
      </p>
    `,
    // Faults that concern both times are shown at the clock-out. A rate that can't be read is NaN
    // and is caught before payFault, which gets whole units: 2250 cents become 22.5.
    validate: () => ({
      'ts-date': form.date ? '' : 'Choose the date.',
      'ts-in': form.in ? '' : 'Choose the clock-in time.',
      'ts-out': form.out || mayBeOpen() ? faultOfTimes() : 'Add the clock-out time too.',
      'ts-rate': Number.isNaN(form.rate)
        ? 'Enter the hourly rate as a number, or leave it blank.'
        : payFault('rate', form.rate === null ? null : form.rate / 100),
    }),
    isDirty: () => edit.isDirty,
    onClose: edit.close,
    onSave: async () => {
      try {
        showToast(await save(), 'success')
      } catch (error) {
        const what = estimate ? 'save the estimate' : approves ? 'save and approve the shift' : 'save the shift'
        throw new Error(failureText(`Could not ${what}:`, error))
      } finally {
        // Not awaited, so the outcome of saving doesn't wait for the new read.
        void readAnew()
      }
    },
    ...(shift && {
      deleteLabel: 'Delete shift',
      deleteName: `${memberName(person)} · ${shortDayLabel(form.date)}, ${spanOf(shift)}`,
      deleteMessage: 'The change is recorded with your name.',
      onDelete: async () => {
        try {
          await onceMore(() => deleteOnce('time_entries', id))
        } catch (error) {
          throw new Error(failureText('Could not delete:', error))
        } finally {
          void readAnew()
        }
        // Stands after the try block, so a deletion that failed throws before it gets here.
        showToast('Shift deleted.', 'success')
      },
    }),
  })
  sheet.saveBtn.id = 'ts-entry-save'

  /** Somebody who forgot to clock in may still be at work. */
  function mayBeOpen(): boolean {
    if (approves) return false
    // A stored shift may stay open on any day, a new one only when hours are tracked and its date
    // is today.
    return Boolean(shift) || (currentPrefs.team.track_hours && form.date === dayOf(new Date().toISOString()))
  }

  // A missing date or clock-in is reported at its own field, and columnsOf needs both. The shift's
  // own id is left out of the others, or a row stored by an earlier attempt would overlap with
  // itself.
  function faultOfTimes(): string {
    if (!form.date || !form.in) return ''
    const now = new Date().toISOString()
    const others = (state.loaded?.entries ?? []).filter((entry) => entry.employee_id === person.id && entry.id !== id)
    return timesFault(columnsOf(form), { others, before: shift && (stored() ?? shift), approves, now })
  }

  /**
   * Also after a refusal or a lost answer: the shift may be gone, or another one. The row of one that was approved or
   * deleted goes only now, and would take the focus with it.
   */
  async function readAnew(): Promise<void> {
    await refresh()
    if (document.activeElement === document.body) returnFocus()
  }

  /** Answers with what to tell the person. */
  async function save(): Promise<string> {
    // Taken before anything is awaited, so what is typed during the save doesn't change the times
    // that are sent.
    const changes = edit.columns()
    const { clock_in, clock_out, hourly_rate } = columnsOf(form)
    if (estimate) {
      const approved = { p_employee: person.id, p_start: clock_in, p_end: clock_out, p_id: id }
      await onceMore(async () => db.rpc('shift_estimate_save', approved).throwOnError())
      return 'Shift saved and approved.'
    }
    // One whose answer got lost may have been read meanwhile, and then is corrected like any other.
    if (!shift && !stored()) {
      const row = { business_id: BUSINESS_ID, employee_id: person.id, clock_in, clock_out }
      const add = async (id: string) => {
        const insert = () =>
          insertOnce(db.from('time_entries').insert({ id, ...row, ...(hourly_rate !== null && { hourly_rate }) }))
        // Say 08:00 to 16:00 was stored but its answer got lost, and the form now says 17:00: the
        // insert adds nothing, sent still holds the 16:00 version, and the row is replaced.
        const wanted = JSON.stringify([row, hourly_rate])
        sent ||= wanted
        if ((await insert()) || sent === wanted) return
        // Only the answer was lost the first time, and the form has changed since. A new row gets the rate of its day.
        await deleteOnce('time_entries', id)
        // Set between the deletion and the insert: if the deletion fails, sent still describes the
        // old row, and if the insert's answer is lost, it describes the new one.
        sent = wanted
        await insert()
      }
      await once(['shift', row, hourly_rate], (id) => onceMore(() => add(id)), id)
      return 'Shift saved.'
    }
    await writeChanges(changes, (columns) => db.from('time_entries').update(columns).eq('id', id).select('id'))
    // A tap may have closed it with a guess since the form was opened. Only a time that was typed here confirms it.
    const setsEnd = !approves && Boolean(clock_out) && 'clock_out' in changes
    if (setsEnd) await refresh()
    // Has to come after the refresh, or a shift that was closed meanwhile would still look open
    // here.
    const now = stored()
    if (!approves && !(setsEnd && now && awaitsApproval(now))) return 'Shift saved.'
    // Approval follows the update and names the times of the form along with the id.
    const seen = { p_entry: id, p_in: clock_in, p_out: clock_out }
    await onceMore(async () => db.rpc('shift_approve', seen).throwOnError())
    return Object.keys(changes).length ? 'Shift saved and approved.' : 'Shift approved.'
  }
}

/**
 * On a new shift a blank rate is left out of the insert; on a stored one it is written as null.
 * The texts differ for that reason.
 */
function rateHelp(shift: WeekShift | undefined): string {
  if (!shift) return 'Blank takes the rate from Employees → Pay.'
  return known(shift.hourly_rate) === null ? 'Not set. Blank keeps it out of the total.' : "This shift's normal rate."
}

const spanOf = ({ clock_in, clock_out }: WeekShift) => clock(clock_in) + (clock_out ? ` – ${clock(clock_out)}` : '')

/** Today, and in another week the last day that stands above the button. */
function dayOnScreen({ id }: TeamMember): Day {
  const week = shownWeek()
  const today = dayOf(new Date().toISOString())
  if (week.start === thisWeek().start) return today
  const days = (state.loaded?.entries ?? []).flatMap(({ employee_id, clock_in }) =>
    employee_id === id && isWithin(dayOf(clock_in), week.start, week.end) ? [dayOf(clock_in)] : [],
  )
  // Days are sorted as text, which is also their order in time. With shifts on Tuesday and
  // Thursday this gives Thursday, and without shifts the first day of the week.
  return days.sort().at(-1) ?? week.start
}

/** Somebody who has looked at it says so, and "Check shift" goes. */
const isLong = (shift: WeekShift) =>
  hours([shift], weekOf(dayOf(shift.clock_in)), new Date().toISOString()).long.length > 0 && Boolean(shift.clock_out)
