/*
 * Shows an invoice on paper, an invoice on a phone with the card form, and the gift cards in their
 * themes. `model` builds one fictional job whose money comes from a step of `moneyExample`, and
 * both invoices are drawn from it. The page is rendered once; after that the buttons change the
 * phone invoice in place through `change`, so the card form mounted in it can stay.
 */
import '../shared/ui/page/theme.css'
import './patterns.css'
import './more.css'
import { html, render } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js'
import { svg, titles } from '../shared/money/giftcard-themes.ts'
import * as InvoiceDoc from '../shared/money/invoice-doc.ts'
import { invoicePage } from '../shared/money/invoice-page.ts'
import { mountCardForm } from '../shared/platform/square-web.ts'
import { type InvoicePrefs, invoiceModel } from '../shared/rules/invoices/invoice-model.ts'
import { moneyExample } from '../shared/rules/invoices/money-example.ts'
import { num } from '../shared/rules/values/cents.ts'
import { showToast } from '../shared/ui/layers/toast.ts'
import { icon } from '../shared/ui/page/icons.ts'
import { toggle as toggleTheme } from '../shared/ui/page/theme.ts'
import { documentPreview, printPreview } from '../shared/ui/pictures/document-preview.ts'
import { heading } from './heading.ts'

/** What shows money outside the screens: invoices, gift cards and the card form. */

const SHOP = {
  name: 'Shine & Co',
  address: '12 Main St',
  city: 'Austin',
  state: 'TX',
  zip: '78701',
  phone: '(512) 555-0134',
  email: 'hello@example.com',
  website: 'https://shine.example.com',
  logo_url: '/no-such-logo.png',
  primary_color: '#104872',
  secondary_color: '#FF8C00',
}
/**
 * The id is what `vehicle_id` of the items below refers to.
 */
const CAR = { id: 'car', year: '2022', make: 'Rivian', model: 'R1S', vehicle_type: 'Large SUVs/Trucks' }
/**
 * Long enough to fill several lines; it goes into the invoice as its memo.
 */
const TERMS =
  'Payment is due on receipt unless agreed otherwise. Please look at the vehicle on the day of the service and tell us ' +
  'about anything that is not as it should be: we put it right free of charge within seven days. Ceramic coatings carry ' +
  'their own warranty, which begins with the day of the service. Gift cards pay for every service and are never paid out. ' +
  'Appointments can be moved free of charge until the day before.'

/**
 * Taken from the keys of the example, so a button that asks for an unknown step does not compile.
 */
type Step = keyof typeof moneyExample

function model(step: Step, prefs: InvoicePrefs = {}) {
  // Months count from 0, so 5 is June and `at(12)` is June 12, 2026, in local time.
  const at = (day: number) => new Date(2026, 5, day)
  // Payments get dates one day apart: the first is on June 12, the second on June 13. `num` turns
  // the example's amounts into the numbers used here.
  const payments = moneyExample[step].payments.map((payment, i) => ({
    ...payment,
    amount: num(payment.amount),
    date: at(12 + i),
    method: 'Cash',
  }))
  // The example is spread first, so the fields named below win over its own, above all `payments`
  // with dates and numbers. The item lines come to 240 + 2 × 20 = 280, and the first shows a
  // regular price of 260 beside its 240.
  const job = {
    ...moneyExample[step],
    payments,
    jobNumber: '048',
    date: at(12),
    customer: { name: 'Maya Torres', phone: '(512) 555-0151', email: 'maya@example.com' },
    vehicle: '2022 Rivian R1S',
    vehicleType: CAR.vehicle_type,
    items: [
      { name: 'Full Detail', kind: 'service', qty: 1, unit_price: 240, regular_price: 260, vehicle_id: 'car' },
      { name: 'Pet hair', kind: 'addon', qty: 2, unit_price: 20, vehicle_id: 'car' },
    ],
    invoice: { id: 'invoice', number: 'INV-2026-0042', status: 'Sent', issueDate: at(12), dueBy: '2026-06-19' },
    around: { vehicles: [CAR], place: '48 Juniper Court, Austin', people: ['Tessa Ruiz'] },
  }
  // `prefs` is spread last, so a `pdf` in it replaces the memo as a whole and is not merged with
  // it.
  return invoiceModel(job, SHOP, { pdf: { memo: TERMS }, ...prefs })
}

/**
 * The drawn phone invoice. It is undefined until `showPhone` has run, and then marks that the
 * drawing is done.
 */
let phone: HTMLElement | undefined

/** Drawn once: what stands in the slots must not be drawn again. */
function showPhone(box?: Element): void {
  // lit-html calls a ref without an element when it lets go of one, and may call it again with
  // one. Neither may draw a second time.
  if (!box || phone) return
  // Set by hand and not through the template, so lit-html does not manage what is inside the box.
  box.innerHTML = InvoiceDoc.render({ ...model('priced'), layout: 'phone' })
  phone = box.querySelector<HTMLElement>('.idoc')!
  InvoiceDoc.wire(box)
  const account = { square_enabled: true, square_app_id: 'app', square_location_id: 'here' }
  // Comes after the markup, which brings the slot for the payment. A card form that cannot start
  // is reported as a toast and leaves the invoice standing.
  mountCardForm(phone.querySelector<HTMLElement>('[data-slot="pay"]')!, account).ready.catch((error) =>
    showToast(error.message, 'error'),
  )
}

/**
 * Gives back a click handler for one step. It updates the existing invoice; setting the markup
 * again would throw away the mounted card form.
 */
const change = (step: Step) => () => InvoiceDoc.update(phone, { ...model(step), layout: 'phone' })

/**
 * Returns SVG markup as text, which is why the page passes it through `unsafeHTML`.
 */
const card = (theme: string) =>
  svg({ theme, businessName: SHOP.name, primary: SHOP.primary_color, amount: 100, name: 'Thank you card', width: 300 })

// Rendering also runs `showPhone` through its ref, so the functions above have to be defined by
// now.
render(
  html`<header class="beside pt-head">
      <h1>Money patterns</h1>
      <a class="btn btn-text" href="./">All others</a>
      <button class="btn" @click=${toggleTheme}>${icon('moon')} Theme</button>
    </header>
    <div class="card stack-4">
      ${heading('Invoice on paper', invoicePage, documentPreview, printPreview)}
      <div class="beside"><button class="btn" @click=${() => printPreview('pt-paper')}>Print</button></div>
      ${documentPreview({ id: 'pt-paper', title: 'Invoice', markup: invoicePage(model('depositPaid')), paper: true, onLoad: InvoiceDoc.wire })}
    </div>
    <div class="card stack-4">
      ${heading('Invoice on a phone, with the card form', InvoiceDoc.render, InvoiceDoc.wire, InvoiceDoc.update, mountCardForm)}
      <div class="beside">
        <button class="btn" @click=${change('priced')}>Unpaid</button>
        <button class="btn" @click=${change('depositPaid')}>Deposit paid</button>
        <button class="btn" @click=${change('settled')}>Paid</button>
      </div>
      <div class="pt-narrow" id="pt-phone" ${ref(showPhone)}></div>
    </div>
    <div class="card stack-4">
      ${heading('Gift cards', svg)}
      <div class="beside">${Object.keys(titles).map((theme) => unsafeHTML(card(theme)))}</div>
    </div>`,
  document.getElementById('patterns')!,
)
