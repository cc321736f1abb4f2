/*
 * Draws the discounts card on a customer's profile and lets owners and managers add the customer
 * to a further discount. `discountsOf` gathers three lists per customer: discounts that apply
 * automatically, personal codes, and active rules the customer could still join. The first two
 * become rows and the third becomes the menu. After an addition both kept answers are outdated, so
 * this card and the notice on jobs read the discounts afresh.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { db } from '../../../shared/business/backend.ts'
import { formatListDate } from '../../../shared/business/formats.ts'
import { isOwnerOrManager } from '../../../shared/business/person.ts'
import type { CustomerRecord } from '../../../shared/business/records/customer.ts'
import { failureText, rowsOf } from '../../../shared/platform/rows.ts'
import { type DiscountRule, type DiscountValue, formatValue, ruleStatus } from '../../../shared/rules/money/discount.ts'
import { dateOfDay } from '../../../shared/rules/time/days.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'
import { menuButton } from '../../../shared/ui/layers/menu-button.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { KeptAnswers } from '../../core/kept-answers.ts'
import { autoDiscounts, readAutoDiscounts } from './customer-discounts.ts'

const discountsOf = new KeptAnswers(
  async (customerId) => {
    // Takes the value and end day from the linked discount, because a code row holds neither
    // itself.
    const codes = db.from('discount_codes').select('id,code,is_active,discounts(kind,value,valid_until)')
    const rules = db
      .from('discounts')
      .select('id,name,kind,value,valid_from,valid_until')
      .is('is_code_only', false)
      .is('is_active', true)
    // The three reads run side by side. For anyone but an owner or manager an empty result takes
    // the place of the rules, which leaves `others` empty and hides the menu; the query itself is
    // sent only when awaited.
    const [own, ownCodes, active] = await Promise.all([
      readAutoDiscounts(customerId),
      codes.eq('customer_id', customerId).order('code'),
      isOwnerOrManager() ? rules.order('name') : { data: [], error: null },
    ])
    // A code counts only if it is active and its discount came along. A rule the customer already
    // has is left out of `others`: with rules A, B and C running and A among their own, the menu
    // offers B and C.
    return {
      own,
      codes: rowsOf(ownCodes).filter(({ is_active, discounts }) => is_active && discounts),
      // One that is over gives nobody anything any more.
      others: rowsOf(active).filter(
        (rule) => ruleStatus(rule, TovrenaTZ.businessDay()) !== 'Expired' && own.every(({ id }) => id !== rule.id),
      ),
    }
  },
  ['discounts'],
)

/** On the customer's profile: what they pay less. */
export function customerDiscounts({ id: customerId }: CustomerRecord): TemplateResult {
  return card(
    { title: 'Discounts', level: 3 },
    discountsOf.draw(customerId, ({ own, codes, others }) => {
      // Automatic discounts come before codes, and the two together decide whether the "No
      // discounts" row is needed.
      const entries = [...own.map(ruleRow), ...codes.map(codeRow)]
      const choices = others.map((rule) => ({
        label: `${rule.name} · ${formatValue(rule)}`,
        // The promise can be dropped because `addTo` catches a failed write and reports it itself.
        onPick: () => void addTo(rule.id, customerId),
      }))
      const add = { className: 'btn-block', content: html`${icon('plus')}Add to discount`, items: choices }
      return html`${rows(entries.length ? entries : row({ title: 'No discounts for this customer.' }))}
      ${choices.length ? menuButton(add) : nothing}`
    }),
  )
}

const ruleRow = (rule: DiscountValue & { name: string | null }) => row({ title: rule.name, end: formatValue(rule) })

function codeRow({
  code,
  discounts,
}: {
  code: string
  discounts: (DiscountValue & DiscountRule) | null
}): TemplateResult {
  // Without an end day there is nothing to put under the code, and the second line is left out.
  const until = dateOfDay(discounts?.valid_until)
  return row({
    title: html`Code <code>${code}</code>`,
    sub: until && `until ${formatListDate(until)}`,
    end: formatValue(discounts ?? {}),
  })
}

async function addTo(discountId: string, customerId: string): Promise<void> {
  const entry = { discount_id: discountId, customer_id: customerId }
  // A colleague may have added them meanwhile.
  const once = { onConflict: 'discount_id,customer_id', ignoreDuplicates: true }
  try {
    // `throwOnError` is what brings a refused write to the catch below; without it the error would
    // only sit in the result and the success toast would show.
    await db.from('discount_customers').upsert(entry, once).throwOnError()
    showToast('Customer added to the discount — it applies to their new jobs.', 'success')
  } catch (error) {
    showToast(failureText('', error), 'error')
  }
  // Runs after a failure too, since the lists may have changed anyway. The first answer feeds this
  // card, the second feeds `missingDiscounts` on the customer's jobs.
  discountsOf.outdate(customerId)
  autoDiscounts.outdate(customerId)
}
