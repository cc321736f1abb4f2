import { createRequire } from 'node:module'
import PDFDocument from 'pdfkit'
import { bandInk, TEXT } from '../../../src/shared/rules/invoices/document-colours.ts'

/** Receipts as files that look the same everywhere: the font travels with them, and long ones go on to further pages. */

export interface ReceiptLine {
  label: string
  amount: string
  /** A second, smaller line. */
  note?: string
  strong?: boolean
}

export interface Receipt {
  business: { name: string; details: string[]; colour: string }
  title: string
  /** What stands beside the title: numbers and dates. */
  facts: string[]
  customer: string[]
  /** Each group of lines begins after a rule; its title is optional. */
  groups: { title?: string; lines: ReceiptLine[] }[]
}

const fontFile = (name: string) => createRequire(import.meta.url).resolve(`dejavu-fonts-ttf/ttf/${name}.ttf`)

const MARGIN = 54
const BAND = 92
const AMOUNT_WIDTH = 120
const QUIET = '#6b7684'
const RULE = '#e6eaf0'

type Page = PDFKit.PDFDocument

export async function receiptPdf(receipt: Receipt): Promise<Uint8Array> {
  const page = new PDFDocument({
    size: 'LETTER',
    margins: { top: MARGIN, bottom: MARGIN, left: MARGIN, right: MARGIN },
    bufferPages: true,
    info: { Title: receipt.title, Author: receipt.business.name },
  })
  const parts: Buffer[] = []
  const written = new Promise<Uint8Array>((resolve, reject) => {
    page.on('data', (part: Buffer) => parts.push(part))
    page.on('end', () => resolve(Buffer.concat(parts)))
    page.on('error', reject)
  })
  page.registerFont('plain', fontFile('DejaVuSans'))
  page.registerFont('bold', fontFile('DejaVuSans-Bold'))
  drawHead(page, receipt)
  for (const group of receipt.groups) drawGroup(page, group)
  drawPageNumbers(page)
  page.end()
  return written
}

const widthOf = (page: Page) => page.page.width - 2 * MARGIN

function drawHead(page: Page, { business, title, facts, customer }: Receipt): void {
  const width = widthOf(page)
  page.rect(0, 0, page.page.width, BAND).fill(business.colour)
  page.fillColor(bandInk(business.colour))
  page.font('bold').fontSize(16).text(business.name, MARGIN, 24, { width, height: 20, ellipsis: true })
  page.font('plain').fontSize(8.5)
  for (const line of business.details.filter(Boolean)) page.text(line, { width, height: 12, ellipsis: true })

  const half = width / 2 - 10
  page.fillColor(TEXT).font('bold').fontSize(15)
  page.text(title, MARGIN, BAND + 26, { width: half })
  page.font('plain').fontSize(9).fillColor(QUIET).text(facts.filter(Boolean).join('\n'), { width: half, lineGap: 2 })
  const left = page.y
  const [name = '', ...more] = customer.filter(Boolean)
  page.fillColor(TEXT).font('bold').fontSize(10)
  page.text(name, MARGIN + half + 20, BAND + 29, { width: half, align: 'right' })
  page.font('plain').fontSize(9).fillColor(QUIET)
  page.text(more.join('\n'), { width: half, align: 'right', lineGap: 2 })
  page.y = Math.max(left, page.y) + 12
}

function drawGroup(page: Page, { title, lines }: Receipt['groups'][number]): void {
  if (!lines.length) return
  makeRoom(page, title ? 60 : 30)
  page
    .moveTo(MARGIN, page.y)
    .lineTo(MARGIN + widthOf(page), page.y)
    .lineWidth(0.75)
    .stroke(RULE)
  page.y += 10
  if (title) {
    page.font('bold').fontSize(8.5).fillColor(QUIET).text(title, MARGIN, page.y)
    page.y += 5
  }
  for (const line of lines) drawLine(page, line)
  page.y += 4
}

function drawLine(page: Page, { label, amount, note, strong }: ReceiptLine): void {
  const width = widthOf(page) - AMOUNT_WIDTH
  const fontOf = () => page.font(strong ? 'bold' : 'plain').fontSize(strong ? 11 : 10)
  makeRoom(page, fontOf().heightOfString(label, { width }) + (note ? 14 : 0) + 6)
  const top = page.y
  fontOf().fillColor(TEXT)
  page.text(amount, MARGIN + width, top, { width: AMOUNT_WIDTH, align: 'right' })
  page.text(label, MARGIN, top, { width })
  if (note) page.font('plain').fontSize(8.5).fillColor(QUIET).text(note, MARGIN, page.y, { width })
  page.y += 6
}

function makeRoom(page: Page, height: number): void {
  if (page.y + height > page.page.height - MARGIN) page.addPage()
}

function drawPageNumbers(page: Page): void {
  const { count } = page.bufferedPageRange()
  if (count < 2) return
  for (let index = 0; index < count; index++) {
    page.switchToPage(index)
    // Text below the margin would open another page.
    page.page.margins.bottom = 0
    page.font('plain').fontSize(8).fillColor(QUIET)
    page.text(`Page ${index + 1} of ${count}`, MARGIN, page.page.height - 34, { width: widthOf(page), align: 'right' })
  }
}
