import { logActivity } from '../../../shared/business/activity-log.ts'
import { BUSINESS_ID, callManageEmployeeAuthFunction, db } from '../../../shared/business/backend.ts'
import { insertOnce } from '../../../shared/business/new-rows.ts'
import { type EmployeeRecord, employeeFullName } from '../../../shared/business/records/employee.ts'
import { findEmployee, records } from '../../../shared/business/store.ts'
import { Writes } from '../../../shared/business/writes.ts'
import { changedRows, messageOf, writeChanges } from '../../../shared/platform/rows.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { removePictures, storePicture } from '../../core/public-picture.ts'
import type { Entry } from './entry.ts'
import { columnsOf } from './form.ts'
import { type Pay, pays, readPayOf, readPerson } from './reads.ts'

const people = new Writes(records.employees, readPerson)
const payWrites = new Writes(pays, readPayOf)

/** Only some columns, worked out over the pay as it is when their turn comes. */
export const savePay = (id: string, change: (stored: Pay) => Partial<Pay>) =>
  payWrites.run(id, async () => {
    const row = { employee_id: id, business_id: BUSINESS_ID, ...change(await readPayOf(id)) }
    await changedRows(db.from('employee_pay').upsert(row, { onConflict: 'employee_id' }).select('employee_id'))
  })

export async function switchActive(id: string, active: boolean): Promise<void> {
  const person = findEmployee(id)
  if (!person || person.active === active) return
  await people.run(id, () => changedRows(db.from('employees').update({ is_active: active }).eq('id', id).select('id')))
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
  const invitation = newId()
  uninvited.set(id, invitation)
  const { email } = person
  const { invited } = await callManageEmployeeAuthFunction('invite', { id: invitation, email, ifNeeded: true }).catch(
    orTell('is active again, but the invite email was not sent:'),
  )
  uninvited.delete(id)
  return invited === false ? `${name} can sign in again.` : `${name} is active again. Invite sent to ${email}.`
}

/** People whom no invitation reached yet, each with the id that keeps it from being sent twice. */
const uninvited = new Map<string, string>()

/**
 * Stores what is not stored yet and answers what to tell. It fails when something is left; another try then does only that.
 */
export async function savePerson(entry: Entry): Promise<string> {
  const { id, details, address, pay } = entry
  const name = `${details.form.firstName.trim()} ${details.form.lastName.trim()}`
  if (entry.picture) {
    details.form.photo = await storePhoto(entry.picture)
    entry.picture = undefined
  }
  await people.run(id, () => (entry.isNew ? add(entry, name) : change(entry)))

  const failures: string[] = []
  const attempt = async (failure: string, step: () => Promise<unknown>) => {
    await step().catch((error) => failures.push(`${failure}: ${messageOf(error)}`))
  }
  if (pay.writes('hourly_rate', 'commission_pct', 'notes')) {
    await attempt(pay.writes('notes') ? 'Pay and notes not saved' : 'Pay not saved', async () => {
      await savePay(id, (stored) => pay.columnsOver(stored))
      pay.stored()
    })
  }
  const isMoving = address.writes('email')
  // The address that the account has, whatever became of an earlier try to change it.
  const email = findEmployee(id)?.email ?? address.form.email.trim()
  let invitedAt = ''
  const invitation = uninvited.get(id)
  if (entry.password) {
    await attempt(`${name} is saved, but not the password`, async () => {
      await callManageEmployeeAuthFunction('set_password', { email, password: entry.password })
      entry.password = ''
      uninvited.delete(id)
    })
  } else if (invitation && !isMoving) {
    await attempt(`${name} saved, but the invite email was not sent`, async () => {
      await callManageEmployeeAuthFunction('invite', { id: invitation, email })
      uninvited.delete(id)
      invitedAt = email
    })
  }
  // Last, because it ends the sessions of the person, who may be the one at this page.
  if (isMoving) {
    await attempt('Email not changed', async () => {
      if (await changeEmail(entry)) invitedAt = address.form.email
    })
  }
  if (failures.length) throw new Error(failures.join(' '))
  return invitedAt ? `${name} saved. Invite sent to ${invitedAt}.` : `${name} synced to database.`
}

async function storePhoto(photo: Blob): Promise<string> {
  try {
    return await storePicture(`people/${newId()}.jpg`, photo)
  } catch (error) {
    throw new Error(`The photo was not stored: ${messageOf(error)}`)
  }
}

async function add(entry: Entry, name: string): Promise<void> {
  const { id, details, address } = entry
  const row = { ...columnsOf(details.form), email: address.form.email.trim() }
  // When the answer gets lost, the page reads what was sent now; what is corrected then must stay.
  for (const part of [details, address]) part.columns()
  const isNew = await insertOnce(db.from('employees').insert({ id, ...row })).catch(explain)
  // Something may have been corrected in the form since the answer got lost.
  if (!isNew) await changedRows(db.from('employees').update(row).eq('id', id).select('id')).catch(explain)
  entry.isNew = false
  details.stored()
  address.stored()
  uninvited.set(id, newId())
  logActivity('employee', 'created', { id, ref: name }, `${name} added as ${row.role}`, id)
}

async function change({ id, details, photos }: Entry): Promise<void> {
  const before = findEmployee(id)?.photo
  if (before) photos.add(before)
  const columns = details.columns()
  await writeChanges(columns, (changed) => db.from('employees').update(changed).eq('id', id).select('id'))
  details.stored()
  if ('photo_url' in columns) removePictures([...photos].filter((photo) => photo !== columns.photo_url))
}

/** Answers whether the new address was invited. */
async function changeEmail({ id, address }: Entry): Promise<boolean> {
  const { email = '' } = address.columns()
  const { invited } = await people.run(id, () =>
    callManageEmployeeAuthFunction('change_email', { employeeId: id, email }),
  )
  address.stored()
  uninvited.delete(id)
  return invited === true
}

const DUPLICATE = '23505'

function explain(error: unknown): never {
  const isTaken = (error as { code?: unknown }).code === DUPLICATE
  throw isTaken ? new Error('Somebody on your team has this email address already.') : error
}
