import { html } from 'lit-html'
import { formatShortDate } from '../../shared/business/formats.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { BookingRequest } from '../../shared/business/records/booking.ts'
import { ownSettings } from '../../shared/platform/config.ts'
import { mailChoices } from '../../shared/rules/messages/automatic.ts'
import { timeSlots } from '../../shared/rules/settings/prefs.ts'
import { type Day, dateOfDay, dayOfDate } from '../../shared/rules/time/days.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'

const { field } = TovrenaEditSheet

/** A request may wait until its day is over. Its job would be in the past, where nobody looks for it. */
export const hasPassed = ({ jobId, serviceDate }: BookingRequest): boolean =>
  !jobId && dayOfDate(serviceDate) < TovrenaTZ.businessDay()

export type NewDay = Pick<BookingRequest, 'serviceDate' | 'serviceTime'>

/** Null when the person left without one. */
export function askForDay({ fullName, email, serviceDate, serviceTime }: BookingRequest): Promise<NewDay | null> {
  let day: Day = ''
  let time = serviceTime
  let chosen: NewDay | null = null
  const isTold = email && mailChoices(ownSettings()?.email_toggles).job_confirmed
  const times = [...new Set([...timeSlots(currentPrefs.cal.hours), serviceTime])].filter(Boolean)
  return new Promise((resolve) => {
    TovrenaEditSheet.open({
      title: 'Choose a new day',
      saveLabel: 'Convert to Job',
      isDirty: () => false,
      body: () => html`
        <p>
          ${fullName} asked for ${formatShortDate(serviceDate)}. This day has passed.
          ${isTold ? 'The customer gets a confirmation email with the new one.' : ''}
        </p>
        ${field({
          id: 'bk-day',
          label: 'Date',
          type: 'date',
          value: day,
          onInput: (picked) => {
            day = picked
          },
        })}
        ${field({
          id: 'bk-time',
          label: 'Time',
          value: time,
          options: [['', 'All day'], ...times],
          onInput: (picked) => {
            time = picked
          },
        })}
      `,
      validate: () => ({
        'bk-day': !day ? 'Pick a date.' : day < TovrenaTZ.businessDay() ? 'This day has already passed.' : '',
      }),
      onSave: async () => {
        chosen = { serviceDate: dateOfDay(day)!, serviceTime: time }
      },
      onClose: () => resolve(chosen),
    })
  })
}
