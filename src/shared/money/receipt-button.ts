import { html, nothing, type TemplateResult } from 'lit-html'
import { mayNotSeePrices } from '../business/money.ts'
import { busyClick } from '../ui/page/busy.ts'
import { icon } from '../ui/page/icons.ts'
import { type ReceiptOf, saveReceipt } from './receipts.ts'

const press = (of: ReceiptOf) => busyClick(() => saveReceipt(of))

/** A receipt says every price, so there is no button for who may not see them. */
const whoSeesPrices = (button: TemplateResult) => (mayNotSeePrices() ? nothing : button)

export const receiptButton = (of: ReceiptOf) =>
  whoSeesPrices(
    html`<button type="button" class="btn" @click=${press(of)}>${icon('receipt', 'sm')}Download Receipt</button>`,
  )

/** For the end of a row. */
export const receiptIconButton = (of: ReceiptOf) =>
  whoSeesPrices(
    html`<button type="button" class="btn btn-icon" aria-label="Download receipt" @click=${press(of)}>
      ${icon('download')}
    </button>`,
  )
