/*
 * Works out the key figures for a period and for the one before it, and lays them out as tiles
 * with the change between the two. Both sets come from valuesIn, so the same rights apply to both.
 * A figure that the person may not see, or that is not known, travels as null and ends as a dash.
 */
import { html, type TemplateResult } from 'lit-html'
import { fmt } from '../../shared/business/money.ts'
import { canDo, seesAllJobs } from '../../shared/business/person.ts'
import {
  type AnalyticsJob,
  type AnalyticsProposal,
  type AnalyticsRange,
  delta,
  discountsGiven,
  type GiftCardOrder,
  giftCardSales,
  kpis,
  previousRange,
} from '../../shared/rules/lists/analytics.ts'
import { stats } from '../../shared/ui/lists/stat.ts'

interface Figures {
  jobs: readonly AnalyticsJob[]
  proposals: readonly AnalyticsProposal[]
  /** Null when they are not known. */
  giftCardOrders: readonly GiftCardOrder[] | null
}

type Write = (value: number) => unknown

const count: Write = (value) => value
const percent: Write = (value) => `${value}%`

/** Each figure beside its change against the same stretch of the period before. */
export function keyFigures(figures: Figures, period: AnalyticsRange, today: Date): TemplateResult {
  const now = valuesIn(figures, period)
  const before = valuesIn(figures, previousRange(period, today))
  // The key picks the same figure from both periods, so value and change cannot come from
  // different ones.
  const tile = (label: string, key: keyof typeof now, write: Write, includes = '') => {
    const value = now[key]
    const note = html`${includes}${change(value, before[key])}`
    // Only null becomes a dash; a zero is a known figure and is written out.
    return { label, value: value === null ? '—' : write(value), note }
  }
  return stats(
    [
      tile('Revenue', 'revenue', fmt, 'With tax · '),
      tile('Collected', 'collected', fmt),
      tile('Jobs completed', 'completed', count),
      tile('Average ticket', 'avgTicket', fmt),
      tile('New customers', 'newCustomers', count),
      tile('Proposal acceptance', 'acceptance', percent),
      tile('Gift card sales', 'giftCards', fmt),
      tile('Discounts given', 'discounts', fmt),
    ],
    'an-kpis',
  )
}

function valuesIn({ jobs, proposals, giftCardOrders }: Figures, period: AnalyticsRange) {
  // The three figures that depend on rights are taken out by name, so that the spread below cannot
  // bring them in unchecked.
  const { newCustomers, collected, acceptance, ...figures } = kpis(jobs, proposals, period)
  // Gift card orders that are null stay null, while an empty list still goes through giftCardSales
  // and counts as known.
  return {
    ...figures,
    collected: canDo('payments', 'view') ? collected : null,
    acceptance: canDo('proposals', 'view') ? acceptance : null,
    // Their first job may have been somebody else's.
    newCustomers: seesAllJobs() ? newCustomers : null,
    giftCards: giftCardOrders && giftCardSales(giftCardOrders, period),
    discounts: discountsGiven(jobs, period),
  }
}

const ARROWS = { up: '▲', down: '▼', flat: '■' }
const ARROW_NAMES = { up: 'Up', down: 'Down', flat: 'Unchanged' }

function change(now: number | null, before: number | null): TemplateResult | string {
  const found = delta(now, before)
  // Also reached when delta finds nothing to compare, so a tile keeps its note even if its value
  // is a dash.
  if (!found) return '— no earlier data'
  const { dir, pct } = found
  // The arrow carries the direction, so the sign is dropped: a pct of -12 with dir down reads ▼
  // 12%. The arrow's name gives screen readers the same in words.
  return html`<span role="img" aria-label=${ARROW_NAMES[dir]}>${ARROWS[dir]}</span> ${Math.abs(pct)}% vs previous`
}
