import './money.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { deviceStore } from '../platform/device-store.ts'
import { formatMoney } from '../rules/values/locale.ts'
import { usd } from '../rules/values/usd.ts'
import { icon } from '../ui/page/icons.ts'
import { canDo, myEmployee } from './person.ts'

/** Amounts that can be hidden on this device, and the eye button that hides and shows them. */

const KEY = 'tovrena.hideMoney'

document.addEventListener('click', (event) => {
  if (event.target instanceof Element && event.target.closest('#money-eye')) toggle()
})
sync()

/** Stands for an amount that this person may not see, so that it is not even in the page. */
export const NO_AMOUNT = html`<span class="money">••••</span>`

export function fmt(amount: unknown): TemplateResult {
  return mayNotSeePrices() ? NO_AMOUNT : fmtPay(amount)
}

/** Pay is no price: who works on it sees it, also without the right to see prices. So is revenue where it has its own right. */
export function fmtPay(amount: unknown): TemplateResult {
  // A real minus sign is as wide as a digit, and no line breaks after it.
  return html`<span class="money">${formatMoney(amount).replace('-', '−')}</span>`
}

/** "+$25.00" or "−$30.00": what is added to something, or taken off. */
export function fmtChange(amount: number): TemplateResult {
  const sign = amount < 0 ? '−' : amount > 0 ? '+' : ''
  return mayNotSeePrices() ? NO_AMOUNT : html`<span class="money">${sign}${formatMoney(Math.abs(amount))}</span>`
}

/** For priced offers: they show dollars in one form, whatever format the business chose for its own screens. */
export function fmtUsd(amount: unknown): TemplateResult {
  return mayNotSeePrices() ? NO_AMOUNT : html`<span class="money">${usd(amount).replace('-', '−')}</span>`
}

/** For plain texts, such as toasts, which nothing can hide any more once they stand there. */
export const fmtText = (amount: unknown): string => (mayNotSeePrices() || isHidden() ? '••••' : formatMoney(amount))

/** A price with the regular one that it undercuts struck through before it. */
export function fmtSale(regular: number, price: unknown, format = fmt): TemplateResult {
  return html`<span class="sr-only">Regular price </span><s>${format(regular)}</s><span class="sr-only">, now </span>
    ${format(price)}`
}

export const mayNotSeePrices = () => myEmployee() !== null && !canDo('misc', 'pricing')

export function isHidden(): boolean {
  return document.body.classList.contains('hide-money')
}

export function setHidden(hidden: boolean): void {
  deviceStore.set(KEY, hidden ? '1' : '0')
  sync()
}

export function toggle(): void {
  setHidden(!isHidden())
}

/** Works wherever and however often it is drawn: clicks are heard on the page. */
export function button(): TemplateResult | typeof nothing {
  if (mayNotSeePrices()) return nothing
  const hidden = isHidden()
  return html`<button
    type="button"
    id="money-eye"
    class="btn btn-icon money-eye"
    aria-pressed=${String(hidden)}
    aria-label=${eyeName(hidden)}
  >
    <span class="money-eye-on">${icon('eye', 'sm')}</span><span class="money-eye-off">${icon('eyeoff', 'sm')}</span>
  </button>`
}

export function sync(): void {
  const hidden = deviceStore.get(KEY) === '1'
  document.body.classList.toggle('hide-money', hidden)
  const eye = document.getElementById('money-eye')
  eye?.setAttribute('aria-pressed', String(hidden))
  eye?.setAttribute('aria-label', eyeName(hidden))
}

function eyeName(hidden: boolean): string {
  return hidden ? 'Show amounts' : 'Hide amounts'
}
