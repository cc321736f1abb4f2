import { Changes, type ChangesOptions } from '../rules/values/changes-since.ts'
import { onChange } from './store.ts'

interface RecordFormOptions<Stored, Form, Columns> extends ChangesOptions<Form, Columns> {
  /** What the page knows of the record; nothing for a new one, and once it is gone. */
  find: () => Stored | undefined
  /** How the form shows it. */
  form: (record?: Stored) => Form
  /** Reads the record anew, so that the page knows what others did since. Left out for a new one. */
  read?: (() => Promise<unknown>) | undefined
  redraw: () => void
}

/**
 * The form of a record, from opening to closing. It opens at once with what the page knows; what nobody touched follows
 * the record for as long as the form is open, and a save writes only what was changed (`columns`, `list`).
 */
export class RecordForm<Stored, Form extends object, Columns extends object = Form> extends Changes<Form, Columns> {
  /** For the moment in which the form closes. */
  readonly close: () => void

  private readonly follow: (record: Stored, isTyping: boolean) => void

  constructor({ find, form, read, redraw, ...options }: RecordFormOptions<Stored, Form, Columns>) {
    super(form(find()), options)
    this.follow = (record, isTyping) => {
      if (this.take(form(record), isTyping)) redraw()
    }
    this.close = onChange(() => {
      const record = find()
      if (record) this.follow(record, true)
    })
    read?.().catch((error) => console.warn('[edit] the record was not read anew:', error))
  }

  /** The columns to write over the record as it was read in its turn, for those that are made of several fields or lines. */
  columnsOver(record: Stored): Partial<Columns> {
    this.follow(record, false)
    return this.columns()
  }
}
