import { html, type TemplateResult } from 'lit-html'
import { fmt } from '../../shared/business/money.ts'
import { dataTable } from '../../shared/ui/lists/data-table.ts'

export interface DataRow {
  label: string
  value: number
  /** A badge class, whose colour the row's bar takes. */
  tone?: string
}

export const noData = (text = 'No data in this period.') => html`<p class="an-none">${text}</p>`

/** Long tables scroll in their card, with the keyboard too. */
export function figuresTable(
  title: string,
  rows: readonly DataRow[],
  valueHead: string,
  isMoney: boolean,
): TemplateResult {
  if (rows.length === 0) return noData()
  return html`<div class="an-table" role="region" tabindex="0" aria-label="${title}, table">
    ${dataTable({
      label: title,
      rows,
      keyOf: (row) => row,
      columns: [
        { label: 'Item', cell: ({ label }) => label },
        { label: valueHead, cell: ({ value }) => (isMoney ? fmt(value) : value), isFigure: true },
      ],
    })}
  </div>`
}
