/*
 * Fixed sample content for the pattern pages: pay rows, the lines of a total, drawn photos and an
 * invoice as a full HTML document. Nothing is computed here, so amounts that belong together have
 * to be changed together.
 */
import type { Photo } from '../shared/ui/pictures/photo-grid.ts'

/** One fictional week, for the patterns that need some content. */

export const PAY = [
  { name: 'Tessa Ruiz', hours: 38.5, jobs: 14, tips: 96, pay: 1086.25 },
  { name: 'Theo Grant', hours: 31.25, jobs: 11, tips: 54.5, pay: 812.5 },
  { name: 'Priya Raman-Whitfield', hours: 12, jobs: 4, tips: 0, pay: 288 },
]

/**
 * The lines add up: 349 - 34.90 + 15 = 329.10, of which 8.25% is 27.15, making 356.25; less the
 * 100 paid, 256.25 is due. Only the discount has an id, and that is what gives a line its remove
 * button.
 */
export const TOTALS = [
  { kind: 'subtotal', label: 'Subtotal', amount: 349 },
  { kind: 'discount', id: 'spring', label: 'Spring offer (10%)', amount: -34.9 },
  { kind: 'fee', label: 'Travel fee', amount: 15 },
  { kind: 'tax', label: 'Tax (8.25%)', amount: 27.15 },
  { kind: 'total', label: 'Total', amount: 356.25 },
  { kind: 'paid', label: 'Paid', amount: -100 },
  { kind: 'due', label: 'Amount due', amount: 256.25 },
]

/**
 * Draws a car as a data URL, so no picture files are needed. The encoding matters: a bare `#` of a
 * color would end the URL. The drawing has a fixed 300 × 300 view, and `slice` crops it to fill
 * whatever width and height are asked for.
 */
const drawing = (hue: number, width: number, height: number) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 300 300" preserveAspectRatio="xMidYMid slice">
      <rect width="300" height="300" fill="hsl(${hue} 34% 72%)"/><rect y="196" width="300" height="104" fill="hsl(${hue} 12% 38%)"/>
      <path d="M30 206q4-40 40-44l44-46q8-8 20-8h70q12 0 20 10l32 42q30 4 30 46z" fill="hsl(${hue} 62% 36%)"/>
      <path d="M96 160l30-32h32v32zm74 0v-32h30l22 32z" fill="#dfe9f2"/><circle cx="90" cy="208" r="25" fill="#1d222b"/><circle cx="226" cy="208" r="25" fill="#1d222b"/>
    </svg>`,
  )}`

/**
 * Covers wide, tall and square pictures, one without a name, one still uploading and one that
 * failed.
 */
export const PHOTOS: Photo[] = [
  { id: 'front', url: drawing(210, 1600, 1200), name: 'Front left' },
  { id: 'side', url: drawing(12, 900, 1400), name: 'Driver’s side' },
  { id: 'trunk', url: drawing(150, 1200, 1200) },
  { id: 'roof', url: drawing(46, 1600, 1200), state: 'uploading' },
  { id: 'wheel', url: drawing(280, 1200, 1200), state: 'failed' },
]

export const INVOICE = `<!doctype html><html lang="en"><head><style>
  @page { size: letter; margin: 0.75in }
  body { margin: 0; padding: 56px; color: #1b2430; font: 15px/1.5 system-ui, sans-serif }
  h1 { margin: 0 0 4px; color: #104872; font-size: 30px }
  table { width: 100%; margin-top: 40px; border-collapse: collapse }
  td { padding: 12px 0; border-bottom: 1px solid #e6eaf0 } td + td { text-align: right }
  tr:last-child td { border: 0; font-size: 19px; font-weight: 700 }
  @media print { body { padding: 0 } }
</style></head><body>
  <h1>Shine &amp; Co</h1><div>Invoice 1042 · June 12, 2026</div><p>Maya Torres<br>12 Main St, Austin, TX 78701</p>
  <table><tr><td>Full detail, 2022 Rivian R1S</td><td>$349.00</td></tr><tr><td>Spring offer</td><td>-$34.90</td></tr>
  <tr><td>Amount due</td><td>$314.10</td></tr></table>
</body></html>`
