import { html, type TemplateResult } from 'lit-html'
import { fmt } from '../../shared/business/money.ts'

export interface DataRow {
  label: string
  value: number
  /** A badge class, whose colour the row's bar takes. */
  tone?: string
}

export const noData = (text = 'No data in this period.') => html`<p class="an-none">${text}</p>`

/** Long tables scroll in their card, with the keyboard too. */
export function dataTable(
  title: string,
  rows: readonly DataRow[],
  valueHead: string,
  isMoney: boolean,
): TemplateResult {
  if (rows.length === 0) return noData()
  return html`<div class="an-table" role="region" tabindex="0" aria-label="${title}, table">
    <table>
      <thead>
        <tr>
          <th scope="col">Item</th>
          <th scope="col">${valueHead}</th>
        </tr>
      </thead>
      <tbody>
        ${rows.map(
          ({ label, value }) =>
            html`<tr>
              <th scope="row">${label}</th>
              <td>${isMoney ? fmt(value) : value}</td>
            </tr>`,
        )}
      </tbody>
    </table>
  </div>`
}
