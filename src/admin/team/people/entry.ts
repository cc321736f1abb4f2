import { RecordForm } from '../../../shared/business/record-form.ts'
import type { EmployeeRecord } from '../../../shared/business/records/employee.ts'
import { findEmployee } from '../../../shared/business/store.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { columnsOf, detailsOf, payColumnsOf, payFormOf } from './form.ts'
import { NOT_SET, payOf, readPayOf, readPerson } from './reads.ts'

/** A person being added or changed. Each part is stored by a step of its own, and keeps what its step has not stored. */
export class Entry {
  /** Whoever is entered once more already has one. */
  id: string
  isNew: boolean
  readonly details
  readonly address
  readonly pay
  password = ''
  /** The invitation that somebody who was added here still has to get. */
  invitation: string | null = null
  /** A picture that was chosen and not yet sent; the form shows it by an address of this page. */
  picture?: { name: string; content: Blob } | undefined
  /** Photos that this form has replaced, or tried to. */
  readonly photos = new Set<string>()

  constructor(person: EmployeeRecord | undefined, redraw: () => void) {
    this.id = person?.id ?? newId()
    const find = () => findEmployee(this.id)
    this.isNew = !person
    this.details = new RecordForm({
      find,
      form: detailsOf,
      columns: columnsOf,
      read: person && (() => readPerson(this.id)),
      redraw,
    })
    this.address = new RecordForm({
      find,
      form: (stored?: EmployeeRecord) => ({ email: stored?.email ?? '' }),
      columns: ({ email }) => ({ email: email.trim() }),
      redraw,
    })
    this.pay = new RecordForm({
      find: () => payOf(this.id) ?? (this.isNew ? NOT_SET : undefined),
      form: payFormOf,
      columns: payColumnsOf,
      notes: ['notes'],
      read: person && (() => readPayOf(this.id)),
      redraw,
    })
  }

  get form() {
    return { ...this.details.form, ...this.address.form, ...this.pay.form }
  }

  get isDirty(): boolean {
    return this.password !== '' || this.parts.some(({ isDirty }) => isDirty)
  }

  close(): void {
    for (const part of this.parts) part.close()
  }

  private get parts() {
    return [this.details, this.address, this.pay]
  }
}
