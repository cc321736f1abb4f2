/*
 * Fills the activity_log table with lines that read as if staff had been working in the app. Job
 * lines are worked out from the plans together with the stored jobs, while office lines are
 * written by hand around two estimates, a customer and an employee. Both builders read numbers,
 * names, totals or dates back from the database, so jobs, proposals and customers have to be
 * inserted before seedActivity runs.
 */
import { DEMO_ID } from '../../src/shared/platform/demo-tenant.ts'
import { pad2 } from '../../src/shared/rules/time/clock.ts'
import { usd } from '../../src/shared/rules/values/usd.ts'
import { CUSTOMER, EMPLOYEE, ESTIMATE } from './ids.ts'
import type { Plan } from './plan.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'

const PEOPLE = { owner: 'Olivia Hart', manager: 'Marcus Bell', tech: 'Tessa Ruiz' }

function line(who: keyof typeof PEOPLE, at: string, entity: string, action: string, message: string, more: Row = {}) {
  return {
    business_id: DEMO_ID,
    actor_name: PEOPLE[who],
    actor_email: `${who}@example.com`,
    entity,
    action,
    entity_id: null,
    entity_ref: null,
    message,
    created_at: at,
    ...more,
  }
}

/** The story of the last weeks: something of every job, and enough to need further pages. */
export async function seedActivity(db: Database, calendar: Calendar, plans: readonly Plan[]): Promise<void> {
  const lines = [...(await jobLines(db, calendar, plans)), ...(await officeLines(db, calendar))]
  await insert(db, 'activity_log', lines)
}

async function jobLines(db: Database, calendar: Calendar, plans: readonly Plan[]): Promise<Row[]> {
  const { rows } = await db.query<{ id: string; job_number: number; name: string | null; total: string }>(
    'select id, job_number, app.job_name(jobs) as name, total from jobs',
  )
  // A plan without a stored job adds no lines instead of failing.
  const jobs = new Map(rows.map((row) => [row.id, row]))
  return plans.flatMap((plan, index): Row[] => {
    const job = jobs.get(plan.id)
    if (!job) return []
    // Numbers show at least three digits. 42 gives #042 and stays so; 123 first gives #0123, and
    // the replace drops the extra zero to leave #123.
    const ref = `#0${pad2(job.job_number)}`.replace(/^#0(\d{3,})$/, '#$1')
    const about = [`Job ${ref}`, job.name].filter(Boolean).join(' · ')
    const target = { entity_id: plan.id, entity_ref: ref }
    // A plan without a day or hour counts as today at 9. Hours are decimal: the call time below
    // starts at 9 and moves 37 minutes per plan, wrapping after 480, so index 1 gives 9:37 and
    // index 13 gives 9:01.
    const { day = 0, hour = 9 } = plan
    // Calls come in all day long.
    const called = 9 + ((index * 37) % 480) / 60
    const told = (who: 'manager' | 'tech', at: string, action: string, text: string) =>
      line(who, at, 'job', action, `${about} — ${text}`, target)
    const done = plan.status === 'Completed'
    // Creation falls five days before the job but no later than yesterday: day 3 gives -2, day 10
    // gives -1. The payment is logged 0.1 hour after completion, so 12:00 is followed by 12:06,
    // and it depends on paidBy alone, not on the status.
    return [
      told('manager', calendar.past(Math.min(-1, day - 5), called), 'created', 'Job created'),
      ...(done ? [told('tech', calendar.at(day, hour + 3), 'status', 'Status changed — In Progress → Completed')] : []),
      ...(plan.paidBy
        ? [
            told(
              'tech',
              calendar.at(day, hour + 3.1),
              'payment',
              `Payment recorded — ${usd(job.total)} via ${plan.paidBy}`,
            ),
          ]
        : []),
    ]
  })
}

async function officeLines(db: Database, calendar: Calendar): Promise<Row[]> {
  const { rows } = await db.query<{ id: string; proposal_number: string }>('select id, proposal_number from proposals')
  // The number is read from the stored proposal, so the log shows the same one as the estimate
  // itself.
  const estimate = (key: keyof typeof ESTIMATE) => {
    const id = ESTIMATE[key]
    const number = rows.find((row) => row.id === id)?.proposal_number ?? ''
    return { name: `Estimate ${number}`, target: { entity_id: id, entity_ref: number } }
  }
  const sent = estimate('sent')
  const draft = estimate('draft')
  // The creation line reuses the customer's stored created_at, which keeps the log and the
  // customer record on the same moment.
  const [since] = (
    await db.query<{ created_at: Date }>('select created_at from customers where id = $1', [CUSTOMER.hannah])
  ).rows
  const hannah = { entity_id: CUSTOMER.hannah, entity_ref: 'Hannah Lindqvist' }
  const contractor = { entity_id: EMPLOYEE.contractor, entity_ref: 'Cody Lane' }
  return [
    line('manager', calendar.past(-1, 12), 'proposal', 'edited', `${draft.name} edited`, draft.target),
    line(
      'manager',
      calendar.past(-2, 12.2),
      'proposal',
      'sent',
      `${sent.name} sent to hannah@example.com`,
      sent.target,
    ),
    line(
      'manager',
      String(since?.created_at.toISOString()),
      'customer',
      'created',
      'Customer Hannah Lindqvist created',
      hannah,
    ),
    line('owner', calendar.past(-3, 18.4), 'settings', 'saved', 'Calendar preferences saved'),
    line('owner', calendar.past(-4, 8.5), 'employee', 'created', 'Cody Lane added as Contractor', contractor),
    line(
      'manager',
      calendar.past(-6, 23.2),
      'booking',
      'dismissed',
      'Online booking request from Test Person dismissed',
    ),
  ]
}
