/*
 * Turns an invoice model into an HTML string and keeps that document current once it stands on a
 * page. `render` settles colours and layout, then joins the parts, and a part's builder answers
 * false when it has nothing to show. `update` renders the new model aside and swaps parts by their
 * `idoc-` class, so the names in `PARTS`, the classes in the builders and the order in `render`
 * have to agree. `wire` needs real elements, so it runs after the string has been put into a page;
 * `update` calls it itself.
 */
import './invoice-doc.css'
import { bandInk, colourOr, PRIMARY, SECONDARY, TEXT } from '../rules/invoices/document-colours.ts'
import {
  businessLines,
  customerLines,
  type DocumentLine,
  money,
  paymentLines,
  totalLines,
} from '../rules/invoices/document-lines.ts'
import type { InvoiceItem, InvoiceModel } from '../rules/invoices/invoice-model.ts'
import { num, toCents } from '../rules/values/cents.ts'
import { type Markup, markup } from '../rules/values/markup.ts'
import * as texts from '../rules/values/text.ts'

export { bandInk, money }

/**
 * An invoice as one document of its own: letter-sized to print, or narrow for the pay page. Pages may mount live content
 * into its two slots, such as a card form, which `update` never touches.
 */

export const initials = (name: unknown) => texts.firstLetters(name) || '·'

/**
 * In the order in which `render` places them, because `whatFollows` reads from it where a part
 * that was absent belongs. A part left out of this list would keep its old content after `update`.
 */
const PARTS = ['band', 'meta', 'boxes', 'items', 'totals', 'amount', 'payments', 'fine', 'foot'] as const
/**
 * These stand below the slots; the other parts stand above them.
 */
const LAST_PARTS: readonly string[] = ['fine', 'foot']

export function render(model: InvoiceModel): string {
  const { biz = {}, hide = {}, state = 'unpaid' } = model
  const primary = colourOr(biz.primary, PRIMARY)
  const secondary = colourOr(biz.secondary, SECONDARY)
  const ink = bandInk(primary)
  // The accent is the primary colour only when the band takes white ink. With any other ink the
  // accent falls back to `TEXT`.
  const colours = [
    `--idoc-primary:${primary}`,
    `--idoc-secondary:${secondary}`,
    `--idoc-ink:${ink}`,
    `--idoc-accent:${ink === '#ffffff' ? primary : TEXT}`,
    `--idoc-secondary-ink:${bandInk(secondary)}`,
  ].join(';')
  const layout = isPaper(model) ? 'paper' : 'phone'
  // Hidden pricing takes the totals, the amount box and the payments away together, so no figure
  // is left over in one of them.
  const amounts = hide.pricing ? null : [totals(model), amountBox(model), payments(model)]
  // Past due counts as open too, and so does a model without a state, which is taken as unpaid.
  const isOpen = state !== 'paid' && !isOver(model)
  return String(
    markup`<article class="idoc idoc-${layout} idoc-state-${state}" style="${colours}"><div class="idoc-page">
      ${band(model)} ${meta(model)} ${boxes(model)} ${items(model)} ${amounts}
      ${isOpen && markup`<div class="idoc-slot" data-slot="pay"></div>`}
      <div class="idoc-slot" data-slot="after"></div>
      ${finePrint(model)} ${foot(model)}
    </div></article>`,
  )
}

const isPaper = ({ layout }: InvoiceModel) => layout === 'paper'

/** Nobody is asked for anything any more. */
const isOver = ({ state }: InvoiceModel) => state === 'refunded' || state === 'cancelled'

function band(model: InvoiceModel): Markup {
  const { biz = {}, state } = model
  // The initials also go into `data-initials` on the wrapper. `wire` puts them in place of a logo
  // that fails to load, when the model is no longer at hand.
  const logo = biz.logoUrl
    ? markup`<img src="${biz.logoUrl}" alt="${biz.name || 'Logo'}">`
    : markup`<span>${initials(biz.name)}</span>`
  return markup`<header class="idoc-band">
    <div class="idoc-logo" data-initials="${initials(biz.name)}">${logo}</div>
    ${
      isPaper(model) &&
      markup`<div class="idoc-biz"><b>${biz.name}</b>${businessLines(model).map((line) => markup`<span>${line}</span>`)}</div>`
    }
    <div class="idoc-title">
      <span class="idoc-label">${model.label || 'INVOICE'}</span><b class="idoc-number">${model.number}</b>
      ${state === 'paid' && markup`<span class="idoc-badge">PAID</span>`}
      ${isOver(model) && markup`<span class="idoc-badge idoc-badge-muted">${state?.toUpperCase()}</span>`}
    </div>
  </header>`
}

function meta(model: InvoiceModel): Markup {
  const { meta: dates = {}, hide = {}, state, due } = model
  // An empty value shows as a dash, so a missing date keeps its cell.
  const cell = (label: string, value: string | undefined, kind = '') =>
    markup`<div class="idoc-cell ${kind}"><span>${label}</span><b>${value || '—'}</b></div>`
  const isLate = state === 'past_due'
  const balance = !hide.due && cell('Balance', money(due), 'idoc-good')
  return markup`<div class="idoc-meta">
    ${cell('Issued', dates.issued)}
    ${isPaper(model) && cell('Service date', dates.serviceDate)}
    ${
      state === 'paid' || isOver(model)
        ? [state === 'paid' && cell('Paid', dates.paidOn), balance]
        : [
            isLate ? cell('Due', `Past due · ${dates.due ?? ''}`, 'idoc-late') : cell('Due', dates.due),
            !hide.due && cell('Amount due', money(due), 'idoc-cell-due'),
          ]
    }
  </div>`
}

function boxes(model: InvoiceModel): Markup | false {
  const { billTo = {}, service = {}, hide = {} } = model
  // The location counts as customer information unless the work is done at the shop. So hiding the
  // customer blanks it for other places, and a box left without any line disappears.
  const location = hide.customerInfo && !service.atShop ? '' : service.location
  const shown = [
    box('Billed to', [billTo.name, ...customerLines(model)]),
    ...(isPaper(model)
      ? [box('Vehicle', [service.vehicle, service.vehicleSub]), box('Service location', [location, service.tech])]
      : [box('Service', [service.when, service.vehicle, location])]),
  ].filter(Boolean)
  return shown.length > 0 && markup`<div class="idoc-boxes">${shown}</div>`
}

/**
 * One line with text is enough for a box. Without `main` the others still show, just with no bold
 * line above them.
 */
function box(title: string, [main, ...more]: (string | undefined)[]): Markup | false {
  const isThere = (line: string | undefined) => Boolean(line?.trim())
  if (![main, ...more].some(isThere)) return false
  return markup`<section class="idoc-box"><h3>${title}</h3>
    ${isThere(main) && markup`<b>${main}</b>`}${more.filter(isThere).map((line) => markup`<span>${line}</span>`)}
  </section>`
}

function items(model: InvoiceModel): Markup {
  const { hide = {}, items: rows = [] } = model
  // Quantities go with the prices: hiding pricing hides both.
  const withQty = !hide.qty && !hide.pricing
  const columns = { qty: withQty, price: withQty && isPaper(model), amount: !hide.pricing }
  // Group rows span the whole table, so the width follows the columns shown: 4 on paper with
  // everything, 3 on the phone layout, which has no price column, and 1 when pricing is hidden.
  const width = 1 + Object.values(columns).filter(Boolean).length
  const head = (name: string, shown = true) =>
    shown && markup`<th scope="col"${name !== 'Item' && markup` class="idoc-figure"`}>${name}</th>`
  return markup`<table class="idoc-items">
    <thead><tr>
      ${head('Item')}${head('Qty', columns.qty)}${head('Price', columns.price)}${head('Amount', columns.amount)}
    </tr></thead>
    <tbody>${rows.map((row) =>
      row.group === undefined
        ? itemRow(row, columns)
        : markup`<tr class="idoc-group"><td colspan="${width}">${row.group}</td></tr>`,
    )}</tbody>
  </table>`
}

/**
 * A sale is struck through in one column only: in the price where that column exists, otherwise in
 * the amount. `regular` is per unit, so there it is multiplied first: regular 50, quantity 2 and
 * amount 80 show 100 struck through beside 80.
 */
function itemRow(item: InvoiceItem, columns: { qty: boolean; price: boolean; amount: boolean }): Markup {
  const { name, sub, qty, price, amount, regular } = item
  const figure = (value: Value) => markup`<td class="idoc-figure">${value}</td>`
  return markup`<tr>
    <td><b>${name}</b>${sub && markup`<span class="idoc-sub">${sub}</span>`}</td>
    ${columns.qty && figure(qty ?? 1)}
    ${columns.price && figure(priced(price, regular))}
    ${columns.amount && figure(columns.price ? money(amount) : priced(amount, num(regular) * (num(qty) || 1)))}
  </tr>`
}

type Value = Markup | string | number

/** A sale shows what it undercuts. */
function priced(value: unknown, regular: unknown): Value {
  // Compared in cents, so a difference too small to see in the money shown doesn't pass for a
  // sale. An equal or lower regular price shows the plain value.
  if (toCents(regular) <= toCents(value)) return money(value)
  return markup`<span class="idoc-hidden">Regular price </span><s>${money(regular)}</s><span class="idoc-hidden">, now </span>
    ${money(value)}`
}

function totals(model: InvoiceModel): Markup {
  const row = ({ label, amount, kind }: DocumentLine) =>
    markup`<div class="idoc-row ${kind && `idoc-${kind}`}"><dt>${label}</dt><dd>${amount}</dd></div>`
  return markup`<dl class="idoc-totals">${totalLines(model).map(row)}</dl>`
}

/**
 * Zero or less due is a balance, not a demand.
 */
function amountBox({ due }: InvoiceModel): Markup {
  const isDue = num(due) > 0
  return markup`<div class="idoc-amount ${!isDue && 'idoc-good'}">
    <span>${isDue ? 'AMOUNT DUE' : 'BALANCE'}</span><b>${money(due)}</b>
  </div>`
}

function payments(model: InvoiceModel): Markup | false {
  const rows = paymentLines(model)
  if (!isPaper(model) || !rows.length) return false
  return markup`<section class="idoc-payments"><h3>Payments</h3>
    ${rows.map(({ label, amount }) => markup`<div class="idoc-row"><span>${label}</span><span>${amount}</span></div>`)}
  </section>`
}

/**
 * In characters. Terms of exactly 260 get no toggle, terms of 261 do; the full text is in the
 * markup either way.
 */
const LONG_TERMS = 260

function finePrint({ terms }: InvoiceModel): Markup | false {
  if (!terms?.trim()) return false
  const isLong = terms.length > LONG_TERMS
  // It opens without a script: Safari runs none for a document in a closed frame, not even the page's own.
  const more = markup`<details class="idoc-more"><summary><span>Full terms</span><span>Show less</span></summary></details>`
  return markup`<div class="idoc-fine"><p>${terms}</p>${isLong && more}</div>`
}

function foot(model: InvoiceModel): Markup {
  const { name, phone, website } = model.biz ?? {}
  return isPaper(model)
    ? markup`<footer class="idoc-foot">Thank you for choosing ${name || 'us'}</footer>`
    : markup`<footer class="idoc-foot"><span>${texts.joined([name, phone])}</span><span>${website}</span></footer>`
}

/** Brings the documents inside an element to life; doing it again changes nothing. */
export function wire(root: ParentNode): void {
  for (const logo of fresh<HTMLImageElement>(root, '.idoc-logo img')) {
    const failed = () => logo.replaceWith(logo.parentElement?.dataset.initials || '·')
    logo.addEventListener('error', failed)
    // The image may have failed before the listener was there, and its error event doesn't come
    // again. A finished image without width is such a failure; one without a `src` also counts as
    // complete, so it is left out.
    if (logo.complete && logo.naturalWidth === 0 && logo.getAttribute('src')) failed()
  }
}

/**
 * Marks what it finds, so a second call skips it and no listener is added twice. Elements that
 * `update` brings in carry no mark yet and are found.
 */
function fresh<E extends HTMLElement>(root: ParentNode, selector: string): E[] {
  const found = [...root.querySelectorAll<E>(`${selector}:not([data-wired])`)]
  for (const element of found) element.dataset.wired = ''
  return found
}

const partOf = (root: ParentNode, name: string) => root.querySelector<HTMLElement>(`.idoc-${name}`)
const slotOf = (root: ParentNode, name: string) => root.querySelector<HTMLElement>(`[data-slot="${name}"]`)

/** Shows another model in a document that stands on the page, part by part. */
export function update(article: HTMLElement | null | undefined, model: InvoiceModel): void {
  if (!article) return
  const holder = document.createElement('template')
  // Content of a template is inert: a logo in it starts to load only when its part moves into the
  // page.
  holder.innerHTML = render(model)
  const next = holder.content.querySelector<HTMLElement>('.idoc')!
  // Replaces the whole class and style, so anything else set on the article itself is lost here.
  article.className = next.className
  article.style.cssText = next.style.cssText
  // Goes in document order, which lets parts that come back together line up. When pricing is
  // shown again, totals goes in before the pay slot, then amount before the same slot and so after
  // totals.
  for (const name of PARTS) {
    const [old, fresh] = [partOf(article, name), partOf(next, name)]
    if (old && fresh) old.replaceWith(fresh)
    else if (old) old.remove()
    else if (fresh) article.firstElementChild!.insertBefore(fresh, whatFollows(article, name))
  }
  const pay = slotOf(article, 'pay')
  // Hidden, not removed, so that what a page mounted in the slot survives and can show again.
  if (pay) pay.hidden = !slotOf(next, 'pay')
  wire(article)
}

/** The slots stand before the last parts. */
function whatFollows(article: HTMLElement, name: (typeof PARTS)[number]): HTMLElement | null {
  // Looks only among later parts on the same side of the slots. With none there, an upper part
  // goes before the first slot, and a last part gets null, which makes `insertBefore` append it.
  const isLast = LAST_PARTS.includes(name)
  const later = PARTS.slice(PARTS.indexOf(name) + 1).filter((part) => LAST_PARTS.includes(part) === isLast)
  const next = later.map((part) => partOf(article, part)).find(Boolean)
  return next ?? (isLast ? null : (slotOf(article, 'pay') ?? slotOf(article, 'after')))
}
