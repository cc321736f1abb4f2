/** A one-page PDF of text lines, written by hand: the receipts need no more than this. */

export interface PdfText {
  x: number
  /** From the top of the page. */
  y: number
  text: string
  size?: number
  bold?: boolean
  /** `x` is where the text ends. Exact for amounts. */
  right?: boolean
}

export const PAGE = { width: 612, height: 792 }

/** Signs that the standard fonts have, although Latin-1 lacks them. */
const MORE_SIGNS: Record<string, number> = {
  '€': 0x80,
  '…': 0x85,
  '‘': 0x91,
  '’': 0x92,
  '“': 0x93,
  '”': 0x94,
  '–': 0x96,
  '—': 0x97,
}

function encoded(text: string): string {
  const bytes = [...text.normalize('NFC')].map((char) => {
    const code = MORE_SIGNS[char] ?? char.codePointAt(0) ?? 0
    return code >= 32 && code < 256 ? String.fromCharCode(code) : '?'
  })
  return bytes.join('').replace(/[\\()]/g, '\\$&')
}

/** Widths in Helvetica of what amounts are made of, in thousandths of the size. */
const widthOf = (text: string, size: number) =>
  ([...text].reduce((sum, char) => sum + (/[.,\s]/.test(char) ? 278 : char === '-' ? 333 : 556), 0) * size) / 1000

function drawn({ x, y, text, size = 10, bold, right }: PdfText): string {
  const left = right ? x - widthOf(text, size) : x
  return `BT /${bold ? 'B' : 'R'} ${size} Tf ${left.toFixed(2)} ${(PAGE.height - y).toFixed(2)} Td (${encoded(text)}) Tj ET`
}

export function onePagePdf(texts: readonly PdfText[]): Uint8Array {
  const content = texts.map(drawn).join('\n')
  const font = (name: string) => `<< /Type /Font /Subtype /Type1 /BaseFont /${name} /Encoding /WinAnsiEncoding >>`
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${PAGE.width} ${PAGE.height}] /Contents 4 0 R ` +
      '/Resources << /Font << /R 5 0 R /B 6 0 R >> >> >>',
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    font('Helvetica'),
    font('Helvetica-Bold'),
  ]
  let file = '%PDF-1.4\n'
  const offsets = objects.map((object, index) => {
    const offset = file.length
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    return `${String(offset).padStart(10, '0')} 00000 n \n`
  })
  const table = file.length
  file += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${offsets.join('')}`
  file += `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${table}\n%%EOF\n`
  return Buffer.from(file, 'latin1')
}
