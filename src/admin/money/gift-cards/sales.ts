import { html, type TemplateResult } from 'lit-html'
import { BUSINESS_ID, db } from '../../../shared/business/backend.ts'
import { businessStore } from '../../../shared/business/business-store.ts'
import { onNewRows } from '../../../shared/business/feeds.ts'
import { formatShortDate } from '../../../shared/business/formats.ts'
import { fmt, fmtText } from '../../../shared/business/money.ts'
import { changed } from '../../../shared/business/store.ts'
import { askAgain } from '../../../shared/platform/ask-again.ts'
import type { Row } from '../../../shared/platform/database.ts'
import { latest } from '../../../shared/platform/latest.ts'
import { readAll } from '../../../shared/platform/rows.ts'
import * as TovrenaShell from '../../../shared/shell/shell.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { alertContent } from '../../core/slots/alert-content.ts'
import { provideGiftCardOrders } from '../../core/slots/gift-card-orders.ts'
import { activeView, isOpenable, switchView } from '../../core/views.ts'

/** Gift cards that customers bought online: the analytics add them up, and new ones wait behind the bell. */

type Sale = Row<'gift_card_orders'>

const DAY_MS = 86_400_000
const KNOWN_DAYS = 400
const SEEN_KEY = 'tovrena.giftSalesSeen'

let sales: Sale[] = []
const reading = latest()

export function followSales(): void {
  // Not only once the feed stands: some networks let none through.
  void loadSales()
  onNewRows('tovrena-gift-orders', 'gift_card_orders', tellSale, () => void loadSales())
}

export async function loadSales(): Promise<void> {
  const isCurrent = reading()
  const since = new Date(Date.now() - KNOWN_DAYS * DAY_MS).toISOString()
  const page = (from: number, to: number) =>
    db
      .from('gift_card_orders')
      .select('*')
      .eq('business_id', BUSINESS_ID)
      .gte('created_at', since)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to)
  try {
    const read = await readAll(page)
    if (!isCurrent()) return
    // One may have come in live while the others were on their way.
    const ids = new Set(read.map(({ id }) => id))
    sales = [...sales.filter(({ id }) => !ids.has(id)), ...read]
    provideGiftCardOrders(() => (isOpenable('giftcards') ? sales : null))
    changed()
  } catch (error) {
    console.warn('[gift] sales not read:', error)
    askAgain(error, loadSales)
  }
}

/** A sale can arrive live and with a read; it counts once. */
function tellSale(sale: Sale): void {
  if (sales.some(({ id }) => id === sale.id)) return
  sales = [sale, ...sales]
  const to = sale.recipient_name ? ` to ${sale.recipient_name}` : ''
  showToast(`Gift card sold — ${fmtText(sale.amount)}${to}`, 'success')
  changed()
  // Its card is new as well.
  if (activeView() === 'giftcards') void switchView('giftcards')
}

/** Up to which moment sales were seen on this device. */
function seenUntil(): number {
  const stored = Number(businessStore.get(SEEN_KEY) || Number.NaN)
  return Number.isFinite(stored) ? stored : Date.now() - 7 * DAY_MS
}

const timeOf = (sale: Sale) => Date.parse(sale.created_at)

export const newSales = () => sales.filter((sale) => timeOf(sale) > seenUntil())

export const saleAlerts = () => newSales().map(alert)

function alert(sale: Sale): TemplateResult {
  return html`<button type="button" class="entry bell-comment" data-gift-sale=${sale.id} @click=${openSales}>
    ${alertContent({
      icon: 'gift',
      title: html`Gift card sold — ${fmt(sale.amount)}`,
      text: sale.recipient_name ? `To ${sale.recipient_name}` : 'Online booking',
      at: sale.created_at,
      when: formatShortDate(new Date(sale.created_at)),
    })}
  </button>`
}

/** One look at the list is enough for all of them. The server's clock counts: the device's may be wrong. */
function openSales(): void {
  businessStore.set(SEEN_KEY, String(Math.max(...sales.map(timeOf))))
  changed()
  TovrenaShell.closeAll(true)
  void switchView('giftcards')
}
