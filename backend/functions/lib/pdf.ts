/*
 * Draws a receipt on letter-sized pages and gives the finished PDF as bytes. The drawing steps
 * share the cursor `page.y`: each one starts where the last one stopped, and sets it back to place
 * two texts side by side. Room is checked before a group or a line is drawn, so that these begin
 * on a new page when little is left.
 */
import PDFDocument from 'pdfkit'
import { bandInk, TEXT } from '../../../src/shared/rules/invoices/document-colours.ts'
import { heightOf, type Look, type Page, write } from './pdf-text.ts'

/** Receipts as files that look the same everywhere: the fonts travel with them, and long ones go on to further pages. */

export interface ReceiptLine {
  label: string
  /** Left out where the business hides its prices. */
  amount?: string
  /** A second, smaller line. */
  note?: string
  strong?: boolean
}

export interface Receipt {
  business: { name: string; details: string[]; colour: string }
  title: string
  /** What stands beside the title: numbers and dates. */
  facts: string[]
  /**
   * The first entry is drawn bold, the others quietly below it; an empty list draws no text.
   */
  customer: string[]
  /** Each group of lines begins after a rule; its title is optional. */
  groups: { title?: string; lines: ReceiptLine[] }[]
}

const MARGIN = 54
const PADDING = 24
const AMOUNT_WIDTH = 120
const QUIET = '#6b7684'
const RULE = '#e6eaf0'

export async function receiptPdf(receipt: Receipt): Promise<Uint8Array> {
  const page = new PDFDocument({
    size: 'LETTER',
    margins: { top: MARGIN, bottom: MARGIN, left: MARGIN, right: MARGIN },
    bufferPages: true,
    info: { Title: receipt.title, Author: receipt.business.name },
  })
  const parts: Buffer[] = []
  // The listeners are in place before anything is drawn, so no part of the file is missed. The
  // promise settles only after `page.end()`.
  const written = new Promise<Uint8Array>((resolve, reject) => {
    page.on('data', (part: Buffer) => parts.push(part))
    page.on('end', () => resolve(Buffer.concat(parts)))
    page.on('error', reject)
  })
  drawHead(page, receipt)
  for (const group of receipt.groups) drawGroup(page, group)
  // Comes last, because the number of pages is known only when all groups are drawn.
  drawPageNumbers(page)
  page.end()
  return written
}

const widthOf = (page: Page) => page.page.width - 2 * MARGIN

function drawHead(page: Page, { business, title, facts, customer }: Receipt): void {
  const across = { x: MARGIN, width: widthOf(page) }
  const colour = bandInk(business.colour)
  const name: Look = { size: 16, colour, bold: true }
  const detail: Look = { size: 8.5, colour }
  const details = business.details.join('\n')
  // Measured before drawing, because the coloured band has to lie beneath the text. The widths and
  // looks must match those of the `write` calls below.
  const height = heightOf(page, business.name, name, across.width) + heightOf(page, details, detail, across.width)
  page.rect(0, 0, page.page.width, height + 2 * PADDING).fill(business.colour)
  page.y = PADDING
  write(page, business.name, name, across)
  write(page, details, detail, across)

  const top = page.y + 2 * PADDING
  // Two columns with a gap of 20: of 504 points across, each gets 242, and the right one ends at
  // the margin again.
  const width = across.width / 2 - 10
  const quiet: Look = { size: 9, colour: QUIET }
  page.y = top
  write(page, title, { size: 15, colour: TEXT, bold: true }, { x: MARGIN, width })
  write(page, facts.join('\n'), quiet, { x: MARGIN, width })
  const left = page.y
  const [who = '', ...more] = customer
  const right = { x: MARGIN + width + 20, width, align: 'right' } as const
  page.y = top + 3
  write(page, who, { size: 10, colour: TEXT, bold: true }, right)
  write(page, more.join('\n'), quiet, right)
  // Goes on below the longer of the two columns.
  page.y = Math.max(left, page.y) + 12
}

function drawGroup(page: Page, { title, lines }: Receipt['groups'][number]): void {
  if (!lines.length) return
  // Keeps the rule and title with the first line. With a title they take about 25 points, which
  // leaves 35 of the 60 for that line.
  makeRoom(page, title ? 60 : 30)
  page
    .moveTo(MARGIN, page.y)
    .lineTo(MARGIN + widthOf(page), page.y)
    .lineWidth(0.75)
    .stroke(RULE)
  page.y += 10
  if (title) {
    write(page, title, { size: 8.5, colour: QUIET, bold: true }, { x: MARGIN, width: widthOf(page) })
    page.y += 4
  }
  for (const line of lines) drawLine(page, line)
  page.y += 4
}

function drawLine(page: Page, { label, amount, note, strong }: ReceiptLine): void {
  const width = widthOf(page) - (amount ? AMOUNT_WIDTH : 0)
  const look: Look = { size: strong ? 11 : 10, colour: TEXT, bold: strong }
  makeRoom(page, heightOf(page, label, look, width) + (note ? 14 : 0) + 6)
  const top = page.y
  if (amount) write(page, amount, look, { x: MARGIN + width, width: AMOUNT_WIDTH, align: 'right' })
  // The label begins level with the amount. It is written last, so the cursor ends below the
  // label, which may wrap.
  page.y = top
  write(page, label, look, { x: MARGIN, width })
  if (note) write(page, note, { size: 8.5, colour: QUIET }, { x: MARGIN, width })
  page.y += 4
}

function makeRoom(page: Page, height: number): void {
  // A page is 792 points high, so drawing ends at 738: from 700, a height of 40 moves to a new
  // page.
  if (page.y + height > page.page.height - MARGIN) page.addPage()
}

function drawPageNumbers(page: Page): void {
  const { count } = page.bufferedPageRange()
  if (count < 2) return
  for (let index = 0; index < count; index++) {
    // Going back to earlier pages works only because `bufferPages` keeps them open.
    page.switchToPage(index)
    page.y = page.page.height - 34
    const place = { x: MARGIN, width: widthOf(page), align: 'right' } as const
    write(page, `Page ${index + 1} of ${count}`, { size: 8, colour: QUIET }, place)
  }
}
