/*
 * Shows one card in a sheet for reading: its picture, its facts and the ledger of its money. The
 * card comes from the list that is already loaded, while the ledger is read separately when the
 * sheet opens. A change in the shared store makes the sheet look its card up again, and the ledger
 * is read anew only when the number of moves differs. Closing the sheet ends that subscription.
 */
import './gift-cards.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { db } from '../../../shared/business/backend.ts'
import { formatListDate } from '../../../shared/business/formats.ts'
import { fmt } from '../../../shared/business/money.ts'
import { OwnRows } from '../../../shared/business/own-rows.ts'
import { onChange } from '../../../shared/business/store.ts'
import type { Row } from '../../../shared/platform/database.ts'
import { readAll } from '../../../shared/platform/rows.ts'
import { formatCode } from '../../../shared/rules/money/gift.ts'
import { dateOfDay } from '../../../shared/rules/time/days.ts'
import { joined } from '../../../shared/rules/values/text.ts'
import { copyButton } from '../../../shared/ui/layers/copy-button.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { findCard, type GiftCard, statusOf } from './cards.ts'
import { giftPicture, pictureAlt, pictureOf } from './picture.ts'
import { TONES } from './tones.ts'

type Move = Row<'gift_card_redemptions'>

/** A card as its customer has it, with everything that happened to its money. */
export function openCard(id: string): void {
  const found = findCard(id)
  if (!found) return
  let card = found
  const ledger = new OwnRows<Move>({
    // No limit on the rows: the ledger is meant to show the full history of this card.
    read: () => readAll(movesOf(id)),
    pageRows: Number.POSITIVE_INFINITY,
    redraw: () => sheet.redraw(),
  })
  // The list behind it follows what others do with its cards.
  const stop = onChange(() => {
    // Kept from before the lookup, because the comparison below needs the old count: going from 2
    // to 3 reads the ledger again, a new name only redraws.
    const { uses } = card
    // A card that has left the list stays on screen as it was last known.
    card = findCard(id) ?? card
    if (card.uses !== uses) void ledger.readAgain()
    sheet.redraw()
  })
  const sheet = TovrenaEditSheet.open({
    title: card.name,
    className: 'gc-sheet',
    isDirty: () => false,
    onClose: stop,
    body: () => html`${giftPicture({ ...pictureOf(card), code: card.code }, pictureAlt(card))} ${facts(card)}
      <h3 class="card-title">Redemptions</h3>
      ${ledger.rows.length ? rows(ledger.rows.map(moveRow), 'Redemptions') : html`<p class="fld-help" role="status">${noMoves(ledger)}</p>`}`,
  })
  sheet.setFooterHidden(true)
  // Comes after the sheet exists, since the ledger's redraw uses it and a const can't be used
  // before its declaration has run.
  void ledger.readFirst()
}

/**
 * Rows with the same created_at are put in order by id; without that, pages read one after the
 * other could repeat a row or miss one.
 */
const movesOf = (id: string) => (from: number, to: number) =>
  db.from('gift_card_redemptions').select('*').eq('gift_card_id', id).order('created_at').order('id').range(from, to)

/**
 * Asked only when there are no rows. Loading is checked first, so that an empty ledger isn't
 * called unused before its answer is there.
 */
function noMoves({ loading, failed }: OwnRows<Move>): string {
  if (loading) return 'Loading…'
  return failed ? 'What was paid with it could not be loaded.' : 'Not used yet.'
}

function facts(card: GiftCard): TemplateResult {
  const status = statusOf(card)
  const expires = dateOfDay(card.expires_at)
  // An empty title drops the whole row. That hides the buyer of a card that wasn't sold online, a
  // missing message or an absent expiration; the customer gets a dash instead and so keeps the
  // row.
  const fact = (label: string, title: unknown, actions?: unknown) => (title ? row({ label, title, actions }) : nothing)
  const code = formatCode(card.code)
  const isOnline = card.source === 'online'
  return rows([
    fact('Status', badge(status, TONES[status])),
    fact('Balance', html`${fmt(card.balance)} of ${fmt(card.initial_amount)}`),
    fact('Code', html`<code>${code}</code>`, copyButton(code, 'code', 'Code copied.')),
    fact('Customer', card.customerName || '—'),
    fact('Created', joined([dateText(card.created_at), card.created_by])),
    fact('Expires', expires && formatListDate(expires)),
    fact('Bought by', isOnline && joined([card.purchaser_name, card.purchaser_email])),
    fact('Sent to', isOnline && joined([card.recipient_name, card.recipient_email])),
    fact('Last sent', card.sent_at && dateText(card.sent_at)),
    fact('Void reason', card.void_reason),
    fact('Message', card.message && html`<span class="gc-message">${card.message}</span>`),
  ])
}

/**
 * For instants only. A plain day such as 2027-03-10 would be read as midnight UTC, which is still
 * the 9th further west, so the expiration goes through dateOfDay.
 */
const dateText = (instant: string) => formatListDate(new Date(instant))

const KINDS = { redeem: 'Used', return: 'Returned', adjust: 'Adjusted', void: 'Voided' }
const PLACES = { pay_page: 'Pay page', team: 'Team', booking: 'Online booking', admin: 'Admin' }

/**
 * The sign is written here and fmt gets the amount without it: -25 becomes a minus before fmt(25).
 * Kinds and places without a label appear under their stored name.
 */
function moveRow({ kind, place, note, created_at, by_name, amount }: Move): TemplateResult {
  return row({
    title: joined([KINDS[kind] ?? kind, PLACES[place] ?? place, note]),
    sub: joined([dateText(created_at), by_name]),
    end: amount < 0 ? html`<span>−${fmt(-amount)}</span>` : html`<span class="gc-gain">+${fmt(amount)}</span>`,
  })
}
