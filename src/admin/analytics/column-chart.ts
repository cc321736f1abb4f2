/*
 * Draws a series of buckets as columns beside an axis of three amounts, with dates under some of
 * them. Columns and axis share one rounded maximum, so a height can be read off the axis. The
 * label of a bucket is exported, so that a table of the same series can name its rows alike.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { formatShortDate } from '../../shared/business/formats.ts'
import { type Bucket, niceMax } from '../../shared/rules/lists/analytics.ts'
import * as TovrenaLocale from '../../shared/rules/values/locale.ts'
import { mark } from './marks.ts'
import { noData } from './table.ts'

const MAX_LABELS = 7

export function bucketLabel({ start, byWeek }: Bucket): string {
  return byWeek ? `Week of ${formatShortDate(start)}` : formatShortDate(start)
}

/** Revenue over time: one column for each day or week. */
export function columnChart(series: readonly Bucket[]): TemplateResult {
  // True for an empty series as well, which keeps Math.max below from running without values.
  if (series.every(({ value }) => value === 0)) return noData('No completed jobs in this period.')
  const max = niceMax(Math.max(...series.map(({ value }) => value)))
  // With 30 buckets this is 5, which labels the buckets 0, 5, 10, 15, 20 and 25. Up to 7 buckets
  // are all labelled.
  const labelEvery = Math.ceil(series.length / MAX_LABELS)
  return html`<div class="an-columns">
    <div class="an-axis" aria-hidden="true">${[max, max / 2, 0].map((value) => html`<span>${shortAmount(value)}</span>`)}</div>
    <div class="an-plot" role="group" aria-label="Revenue over time">
      ${series.map((bucket, index) =>
        mark(
          { label: bucketLabel(bucket), value: bucket.value, isMoney: true, index, className: 'an-band' },
          html`${bucket.value > 0 ? column(bucket.value / max) : nothing}
          ${index % labelEvery === 0 ? tick(bucket, index / labelEvery) : nothing}`,
        ),
      )}
    </div>
  </div>`
}

const column = (share: number) => html`<span class="an-column" style="height: ${(share * 100).toFixed(2)}%"></span>`

/** Every second date can be left out where there is little room. */
function tick({ start, byWeek }: Bucket, count: number): TemplateResult {
  // Days show their number alone. The count runs over the labels, not the buckets, so weekly
  // labels 1, 3, 5 are the extra ones.
  if (!byWeek) return html`<span class="an-tick">${start.getDate()}</span>`
  return html`<span class="an-tick ${count % 2 ? 'an-tick-extra' : ''}">${formatShortDate(start)}</span>`
}

/** 2,500 reads 2.5K. */
function shortAmount(value: number): string {
  // Number drops trailing zeros after rounding: 1250 gives 1.25K and 2000 gives 2K. The point is
  // replaced last, because Number reads no other decimal sign.
  const text = value >= 1000 ? `${Number((value / 1000).toFixed(2))}K` : String(Number(value.toFixed(2)))
  return text.replace('.', TovrenaLocale.get().decimal)
}
