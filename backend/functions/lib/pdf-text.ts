import { createRequire } from 'node:module'

/**
 * Texts in any writing. pdfkit draws a text in one font and one direction, but names mix them: each line is drawn in
 * pieces, and breaks where a word is wider than the line.
 */

export type Page = PDFKit.PDFDocument

export interface Look {
  size: number
  colour: string
  bold?: boolean
}

export interface Place {
  x: number
  width: number
  align?: 'right'
}

const require = createRequire(import.meta.url)

const TO_LEFT = String.raw`[\p{sc=Arabic}\p{sc=Hebrew}]`
const ASIAN = String.raw`[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Bopomofo}\p{sc=Hangul}\u3000-\u303f\uff00-\uffef]`
/** Writings whose letters join; each has a font of its name. */
const JOINED = ['Bengali', 'Devanagari', 'Gujarati', 'Gurmukhi', 'Tamil', 'Telugu', 'Thai']
const lettersOf = (writing: string) => String.raw`\p{sc=${writing}}`
const PIECES = new RegExp(
  [
    `${TO_LEFT}(?:[\\s\\p{P}\\p{M}]*${TO_LEFT})*\\p{M}*`,
    ASIAN,
    ...JOINED.map(lettersOf).map((letter) => String.raw`${letter}[${letter}\p{M}\u200c\u200d]*`),
    `(?:(?!${[TO_LEFT, ASIAN, ...JOINED.map(lettersOf)].join('|')}).)+`,
  ].join('|'),
  'gsu',
)
const WORDS = new RegExp(`(?<=\\s)|(?=${ASIAN})`, 'u')
const IS_ASIAN = new RegExp(ASIAN, 'u')
/** No font that comes along has them, and an empty box says less than nothing. */
const PICTURE = String.raw`\p{RGI_Emoji}`
const PICTURES = new RegExp(`${PICTURE} ?`, 'gv')

/** Draws the text from `page.y` on, which is below it afterwards. */
export function write(page: Page, text: string, look: Look, place: Place): void {
  for (const line of linesOf(page, text, look, place.width)) {
    let x = place.align === 'right' ? place.x + place.width - widthOf(page, line, look) : place.x
    const baseline = page.y + look.size
    for (const piece of piecesOf(line)) {
      setFont(page, piece, look).fillColor(look.colour)
      const top = page.y
      page.text(piece, x, baseline, { ...WHOLE, lineBreak: false, baseline: 'alphabetic' })
      page.y = top
      x += page.widthOfString(piece, WHOLE)
    }
    page.y += lineHeight(look)
  }
}

export const heightOf = (page: Page, text: string, look: Look, width: number) =>
  linesOf(page, text, look, width).length * lineHeight(look)

const lineHeight = ({ size }: Look) => size * 1.3

/** With any feature named, pdfkit hands a text to its font as a whole; else word by word, which turns Arabic names around. */
const WHOLE: PDFKit.Mixins.TextOptions = { features: ['kern'] }

const piecesOf = (line: string) => line.match(PIECES) ?? []

function widthOf(page: Page, line: string, look: Look): number {
  return piecesOf(line).reduce((sum, piece) => sum + setFont(page, piece, look).widthOfString(piece, WHOLE), 0)
}

/** Every letter is measured while nobody else gets an answer, and no name or address is as long. */
const MOST_LETTERS = 3000

function linesOf(page: Page, text: string, look: Look, width: number): string[] {
  const lines: string[] = []
  const add = (part: string) => {
    const longer = `${lines.at(-1)}${part}`
    if (widthOf(page, longer.trimEnd(), look) <= width) lines[lines.length - 1] = longer
    else if (widthOf(page, part.trimEnd(), look) <= width) lines.push(part)
    else for (const { segment } of new Intl.Segmenter().segment(part)) add(segment)
  }
  for (const paragraph of text.slice(0, MOST_LETTERS).replace(PICTURES, '').split('\n')) {
    lines.push('')
    for (const word of paragraph.split(WORDS)) add(word)
  }
  return lines.map((line) => line.trimEnd())
}

function setFont(page: Page, piece: string, { size, bold }: Look): Page {
  return page.font(notoFont(page, piece) ?? plainFont(page, bold ? 'DejaVuSans-Bold' : 'DejaVuSans')).fontSize(size)
}

function plainFont(page: Page, name: string): string {
  page.registerFont(name, require.resolve(`dejavu-fonts-ttf/ttf/${name}.ttf`))
  return name
}

function familyOf(piece: string): string | undefined {
  if (IS_ASIAN.test(piece)) return /\p{sc=Hangul}/u.test(piece) ? 'noto-sans-kr' : 'noto-sans-sc'
  const writing = JOINED.find((name) => new RegExp(lettersOf(name), 'u').test(piece))
  return writing && `noto-sans-${writing.toLowerCase()}`
}

/** For letters that the plain font lacks. These fonts come in several files, each with some of the letters. */
function notoFont(page: Page, piece: string): string | undefined {
  const family = familyOf(piece)
  if (!family) return undefined
  const files: Record<string, string> = require(`@fontsource-variable/${family}/unicode.json`)
  const part = Object.keys(files).find((key) => holds(files[key]!, piece.codePointAt(0)!))
  if (!part) return undefined
  const name = `${family}-${part.replace(/[[\]]/g, '')}`
  page.registerFont(name, require.resolve(`@fontsource-variable/${family}/files/${name}-wght-normal.woff2`), 'Medium')
  return name
}

/** `ranges` as style sheets write them: "U+3000-303f,U+4e00". */
function holds(ranges: string, code: number): boolean {
  return ranges.split(',').some((range) => {
    const [from = 0, to = from] = range
      .slice(2)
      .split('-')
      .map((digits) => Number.parseInt(digits, 16))
    return code >= from && code <= to
  })
}
