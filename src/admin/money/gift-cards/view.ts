/*
 * Draws the admin list of gift cards: search and status chips in the page head, and below them the
 * rows or a state that says why there are none. Each drawing starts from the shared `cards`,
 * `list` and `filter`. The search narrows first, the chips count that result, and the chosen
 * status then narrows it again for the rows.
 */
import { unseen } from '../../../shared/business/unseen.ts'
import './gift-cards.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { formatListDate } from '../../../shared/business/formats.ts'
import { fmt } from '../../../shared/business/money.ts'
import { canDo } from '../../../shared/business/person.ts'
import { countGiftCards, filterGiftCards } from '../../../shared/rules/lists/lists.ts'
import { formatCode, STATUSES } from '../../../shared/rules/money/gift.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'
import { counted } from '../../../shared/rules/values/text.ts'
import { searchField } from '../../../shared/ui/fields/search-field.ts'
import { copyButton } from '../../../shared/ui/layers/copy-button.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { emptyState } from '../../../shared/ui/lists/empty-state.ts'
import { placeholderRows } from '../../../shared/ui/lists/placeholder.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { pageHead } from '../../../shared/ui/page/page-head.ts'
import { ListChoice } from '../../core/lists/list-choice.ts'
import { ListFilter } from '../../core/lists/list-filter.ts'
import type { View } from '../../core/views.ts'
import { cards, type GiftCard, statusOf } from './cards.ts'
import { openCard } from './details.ts'
import { openGiftCardForm } from './form.ts'
import { cardMenu } from './menu.ts'
import { giftPicture, pictureOf } from './picture.ts'
import { TONES } from './tones.ts'

/** All gift cards with what is left on them. */
export const giftCardsView: View = {
  draw: (host) => render(view(), host),
  opened: () => {
    list.toTop()
    // Nobody waits for this reading; while it runs and there are no rows yet, `noCards` draws
    // placeholders.
    void cards.readFirst()
  },
  // Each row holds a drawing.
  left: (host) => render(nothing, host),
  follows: { kinds: ['gift_cards', 'customers'], readAgain: cards.readAgain },
}

/**
 * `giftCardsView` names `list` before this line. That works because its callbacks run only once
 * the whole module has been evaluated.
 */
const list = new ListChoice(12, { query: '' })
const filter = new ListFilter(list, { label: 'Status', values: STATUSES })

function view(): TemplateResult {
  // The arrow keeps the click event from reaching `openGiftCardForm` as its argument.
  const add = html`<button type="button" class="btn" id="gc-add" @click=${() => openGiftCardForm()}>
    ${icon('plus')}Add gift card
  </button>`
  // Taken once, so that the counts and both filters judge the cards by the same day, even around
  // midnight.
  const today = TovrenaTZ.businessDay()
  // Searched without the status, because the chips count within the search. If it finds 5 cards
  // and 2 of them are used, the chip for Used gets 2, whichever status is chosen.
  const found = filterGiftCards(cards.rows, { query: list.now.query }, today)
  const counts = countGiftCards(found, today)
  return html`${pageHead({
    title: 'eGift Cards',
    actions: canDo('giftcards', 'create') ? add : undefined,
    filters: html`${searchField({
      id: 'gc-search',
      label: 'Search gift cards',
      placeholder: 'Search name, customer or code',
      value: list.now.query,
      onInput: list.search,
    })}
    ${filter.chips((status) => (cards.done ? counts[status] : undefined))}`,
  })}
    ${cardRows(filterGiftCards(found, { status: filter.now }, today))}`
}

function cardRows(found: GiftCard[]): TemplateResult {
  if (!found.length) return noCards()
  // Only the first part of the cards is drawn, but `list.more` gets the full number found.
  return html`<div id="gc-list">${rows(list.first(found).map(cardRow), 'Gift cards')}</div>
    ${list.more(found.length, 'gift cards')}`
}

/**
 * The order of the tests matters. Loading counts only while no card is there, so reading again
 * does not bring the placeholders back. A failure comes before "No gift cards match.", so that the
 * search is not blamed for it. The last state is left for when there are no cards at all.
 */
function noCards(): TemplateResult {
  if (cards.loading && !cards.rows.length) return placeholderRows('Loading gift cards…')
  if (cards.failed) {
    return emptyState({
      icon: 'warn',
      title: 'The gift cards could not be loaded.',
      hint: 'Check your connection and try again.',
      button: { label: 'Try again', onPress: cards.readFirst },
    })
  }
  if (cards.rows.length) return emptyState({ icon: 'gift', title: 'No gift cards match.', isNarrowed: true })
  return emptyState({
    icon: 'gift',
    title: unseen('gift cards') || 'No gift cards yet.',
    hint: 'Add one to give it to a customer, or sell them online from Products & Services.',
  })
}

function cardRow(card: GiftCard): TemplateResult {
  const { id, name, code, created_at, source, balance, initial_amount, uses } = card
  const status = statusOf(card)
  // Parts that don't apply are falsy here and dropped before joining, so no stray dot is left. A
  // card with a customer but no name at hand shows what `unseen` answers, and "No customer" only
  // if that is empty too.
  const about = [
    card.customerName || (card.customer_id && unseen('customers')) || 'No customer',
    formatListDate(new Date(created_at)),
    source === 'online' && 'Sold online',
  ]
  // Too small to read a name on it, and browsers draw equal pictures once.
  const picture = giftPicture({ ...pictureOf(card), name: '' })
  // The copy button gets the code in the same format as the row shows it.
  return row({
    lead: html`<span class="gc-thumb" aria-hidden="true">${picture}</span>`,
    title: html`<span class="sr-only">Open </span><span class="gc-name">${name}</span> ${badge(status, TONES[status])}`,
    sub: html`${about.filter(Boolean).join(' · ')}<br /><code>${formatCode(code)}</code><span class="gc-uses"> · ${counted(uses, 'use')}</span>`,
    end: html`${fmt(balance)}<small>of ${fmt(initial_amount)}</small>`,
    onOpen: () => openCard(id),
    group: name,
    actions: html`${copyButton(formatCode(code), 'code', 'Code copied.')}${cardMenu(card) ?? nothing}`,
  })
}
