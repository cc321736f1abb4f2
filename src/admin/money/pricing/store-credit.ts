/*
 * Draws the store credit card on a customer's profile: balance, latest entries and referrals, all
 * from the kept answer of `creditOf`. Long lists start folded, and which customer is unfolded is
 * remembered in this module, outside the card, so it survives redraws. Adding credit goes through
 * the adjustments module that `job-price.ts` loads on demand.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { customerName } from '../../../shared/business/customers.ts'
import { formatListDate } from '../../../shared/business/formats.ts'
import { fmt, fmtChange } from '../../../shared/business/money.ts'
import { isOwnerOrManager } from '../../../shared/business/person.ts'
import type { CustomerRecord } from '../../../shared/business/records/customer.ts'
import { changed, findCustomer } from '../../../shared/business/store.ts'
import type { Row } from '../../../shared/platform/database.ts'
import { referralText } from '../../../shared/rules/money/referral-text.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { showMore } from '../../../shared/ui/lists/show-more.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { creditOf } from './credit-of.ts'
import { adjustments } from './job-price.ts'

/**
 * How many entries a folded card shows. With 7 entries the card starts with 4 and offers the rest;
 * with 4 or fewer there is no button.
 */
const FIRST_ENTRIES = 4

/** The customer whose entries are all in sight. */
let unfolded = ''

/**
 * On the customer's profile: what the business owes them, and whom they brought.
 * What becomes credit, and what it pays: backend/schema/procedures/store-credit.sql.
 */
export function storeCredit({ id }: CustomerRecord): TemplateResult {
  const add = async () => (await adjustments())?.openAddCredit(id)
  const button = html`<button type="button" class="btn btn-text" aria-label="Add store credit" @click=${add}>
    ${icon('plus', 'sm')}Credit
  </button>`
  return card(
    { title: 'Store credit', level: 3, actions: isOwnerOrManager() ? button : nothing },
    creditOf.draw(id, ({ balance, entries, referrals }) => {
      // Entries arrive newest first, so cutting from the front keeps the latest ones.
      const shown = unfolded === id ? entries : entries.slice(0, FIRST_ENTRIES)
      // Looks names up in the store; a customer who is not found there yields no name, and the
      // wording is left to `referralText`.
      const referred = referralText(id, referrals, (other) => {
        const customer = findCustomer(other)
        return customer && customerName(customer)
      })
      return html`${rows([
        row({ title: 'Balance', end: fmt(balance) }),
        entries.length ? shown.map(entryRow) : row({ title: 'No credit yet.' }),
        referred ? row({ lead: 'users', title: referred }) : nothing,
      ])}
      ${entries.length > shown.length ? showMore({ shown: shown.length, total: entries.length, things: 'entries', onMore: () => unfold(id) }) : nothing}`
    }),
  )
}

/**
 * Only one id is remembered, so unfolding a second customer folds the first again. The id must be
 * set before `changed` is called, as the redraw reads it.
 */
function unfold(id: string): void {
  unfolded = id
  changed()
}

/**
 * The amount is written as a change, unlike the balance above it, because an entry adds to the
 * credit or takes from it.
 */
const entryRow = ({ amount, reason, created_at }: Pick<Row<'customer_credits'>, 'amount' | 'reason' | 'created_at'>) =>
  row({
    title: reason,
    sub: formatListDate(new Date(created_at)),
    end: fmtChange(amount),
  })
