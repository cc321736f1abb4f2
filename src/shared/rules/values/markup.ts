/**
 * Markup as text, for documents that leave the page; screens are drawn with `lit-html`. Every value is escaped unless it
 * is markup itself.
 */
class Markup {
  constructor(private readonly text: string) {}
  toString = () => this.text
}

export type { Markup }

type Value = Markup | string | number | null | undefined | false | readonly Value[]

export function markup(parts: TemplateStringsArray, ...values: readonly Value[]): Markup {
  return new Markup(String.raw({ raw: parts }, ...values.map(written)))
}

function written(value: Value): string {
  if (value instanceof Markup) return String(value)
  if (Array.isArray(value)) return value.map(written).join('')
  return value === null || value === undefined || value === false ? '' : escaped(String(value))
}

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

const escaped = (text: string) => text.replace(/[&<>"']/g, (sign) => ENTITIES[sign]!)
