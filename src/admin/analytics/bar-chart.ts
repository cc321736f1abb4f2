/*
 * Draws rows as horizontal bars on one common scale, each wrapped as a mark of the chart.
 */
import { html, type TemplateResult } from 'lit-html'
import { fmt } from '../../shared/business/money.ts'
import { niceMax } from '../../shared/rules/lists/analytics.ts'
import { mark } from './marks.ts'
import { type DataRow, noData } from './table.ts'

/** Lying bars with their values at the tips. */
export function barChart(title: string, rows: readonly DataRow[], isMoney: boolean): TemplateResult {
  // An empty list passes this test too, so Math.max below is not called without values, which
  // would give -Infinity.
  if (rows.every(({ value }) => value === 0)) return noData()
  const max = niceMax(Math.max(...rows.map(({ value }) => value)))
  // On a scale up to 200, a value of 50 gets a share of 0.2500. A negative value gets a bar of
  // share 0 but keeps its figure.
  return html`<div class="an-bars" role="group" aria-label=${title}>
    ${rows.map((row, index) => {
      const share = Math.max(0, row.value / max).toFixed(4)
      const content = html`<span class="cut">${row.label}</span>
        <span class="an-track ${row.tone ?? ''}" style="--share: ${share}">
          <span class="an-bar"></span>${isMoney ? fmt(row.value) : html`<span class="num">${row.value}</span>`}
        </span>`
      return mark({ ...row, isMoney, index, className: 'an-bar-row' }, content)
    })}
  </div>`
}
