import { DEMO_ID } from '../../src/shared/platform/demo-tenant.ts'
import { pad2 } from '../../src/shared/rules/clock.ts'
import type { Plan } from './plan.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'

const LINES = 60

/** The story of the last jobs, enough of it to need a second page. */
export async function seedActivity(db: Database, calendar: Calendar, plans: readonly Plan[]): Promise<void> {
  const { rows } = await db.query<{ id: string; job_number: number; package: string | null; total: string }>(
    'select id, job_number, package, total from jobs',
  )
  const jobs = new Map(rows.map((row) => [row.id, row]))
  const lines = plans.flatMap((plan): Row[] => {
    const job = jobs.get(plan.id)
    if (!job) return []
    const ref = `#0${pad2(job.job_number)}`.replace(/^#0(\d{3,})$/, '#$1')
    const { day = 0, hour = 9 } = plan
    const line = (action: string, text: string, at: string, who: 'manager' | 'tech'): Row => ({
      business_id: DEMO_ID,
      actor_name: who === 'manager' ? 'Marcus Bell' : 'Tessa Ruiz',
      actor_email: `${who}@example.com`,
      entity: 'job',
      action,
      entity_id: plan.id,
      entity_ref: ref,
      message: `Job ${ref}${job.package ? ` · ${job.package}` : ''} — ${text}`,
      created_at: at,
    })
    return [
      line('created', 'Created', calendar.past(Math.min(-1, day - 5), 16), 'manager'),
      ...(plan.status === 'Completed'
        ? [line('status', 'Status changed to Completed', calendar.at(day, hour + 3), 'tech')]
        : []),
      ...(plan.paidBy
        ? [
            line(
              'payment',
              `Payment of $${Number(job.total).toFixed(2)} (${plan.paidBy})`,
              calendar.at(day, hour + 3.1),
              'tech',
            ),
          ]
        : []),
    ]
  })
  lines.sort((a, b) => String(b.created_at).localeCompare(String(a.created_at)))
  await insert(db, 'activity_log', lines.slice(0, LINES))
}
