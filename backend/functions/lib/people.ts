import { as } from '../../identity.ts'
import { type Call, Refusal } from '../call.ts'

/** Who calls a function, as an employee of the business it is about. */
export interface Person {
  id: string
  name: string
  email: string
  role: string
}

/** `jobs.update` and the like are rights of the business's matrix; a manager is an Owner or a Manager. */
export type Right = 'owner' | 'manager' | `${string}.${string}`

const refused = () => new Refusal(403, 'You may not do this.')

/** The caller, who must hold at least one of these rights in the business. */
export async function callerWith(call: Call, business: string, ...rights: Right[]): Promise<Person> {
  if (call.caller.role !== 'authenticated') throw refused()
  const { rows } = await as(call.db, { ...call.caller, business }, (tx) =>
    tx.query<Person & { allowed: boolean }>(
      `select id, btrim(concat_ws(' ', first_name, last_name)) as name, email, role,
          (select bool_or(case name
            when 'owner' then app.is_owner()
            when 'manager' then app.is_manager()
            else app.can(split_part(name, '.', 1), split_part(name, '.', 2))
          end) from unnest($1::text[]) name) as allowed
        from employees where id = app.me()`,
      [rights],
    ),
  )
  const [person] = rows
  if (!person?.allowed) throw refused()
  return person
}

/** The caller, who must see the job and hold at least one of these rights. */
export async function callerOnJob(
  call: Call,
  job: { id: string; business_id: string },
  ...rights: Right[]
): Promise<Person> {
  const person = await callerWith(call, job.business_id, ...(rights.length ? rights : (['jobs.view'] as const)))
  const { rows } = await as(call.db, { ...call.caller, business: job.business_id }, (tx) =>
    tx.query<{ seen: boolean }>('select app.sees_job($1) as seen', [job.id]),
  )
  if (!rows[0]?.seen) throw refused()
  return person
}
