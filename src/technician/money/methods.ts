/*
 * Draws the tiles for choosing how to pay and keeps the method to begin with. A press on a tile
 * only reports to onPick, whereas the star writes the module's chosenHere and then calls onPrefer.
 * preferredMethod reads that variable first, then the employee's stored method, and ends with
 * Cash. Square can be picked but not preferred, and has tiles of its own.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { myEmployee } from '../../shared/business/person.ts'
import { METHOD_ICONS } from '../../shared/money/method-icons.ts'
import { COLLECT_METHODS, type CollectMethod } from '../../shared/rules/money/payment-methods.ts'
import { type IconName, icon } from '../../shared/ui/page/icons.ts'

/** The ways to pay on site, and the one that the person begins with. */

type Preferred = Exclude<CollectMethod, 'Square'>

/** What the person chose here, for as long as the page stays. */
let chosenHere: Preferred | null = null

/**
 * Square is passed over silently, so an earlier choice stays in force.
 */
export function preferMethod(method: CollectMethod): void {
  if (method !== 'Square') chosenHere = method
}

/** The one that Collect Payment begins with. */
export function preferredMethod(): Preferred {
  // The search turns the stored value into a known method. An unknown value finds nothing and
  // leads to Cash, as does a stored 'Square'.
  const stored = COLLECT_METHODS.find((method) => method === myEmployee()?.paymentMethod)
  return chosenHere ?? (stored && stored !== 'Square' ? stored : 'Cash')
}

interface GridOptions {
  chosen: CollectMethod
  onPick: (method: CollectMethod) => void
  onPrefer: () => void
}

export const methodGrid = (options: GridOptions): TemplateResult =>
  html`<div class="cp-methods" role="group" aria-label="Payment Method">${COLLECT_METHODS.map((method) => tile(method, options))}</div>`

function tile(method: CollectMethod, { chosen, onPick, onPrefer }: GridOptions): TemplateResult {
  const prefer = () => {
    // Must come before onPrefer, since a redraw started there reads preferredMethod to fill the
    // right star.
    preferMethod(method)
    onPrefer()
  }
  // Chosen and preferred are separate states: one tile can be marked as chosen while another one
  // has the filled star.
  return html`<div class="cp-method ${method === chosen ? 'cp-chosen' : ''}">
    <button type="button" aria-pressed=${String(method === chosen)} @click=${() => onPick(method)}>
      ${icon(METHOD_ICONS[method])}<span>${method}</span>
    </button>
    ${
      method === 'Square'
        ? icon('chevr', 'sm')
        : html`<button
            type="button"
            class="cp-star"
            aria-label="Begin with ${method}"
            aria-pressed=${String(method === preferredMethod())}
            @click=${prefer}
          >
            ${method === preferredMethod() ? '★' : '☆'}
          </button>`
    }
  </div>`
}

interface CardChoice {
  isReading: boolean
  onRead: () => void
  /** Left out where nobody can be sent an invoice. */
  onInvoice: (() => void) | undefined
}

/** What can be done with the business's Square account. */
export function squareTiles({ isReading, onRead, onInvoice }: CardChoice): TemplateResult {
  // Only the reader tile passes a pressed state; the invoice tile leaves it out and is drawn as
  // not pressed.
  const choice = (label: string, name: IconName, press: () => void, pressed = false) =>
    html`<div class="cp-method ${pressed ? 'cp-chosen' : ''}">
      <button type="button" aria-pressed=${String(pressed)} @click=${press}>${icon(name)}<span>${label}</span></button>
    </div>`
  return html`<div class="cp-methods" role="group" aria-label="Square">
    ${choice('Square Reader', 'card', onRead, isReading)}
    ${onInvoice ? choice('Send Payable Invoice', 'send', onInvoice) : nothing}
    <div class="cp-method">
      <button type="button" disabled>${icon('lock')}<span>Payment Form<small>Coming Soon</small></span></button>
    </div>
  </div>`
}
