import { logActivity } from '../../../shared/business/activity-log.ts'
import { BUSINESS_ID, callManageEmployeeAuthFunction, db } from '../../../shared/business/backend.ts'
import { now } from '../../../shared/business/collections.ts'
import { insertOnce } from '../../../shared/business/new-rows.ts'
import { type EmployeeRecord, employeeFromRow, employeeFullName } from '../../../shared/business/records/employee.ts'
import { changed, findEmployee, records } from '../../../shared/business/store.ts'
import { InTurn } from '../../../shared/platform/in-turn.ts'
import { changedRows, messageOf, rowsOf } from '../../../shared/platform/rows.ts'
import { removePictures, storePicture } from '../../core/public-picture.ts'
import { changesOf, columnsOf, type PersonForm, payColumnsOf, payFormOf } from './form.ts'
import { PAY_COLUMNS, type Pay, payOfRow, pays } from './reads.ts'

/** All writes of one person go in turn, and the person is read again after them. */

const turns = new InTurn<string>()

async function write<Answer>(id: string, work: () => Promise<Answer>): Promise<Answer> {
  try {
    return await records.employees.write(id, () => turns.run(id, work))
  } finally {
    // Also after a failure: some steps may have been done before it.
    if (!turns.isBusy(id)) await readPerson(id).catch((error) => console.warn('[Team] person not read again:', error))
  }
}

async function readPerson(id: string): Promise<void> {
  const asked = now()
  const rows = rowsOf(await db.from('employees').select('*').eq('id', id))
  records.employees.take(rows.map(employeeFromRow), asked)
  changed()
}

/** Only the given columns; the other keeps what is stored. */
export async function savePay(id: string, pay: Partial<Pay>): Promise<void> {
  const row = { employee_id: id, business_id: BUSINESS_ID, ...pay }
  const rows = await pays.write(id, () =>
    turns.run(id, () =>
      changedRows(db.from('employee_pay').upsert(row, { onConflict: 'employee_id' }).select(PAY_COLUMNS)),
    ),
  )
  pays.take(rows.map(payOfRow))
  changed()
}

export async function switchActive(id: string, active: boolean): Promise<void> {
  const person = findEmployee(id)
  if (!person || person.active === active) return
  await write(id, () => changedRows(db.from('employees').update({ is_active: active }).eq('id', id).select('id')))
  const name = employeeFullName(person)
  const action = active ? 'enabled' : 'disabled'
  logActivity('employee', action, { id, ref: name }, `${name} ${action}`)
}

/** Somebody who has nothing to sign in with is invited, too. Answers what to tell, and fails with it. */
export async function activate(person: EmployeeRecord): Promise<string> {
  const { id } = person
  const name = employeeFullName(person)
  const orTell = (what: string) => (error: unknown) => {
    throw new Error(`${name} ${what} ${messageOf(error)}`)
  }
  await switchActive(id, true).catch(orTell('was not activated.'))
  const invitation = crypto.randomUUID()
  uninvited.set(id, invitation)
  const { email } = person
  const { invited } = await callManageEmployeeAuthFunction('invite', { id: invitation, email, ifNeeded: true }).catch(
    orTell('is active again, but the invite email was not sent:'),
  )
  uninvited.delete(id)
  return invited === false ? `${name} can sign in again.` : `${name} is active again. Invite sent to ${email}.`
}

/** What is being edited, and how much of it is stored. Each step that worked moves `stored` on. */
export interface Entry {
  id: string
  form: PersonForm
  stored: PersonForm
  isNew: boolean
  /** Pay that nobody could read must not be overwritten. */
  isPayKnown: boolean
  password: string
  /** A picture that was chosen and not yet sent; the form shows it by an address of this page. */
  picture?: Blob | undefined
}

export const isUnsaved = ({ form, stored, password }: Entry) =>
  password !== '' || JSON.stringify(form) !== JSON.stringify(stored)

/** People whom no invitation reached yet, each with the id that keeps it from being sent twice. */
const uninvited = new Map<string, string>()

/**
 * Stores what is not stored yet and answers what to tell. It fails when something is left; another try then does only that.
 */
export async function savePerson(entry: Entry): Promise<string> {
  const { id, form } = entry
  const name = `${form.firstName.trim()} ${form.lastName.trim()}`
  if (entry.picture) {
    form.photo = await storePhoto(entry.picture)
    entry.picture = undefined
  }
  await write(id, () => (entry.isNew ? add(entry, name) : change(entry)))

  const failures: string[] = []
  const attempt = async (failure: string, step: () => Promise<unknown>) => {
    await step().catch((error) => failures.push(`${failure}: ${messageOf(error)}`))
  }
  const pay = changesOf(payColumnsOf(entry.stored), payColumnsOf(form))
  if (pay) {
    await attempt('notes' in pay ? 'Pay and notes not saved' : 'Pay not saved', async () => {
      await savePay(id, pay)
      const { rate, commission, notes } = form
      entry.stored = { ...entry.stored, rate, commission, notes }
    })
  }
  let invitedAt = ''
  const invitation = uninvited.get(id)
  if (entry.password) {
    await attempt(`${name} is saved, but not the password`, async () => {
      await callManageEmployeeAuthFunction('set_password', { email: entry.stored.email, password: entry.password })
      entry.password = ''
      uninvited.delete(id)
    })
  } else if (invitation && entry.stored.email === form.email.trim()) {
    await attempt(`${name} saved, but the invite email was not sent`, async () => {
      await callManageEmployeeAuthFunction('invite', { id: invitation, email: entry.stored.email })
      uninvited.delete(id)
      invitedAt = entry.stored.email
    })
  }
  // Last, because it ends the sessions of the person, who may be the one at this page.
  if (entry.stored.email !== form.email.trim()) {
    await attempt('Email not changed', async () => {
      if (await changeEmail(entry)) invitedAt = entry.stored.email
    })
  }
  if (failures.length) throw new Error(failures.join(' '))
  return invitedAt ? `${name} saved. Invite sent to ${invitedAt}.` : `${name} synced to database.`
}

async function storePhoto(photo: Blob): Promise<string> {
  try {
    return await storePicture(`people/${crypto.randomUUID()}.jpg`, photo)
  } catch (error) {
    throw new Error(`The photo was not stored: ${messageOf(error)}`)
  }
}

async function add(entry: Entry, name: string): Promise<void> {
  const { id, form } = entry
  const email = form.email.trim()
  const row = { ...columnsOf(form), email }
  const isNew = await insertOnce(db.from('employees').insert({ id, ...row })).catch(explain)
  // Something may have been corrected in the form since the answer got lost.
  if (!isNew) await changedRows(db.from('employees').update(row).eq('id', id).select('id')).catch(explain)
  entry.isNew = false
  entry.stored = { ...form, email, ...payFormOf() }
  uninvited.set(id, crypto.randomUUID())
  logActivity('employee', 'created', { id, ref: name }, `${name} added as ${form.role}`, id)
}

async function change(entry: Entry): Promise<void> {
  const { id, form, stored } = entry
  const columns = changesOf(columnsOf(stored), columnsOf(form))
  if (columns) await changedRows(db.from('employees').update(columns).eq('id', id).select('id'))
  if (stored.photo && stored.photo !== form.photo) removePictures([stored.photo])
  const { email, rate, commission, notes } = stored
  entry.stored = { ...form, email, rate, commission, notes }
}

/** Answers whether the new address was invited. */
async function changeEmail(entry: Entry): Promise<boolean> {
  const { id, form } = entry
  const email = form.email.trim()
  const { invited } = await write(id, () => callManageEmployeeAuthFunction('change_email', { employeeId: id, email }))
  entry.stored = { ...entry.stored, email }
  uninvited.delete(id)
  return invited === true
}

const DUPLICATE = '23505'

function explain(error: unknown): never {
  const isTaken = (error as { code?: unknown }).code === DUPLICATE
  throw isTaken ? new Error('Somebody on your team has this email address already.') : error
}
