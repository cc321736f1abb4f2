/*
 * Draws the profile of the signed-in employee: name and role, preferred payment method, jobs done
 * this week and today's clock times. The week's count joins two sources, the ids that readEarlier
 * fetches for the days before today and the completed jobs in JOBS. Opening the view starts that
 * read, and the view names it again as what to run when jobs change. The fetched ids are kept in
 * the module, and changed() is called once they are in.
 */
import './profile.css'
import { html, render, type TemplateResult } from 'lit-html'
import { db } from '../../shared/business/backend.ts'
import { myEmployee } from '../../shared/business/person.ts'
import { employeeFullName, employeeInitials } from '../../shared/business/records/employee.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed, JOBS } from '../../shared/business/store.ts'
import type { Shift } from '../../shared/clock/own-clock.ts'
import { askAgain } from '../../shared/platform/ask-again.ts'
import { renderCard } from '../../shared/platform/push.ts'
import { HAND_METHODS, type HandMethod } from '../../shared/rules/money/payment-methods.ts'
import { datePlusDays, dayOfDate } from '../../shared/rules/time/days.ts'
import { weekStartDate } from '../../shared/rules/time/week.ts'
import type { View } from '../../shared/shell/views.ts'
import { avatar } from '../../shared/ui/lists/avatar.ts'
import { badge } from '../../shared/ui/lists/badge.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { mailAddress } from '../../shared/ui/lists/mail-address.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { field } from '../../shared/ui/sheet/edit-sheet.ts'
import { clock } from '../clock.ts'
import { deviceToday } from '../day.ts'
import { formatTime } from '../format.ts'
import { preferMethod, preferredMethod } from '../money/methods.ts'

/** Completed jobs of the week's earlier days, which the app doesn't hold; null until they were read. */
let doneEarlier: string[] | null = null

/** Who is signed in, and what they did today. */
export const profileView: View = {
  opened: () => void readEarlier(),
  follows: { kinds: ['jobs'], readAgain: readEarlier },
  draw(host) {
    const me = myEmployee()
    // Without an employee nothing is rendered, and the host keeps what it showed.
    if (!me) return
    const name = employeeFullName(me)
    render(
      html`<h1 class="sr-only">My profile</h1>
        <div class="stack-4">
          <header class="beside pf-head">
            ${avatar({ name, letters: employeeInitials(me), photo: me.photo, size: 'lg' })}
            <div>
              <p class="pf-name" id="profile-name">${name}</p>
              <p id="profile-role-badge">${badge(me.role)}</p>
              <p id="profile-email" class="muted">${mailAddress(me.email)}</p>
            </div>
          </header>
          ${card({ label: 'Default Payment Method' }, defaultMethod())}
          ${card(
            { title: 'This Week' },
            rows(row({ title: 'Jobs done', end: html`<strong id="profile-week-jobs">${jobsDone(me.id)}</strong>` })),
          )}
          ${card({ id: 'profile-clock-history', title: 'Clock In/Out Today' }, clockHistory())}
          <div id="push-card"></div>
        </div>`,
      host,
    )
    // Has to follow render, which creates the #push-card element. The template leaves that element
    // empty, so its content is filled in from here.
    renderCard(host.querySelector<HTMLElement>('#push-card')!)
  },
}

function defaultMethod(): TemplateResult {
  // The preferred method may lie outside HAND_METHODS. It is then added to the options, as the
  // select couldn't show its own value otherwise; the Set avoids listing it twice.
  const method = preferredMethod()
  return field({
    id: 'profile-default-payment-select',
    label: 'Default Payment Method',
    // Collect Payment knows further ones.
    options: [...new Set<string>([...HAND_METHODS, method])],
    value: method,
    help: 'Pre-selected when collecting payment. Changeable anytime.',
    onInput: (picked) => {
      preferMethod(picked as HandMethod)
      changed()
    },
  })
}

const monday = () => weekStartDate(deviceToday(), 'mon')

function jobsDone(me: string): number | string {
  // A count from JOBS alone would be too low, so a placeholder stands until the first read
  // succeeds.
  if (!doneEarlier) return '…'
  // The week runs from Monday up to, but not including, the next Monday: Nov 2 counts, Nov 9
  // doesn't.
  const [first, next] = [monday(), datePlusDays(monday(), 7)]
  const isDone = ({ status, date, assignedEmployeeIds }: JobRecord) =>
    status === 'Completed' && date >= first && date < next && assignedEmployeeIds.includes(me)
  // Counted by id, since a job may be in both sources: earlier ids a and b with b and c from JOBS
  // make 3.
  return new Set([...doneEarlier, ...JOBS.filter(isDone).map(({ id }) => id)]).size
}

async function readEarlier(): Promise<void> {
  // Ends before today and, with the filter below, starts on Monday. On a Monday the range is
  // therefore empty.
  const earlier = db.from('jobs').select('id').eq('status', 'Completed').lt('service_date', dayOfDate(deviceToday()))
  const { data, error } = await earlier
    .gte('service_date', dayOfDate(monday()))
    .contains('assigned_employee_ids', [myEmployee()?.id ?? ''])
  // The ids of the last successful read stay in place meanwhile.
  if (error) return askAgain(error, readEarlier)
  // Replaces the list instead of adding to it, so that jobs which are no longer completed drop
  // out.
  doneEarlier = data.map(({ id }) => id)
  changed()
}

function clockHistory(): TemplateResult {
  const shifts = clock.shifts.filter(({ clockIn }) => clockIn >= deviceToday())
  if (shifts.length) return rows(shifts.map(shiftRow))
  // An empty list means "none" only once the clock's records are known.
  return html`<p class="muted">${clock.isKnown ? 'No clock records yet today.' : 'Loading…'}</p>`
}

function shiftRow({ clockIn, clockOut }: Shift): TemplateResult {
  // A shift that still runs is counted up to now. The divisor is the milliseconds of an hour, so
  // 9:00 to 17:30 gives 8.50.
  const hours = ((clockOut?.getTime() ?? Date.now()) - clockIn.getTime()) / 3_600_000
  // The hours are held at 0 or above, in case the clock-in lies ahead of this device's time.
  return row({
    title: `${formatTime(clockIn)} – ${clockOut ? formatTime(clockOut) : 'now'}`,
    end: `${Math.max(0, hours).toFixed(2)} hrs`,
  })
}
