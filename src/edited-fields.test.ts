import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { expect, it, vi } from 'vitest'
import { formOf as shiftForm } from './admin/team/timesheets/shift-change.ts'
import type { CustomerRecord } from './shared/business/records/customer.ts'
import type { EmployeeRecord } from './shared/business/records/employee.ts'
import type { ChangesOptions } from './shared/rules/values/changes-since.ts'

type Form = Record<string, unknown>
type Options = ChangesOptions<Form, Form>

/**
 * Hoisted above the imports, because the modules may touch the page's globals as soon as they
 * load. The array it returns is the one that the mocked `RecordForm` fills.
 */
const edits = vi.hoisted(() => {
  /** On their way to the form the screens ask the page for much. Here nothing is drawn. */
  const anything: object = new Proxy(() => {}, {
    // Any property leads back to the same proxy, so chains of any length work. `then` has to be
    // undefined, or an await would take the proxy for a promise that never settles. The primitive
    // is an empty string, so it can stand in a template text.
    get: (_, key) => (key === 'then' ? undefined : key === Symbol.toPrimitive ? () => '' : anything),
    // Must answer true: in a module, a refused assignment throws.
    set: () => true,
    apply: () => anything,
    construct: () => anything,
  })
  const storage = { getItem: () => null, setItem() {}, removeItem() {} }
  const page = { window: globalThis, document: anything, location: new URL('http://localhost/'), navigator: {} }
  // `fetch` stays pending for good, so no answer can change the records during a test.
  const calls = { open() {}, addEventListener() {}, matchMedia: () => anything, fetch: () => new Promise(() => {}) }
  for (const [name, value] of Object.entries({ ...page, ...calls, localStorage: storage, sessionStorage: storage }))
    vi.stubGlobal(name, value)
  return [] as { form: Form; options: Options }[]
})

vi.mock('./shared/business/record-form.ts', async () => {
  const { Changes } = await import('./shared/rules/values/changes-since.ts')
  // Extends the real `Changes`, so the form has the shape that the real rules give it. It is noted
  // after `super`, when `this.form` exists.
  class RecordForm extends Changes<Form, Form> {
    constructor({ find, form, ...options }: Options & { find: () => unknown; form: (stored: unknown) => Form }) {
      super(form(find()), options)
      edits.push({ form: this.form, options })
    }
  }
  return { RecordForm }
})

// The rest of the sheet module stays real. Only `open` throws, which ends the opening after the
// form was built; the test swallows that error.
vi.mock('./shared/ui/sheet/edit-sheet.ts', async (original) => ({
  ...(await original<object>()),
  open: () => {
    throw new Error('Nothing is drawn here.')
  },
}))

const { records } = await import('./shared/business/store.ts')
const { mapJobRow } = await import('./shared/business/records/job.ts')
const { enterAs } = await import('./shared/business/person.ts')

// Set before a form opens, so the screens run as for an owner.
enterAs({ id: 'owner', email: '', role: 'Owner' } as EmployeeRecord)
const lists = { job_items: [], job_vehicles: [], job_addons: [], job_charges: [], job_discounts: [], invoices: [] }
/**
 * The ids `x` and `7` are also the first two texts that `others` tries, so a field that holds a
 * contact's id can be pointed at a contact that exists.
 */
const contacts = ['x', '7'].map((id) => ({ id, name: 'Bo', role: '', phone: '', email: '' }))
const row = { ...lists, payments: [], id: 'job', customer_id: 'ann', price_override: 100, service_date: '2027-01-04' }
const job = mapJobRow(row as unknown as Parameters<typeof mapJobRow>[0], '')
// The forms that are opened by id, such as `ann` or `job`, find their record here.
records.jobs.take([job])
records.customers.take([{ id: 'ann', full_name: 'Ann Lee', vehicles: [], contacts } as unknown as CustomerRecord])

/**
 * How one form is opened and what to know about its fields. The key in `FORMS` is the path of the
 * file that builds the form, relative to this folder.
 */
interface Opening {
  open: () => Promise<unknown>
  /** What the form holds while some of its fields count. */
  when?: object[]
  /** Fields that only help to fill in others, or are stored by a call of their own. */
  beside?: string[]
}

const redraw = () => {}
const FORMS: Record<string, Opening> = {
  'admin/catalog/gift-card-form.ts': {
    open: async () =>
      (await import('./admin/catalog/gift-card-form.ts')).openProductForm({
        product: undefined,
        products: { rows: [] } as never,
        onSaved: redraw,
      }),
  },
  'admin/customers/form.ts': {
    open: async () => (await import('./admin/customers/form.ts')).openEditCustomer('ann'),
    when: [{ type: 'business' }],
  },
  'admin/estimates/editor.ts': {
    open: async () => (await import('./admin/estimates/editor.ts')).openEditor(),
    beside: ['id'],
  },
  'admin/jobs/card-editor.ts': {
    open: async () => {
      const { scheduleEditor } = await import('./admin/jobs/schedule-editor.ts')
      const { customerEditor } = await import('./admin/jobs/customer-editor.ts')
      // These two bring `formOf` and `change` instead of building a `RecordForm`, so they are
      // entered in `edits` by hand. When `change` gives nothing, that counts as no columns.
      for (const { options } of [scheduleEditor, customerEditor]) {
        const before = options.formOf(job)
        // They write by a rule of their own.
        const columns = (form: Form) => options.change(job, before as never, form as never)?.columns ?? {}
        // The form is a copy, so `before` stays as the starting point that `change` compares with.
        edits.push({ form: { ...before }, options: { columns } })
      }
    },
    when: [{ time: '10:00 AM', allDay: false }, { shop: true, dropoffDate: '2027-01-03' }, { locationType: 'shop' }],
  },
  'admin/jobs/title-editor.ts': {
    open: async () => (await import('./admin/jobs/title-editor.ts')).openTitleEditor(job),
  },
  'admin/money/discounts/saving.ts': {
    open: async () => {
      const { editCode, editRule } = await import('./admin/money/discounts/saving.ts')
      editRule(undefined, redraw)
      editCode(undefined, redraw)
    },
    when: [{ scope: 'individual' }],
    beside: ['domains'],
  },
  'admin/money/gift-cards/form.ts': {
    open: async () => (await import('./admin/money/gift-cards/form.ts')).openGiftCardForm(),
    beside: ['cents'],
  },
  'admin/money/pricing/charge-sheets.ts': {
    open: async () => (await import('./admin/money/pricing/charge-sheets.ts')).openTax('job'),
  },
  'admin/shops/shop-editor.ts': {
    open: async () => (await import('./admin/shops/shop-editor.ts')).editShop(),
    beside: ['main'],
  },
  'admin/team/people/entry.ts': {
    open: async () => new (await import('./admin/team/people/entry.ts')).Entry(undefined, redraw),
    beside: ['isKnown'],
  },
  'admin/team/timesheets/shift-sheet.ts': {
    open: async () => (await import('./admin/team/timesheets/shift-sheet.ts')).openShiftSheet({} as never),
    when: [shiftForm({ clock_in: '2027-01-04T13:00:05Z', clock_out: '2027-01-04T21:00:05Z' })],
  },
  'shared/customers/address-sheet.ts': {
    open: async () => (await import('./shared/customers/address-sheet.ts')).openAddress({ onSave: async () => {} }),
    beside: ['isOneLine'],
  },
  'shared/events/editor.ts': {
    open: async () => (await import('./shared/events/editor.ts')).openNewEvent(),
    when: [{ type: 'Consultation', customerId: 'ann' }],
  },
  'shared/job-builder/edit-items.ts': {
    open: async () => (await import('./shared/job-builder/edit-items.ts')).editItems('job'),
  },
  'shared/schedule/correct-time.ts': {
    open: async () =>
      (await import('./shared/schedule/correct-time.ts')).correct({} as never, job, 'dropped_off', redraw),
  },
  'shared/vehicles/screen.ts': {
    open: async () => (await import('./shared/vehicles/screen.ts')).openVehicle({ customerId: 'ann' }),
    when: [
      { mode: 'typed', typed: 'Beetle' },
      { cls: 'marine' },
      { cls: 'aviation' },
      { color: 'Other' },
      { sel: { year: '2020', make: 'Audi', model: 'A4', trim: '' } },
      { vin: 'WAU', decoded: { vin: 'WAU', data: { make: 'Audi' } } },
    ],
    beside: ['id', 'kind'],
  },
  'technician/job/edit/customer.ts': {
    open: async () => (await import('./technician/job/edit/customer.ts')).openCustomerSheet(job),
  },
  'technician/job/edit/date.ts': {
    open: async () => (await import('./technician/job/edit/date.ts')).openDateSheet(job),
  },
  'technician/job/edit/price.ts': {
    open: async () => (await import('./technician/job/edit/price.ts')).openPriceSheet(job),
    when: [{ reason: 'Other' }],
  },
}

/** Other values that a field could hold. */
function others(value: unknown): unknown[] {
  if (typeof value === 'boolean') return [!value]
  if (typeof value === 'number') return [value + 1]
  // One list is longer by a text, the other holds a single object, as the entries of a list may be
  // of either kind.
  if (Array.isArray(value)) return [[...value, 'x'], [{ id: 'x' }]]
  // Changes one part at a time and keeps the rest: `{ year: '2020', make: 'Audi' }` gives six
  // objects with another year and six with another make.
  if (value && typeof value === 'object')
    return Object.entries(value).flatMap(([key, part]) => others(part).map((other) => ({ ...value, [key]: other })))
  // Texts end here, and so do null and undefined, whose kind cannot be told. Hence the mix of
  // digits, a letter, a time, a date, a number and an object.
  return ['7', 'x', '12:30', '2031-02-03', 700, { id: 'x' }]
}

/** Whether it changes a column, at least while another field holds something else. */
function isWritten(key: string, { form, options }: (typeof edits)[number], when: object[]): boolean {
  // Turns the columns into text so that two results can be compared. A form without `columns`
  // writes its fields as they are.
  const written = (fields: Form) => {
    try {
      return JSON.stringify((options.columns ?? ((same: Form) => same))(fields))
    } catch {
      // No form holds that.
      return ''
    }
  }
  // One change for each other value of each field: a boolean adds one, a text adds six. This finds
  // fields that count only while another one is set.
  const changes = Object.keys(form).flatMap((other) => others(form[other]).map((value) => ({ [other]: value })))
  // Tries the form as it was opened first, then the states from `when`, then the single changes,
  // and stops at the first that shows a difference.
  return [{}, ...when, ...changes].some((change) => {
    const fields: Form = { ...form, ...change }
    const before = written(fields)
    // An empty text means that the columns could not be built. It is ruled out both before and
    // after the change, so an error does not pass for a written field.
    return before && others(fields[key]).some((value) => ![before, ''].includes(written({ ...fields, [key]: value })))
  })
}

const FOLDER = fileURLToPath(new URL('.', import.meta.url))
/**
 * Counts the places that build a form: a text with two of them splits into three pieces, and 3 - 1
 * = 2.
 */
const formsIn = (file: string) => readFileSync(FOLDER + file, 'utf8').split('new RecordForm').length - 1

it.each(Object.entries(FORMS))('each field of %s changes a column', async (file, { open, when = [], beside = [] }) => {
  // Emptied in place, because the mock holds on to this same array.
  edits.length = 0
  // An opening usually ends in the error of the mocked `open`. One that fails too early is noticed
  // below, by the missing entries.
  await open().catch(() => {})
  expect(edits.length).toBeGreaterThanOrEqual(formsIn(file))
  for (const edit of edits) {
    // Fields that a form's own options list under these names are left out, like those in
    // `beside`.
    const { aside = [], lists = [], lines = [] } = edit.options
    const known = new Set<string>([...beside, ...aside, ...lists, ...lines])
    const forgotten = Object.keys(edit.form).filter((key) => !known.has(key) && !isWritten(key, edit, when))
    // Comparing with an empty list makes a failure print the names of the fields.
    expect(forgotten).toEqual([])
  }
})

it('no form is left out here', () => {
  // The lookbehind drops `.test.ts` files; this one holds the searched text itself and would be
  // found too.
  const files = readdirSync(FOLDER, { recursive: true, encoding: 'utf8' }).filter((name) =>
    /(?<!\.test)\.ts$/.test(name),
  )
  // A count of 0 is falsy, so files without a form drop out. Both sides are sorted, as the order
  // of reading a folder means nothing here.
  expect(files.filter(formsIn).sort()).toEqual(Object.keys(FORMS).sort())
})
