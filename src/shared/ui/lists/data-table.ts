import './data-table.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { stepped } from './stepped.ts'

export interface Column<Row> {
  label: string
  cell: (row: Row) => unknown
  /** Figures stand in line at the end. */
  isFigure?: boolean
  /** What stands under the column in the last line; left out where a sum makes no sense. */
  sum?: unknown
}

export interface DataTableOptions<Row> {
  /** What people hear as the name of the table. */
  label: string
  /** The first names the row. The last holds the figure that counts: phones show it beside the name. */
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  keyOf: (row: Row) => unknown
  onOpen?: (row: Row) => void
  sumLabel?: string
}

/**
 * A table that turns into a list where its columns don't fit. The roles are written out because browsers forget them
 * once the cells are laid out in another way.
 */
export function dataTable<Row>(options: DataTableOptions<Row>): TemplateResult {
  const { label, rows, keyOf, onOpen, sumLabel = 'Total' } = options
  const [name, ...columns] = options.columns
  if (!name) throw new Error('A table needs a column.')
  const cell = ({ label, isFigure }: Column<Row>, content: unknown) =>
    html`<td role="cell" class=${isFigure ? 'dtb-end' : nothing} data-label=${label}>${content ?? nothing}</td>`
  const nameOf = (row: Row) =>
    onOpen
      ? html`<button type="button" class="dtb-open" @click=${() => onOpen(row)}>${name.cell(row)}</button>`
      : name.cell(row)
  const hasSums = columns.some(({ sum }) => sum !== undefined)
  return html`<div class="dtb">
    <table role="table" aria-label=${label} ${onOpen ? stepped() : nothing}>
      <thead role="rowgroup" class="dtb-cols">
        <tr role="row">
          ${options.columns.map(
            (column) =>
              html`<th role="columnheader" scope="col" class=${column.isFigure ? 'dtb-end' : nothing}>${column.label}</th>`,
          )}
        </tr>
      </thead>
      <tbody role="rowgroup">
        ${repeat(
          rows,
          keyOf,
          (row) => html`<tr role="row">
            <th role="rowheader" scope="row">${nameOf(row)}</th>
            ${columns.map((column) => cell(column, column.cell(row)))}
          </tr>`,
        )}
      </tbody>
      ${
        hasSums
          ? html`<tfoot role="rowgroup">
              <tr role="row">
                <th role="rowheader" scope="row">${name.sum ?? sumLabel}</th>
                ${columns.map((column) => cell(column, column.sum))}
              </tr>
            </tfoot>`
          : nothing
      }
    </table>
  </div>`
}
