import { logLine, telling } from '../../../shared/business/activity-log.ts'
import { BUSINESS_ID, callManageEmployeeAuthFunction, db } from '../../../shared/business/backend.ts'
import { once } from '../../../shared/business/once.ts'
import { myEmployee } from '../../../shared/business/person.ts'
import { type EmployeeRecord, employeeFullName } from '../../../shared/business/records/employee.ts'
import { changed, findEmployee, records } from '../../../shared/business/store.ts'
import { Writes } from '../../../shared/business/writes.ts'
import { changedRows, failureText, writeChanges } from '../../../shared/platform/rows.ts'
import { inBackground } from '../../../shared/ui/layers/on-demand.ts'
import { removePictures, storePicture } from '../../core/public-picture.ts'
import type { Entry } from './entry.ts'
import { columnsOf, payColumnsOf } from './form.ts'
import { type Pay, pays, readPayOf, readPerson } from './reads.ts'

const people = new Writes(records.employees, readPerson)
const payWrites = new Writes(pays, readPayOf)

/** What is asked for people does nothing twice. Where no answer came, it is asked once more. */
const ask = <Answer>(id: string, send: () => Promise<Answer>) => people.run(id, send, () => people.run(id, send))

/** Only some columns, worked out over the pay as it is when their turn comes. */
export function savePay(id: string, change: (stored: Pay) => Partial<Pay>): Promise<unknown> {
  let sent: Partial<Pay> | undefined
  const write = async () => {
    sent ??= change(await readPayOf(id))
    const row = { employee_id: id, business_id: BUSINESS_ID, ...sent }
    return changedRows(db.from('employee_pay').upsert(row, { onConflict: 'employee_id' }).select('employee_id'))
  }
  return payWrites.run(id, write, () => payWrites.run(id, write))
}

const switchActive = (person: EmployeeRecord, columns: { is_active: boolean; to_invite?: string }) => {
  const { id } = person
  const name = employeeFullName(person)
  const action = columns.is_active ? 'enabled' : 'disabled'
  const line = logLine('employee', action, { id, ref: name }, `${name} ${action}`)
  const write = telling(db.from('employees').update(columns), line).eq('id', id).select('id')
  return ask(id, () => changedRows(write))
}

export async function deactivate(person: EmployeeRecord): Promise<void> {
  if (person.active) await switchActive(person, { is_active: false })
}

/** Somebody who has nothing to sign in with is invited, too. Answers what to tell. */
export const activate = (person: EmployeeRecord): Promise<string> =>
  once(['activate', person.id], (to_invite) =>
    whileInviting(person.id, async () => {
      if (!person.active) await switchActive(person, { is_active: true, to_invite })
      const isInvited = await invite(person, to_invite)
      const name = employeeFullName(person)
      return isInvited ? `${name} is active again. Invite sent to ${person.email}.` : `${name} can sign in again.`
    }),
  )

/** People whom this page is about to invite. */
const beingInvited = new Set<string>()

async function whileInviting<Answer>(id: string, work: () => Promise<Answer>): Promise<Answer> {
  beingInvited.add(id)
  try {
    return await work()
  } finally {
    beingInvited.delete(id)
    changed()
  }
}

/** Whether somebody still waits for the invitation that belongs to their being added or activated. */
export const awaitsInvitation = ({ id, active, toInvite }: EmployeeRecord) =>
  active && toInvite !== null && !beingInvited.has(id)

/**
 * Answers whether a mail went out: those who can sign in again need none. Somebody new is told of the business in any case;
 * their invitation has their own id.
 */
export async function invite({ id, email }: { id: string; email: string }, invitation: string): Promise<boolean> {
  const call = { id: invitation, email, ifNeeded: invitation !== id }
  const { invited } = await ask(id, () => callManageEmployeeAuthFunction('invite', call))
  return invited !== false
}

/**
 * Stores what is not stored yet and answers what to tell. It fails when something is left; another try then does only that.
 */
export const savePerson = (entry: Entry): Promise<string> => whileInviting(entry.id, () => save(entry))

const push = inBackground(() => import('../../../shared/platform/push.ts'))

const keepNotices = (id: string): void => {
  if (id === myEmployee()?.id) void push().then((loaded) => loaded?.registerAgain())
}

async function save(entry: Entry): Promise<string> {
  const { details, address, pay, picture } = entry
  const name = `${details.form.firstName.trim()} ${details.form.lastName.trim()}`
  if (picture) {
    details.form.photo = await storePicture(picture.name, picture.content).catch((error) => {
      throw new Error(failureText('The photo was not stored:', error))
    })
    entry.picture = undefined
  }
  await (entry.isNew ? add(entry, name) : change(entry))

  const { id } = entry
  const failures = new Set<string>()
  const attempt = async (failure: string, step: () => Promise<unknown>) => {
    await step().catch((error) => failures.add(failureText(failure, error)))
  }
  if (pay.writes('hourly_rate', 'commission_pct', 'notes')) {
    await attempt(pay.writes('notes') ? 'Pay and notes not saved:' : 'Pay not saved:', async () => {
      await savePay(id, (stored) => pay.columnsOver(stored))
      pay.stored()
    })
  }
  const isMoving = address.writes('email')
  const known = findEmployee(id)
  // The address that the account has, whatever became of an earlier try to change it.
  const email = known?.email ?? address.form.email.trim()
  let invitedAt = ''
  const invitation = entry.invitation ?? (known?.active ? known.toInvite : null)
  if (entry.password) {
    await attempt(`${name} is saved, but not the password:`, async () => {
      const { password } = entry
      await ask(id, () => callManageEmployeeAuthFunction('set_password', { email, password }))
      entry.password = ''
      entry.invitation = null
      keepNotices(id)
    })
  } else if (invitation && !isMoving) {
    await attempt(`${name} saved, but the invite email was not sent:`, async () => {
      if (await invite({ id, email }, invitation)) invitedAt = email
      entry.invitation = null
    })
  }
  // Last, because it ends the sessions of the person, who may be the one at this page.
  if (isMoving) {
    await attempt('Email not changed:', async () => {
      if (await changeEmail(entry)) invitedAt = address.form.email
      keepNotices(id)
    })
  }
  if (failures.size) throw new Error([...failures].join(' '))
  return invitedAt ? `${name} saved. Invite sent to ${invitedAt}.` : `${name} synced to database.`
}

async function add(entry: Entry, name: string): Promise<void> {
  const { id, details, address, pay } = entry
  const parts = [details, address, pay]
  const person = { id, ...columnsOf(details.form), email: address.form.email.trim() }
  // When the answer gets lost, the page reads what was sent now; what is corrected then must stay.
  for (const part of parts) part.columns()
  const line = logLine('employee', 'created', { id, ref: name }, `${name} added as ${person.role}`, id)
  const request = telling(db.rpc('employee_add', { p_person: person, p_pay: payColumnsOf(pay.form) }), line)
  const { data } = await ask(id, async () => request.throwOnError()).catch(explain)
  entry.id = data
  entry.invitation = data
  entry.isNew = false
  for (const part of parts) part.stored()
}

async function change({ id, details, photos }: Entry): Promise<void> {
  const before = findEmployee(id)?.photo
  if (before) photos.add(before)
  const columns = details.columns()
  await ask(id, () =>
    writeChanges(columns, (changed) => db.from('employees').update(changed).eq('id', id).select('id')),
  )
  details.stored()
  if ('photo_url' in columns) removePictures([...photos].filter((photo) => photo !== columns.photo_url))
}

/** Answers whether the new address was invited. */
async function changeEmail(entry: Entry): Promise<boolean> {
  const { id, address } = entry
  const { email = '' } = address.columns()
  const { invited } = await ask(id, () => callManageEmployeeAuthFunction('change_email', { employeeId: id, email }))
  address.stored()
  entry.invitation = null
  return invited === true
}

const DUPLICATE = '23505'

function explain(error: unknown): never {
  const isTaken = (error as { code?: unknown }).code === DUPLICATE
  throw isTaken ? new Error('Somebody on your team has this email address already.') : error
}
