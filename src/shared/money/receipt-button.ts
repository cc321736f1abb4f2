import { html, type TemplateResult } from 'lit-html'
import { whileBusy } from '../ui/busy.ts'
import { icon } from '../ui/icons.ts'
import { type ReceiptOf, saveReceipt } from './receipts.ts'

const press = (of: ReceiptOf) => (event: Event) => whileBusy(event.currentTarget as HTMLElement, () => saveReceipt(of))

export const receiptButton = (of: ReceiptOf): TemplateResult =>
  html`<button type="button" class="btn" @click=${press(of)}>${icon('receipt', 'sm')}Download Receipt</button>`

/** For the end of a row. */
export const receiptIconButton = (of: ReceiptOf): TemplateResult =>
  html`<button type="button" class="btn btn-icon" aria-label="Download receipt" @click=${press(of)}>
    ${icon('download')}
  </button>`
