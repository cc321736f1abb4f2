import { type BookKind, cleaned } from '../../shared/rules/customers/address-book.ts'
import { newId } from '../../shared/rules/values/new-id.ts'

/**
 * Stored addresses, phones and mails are known by their texts alone. A form needs to know them again when their text was
 * changed, by the form or by somebody else.
 */
export class EntryIds {
  private readonly known = new Map<string, string>()
  private readonly last = new Map<BookKind, readonly string[]>()

  /** One in the place of another that is gone is the same with another text. */
  of(kind: BookKind, texts: readonly string[]): string[] {
    const before = this.last.get(kind) ?? []
    const known = texts.map((text) => this.known.get(keyOf(kind, text)))
    const ids = known.map((id, at) => {
      if (id && known.indexOf(id) === at) return id
      return (!known.includes(before[at]) && before[at]) || newId()
    })
    for (const [at, text] of texts.entries()) this.remember(kind, { id: ids[at]!, text })
    this.last.set(kind, ids)
    return ids
  }

  /** An entry may be stored with the text of a form, also when the answer to that got lost. */
  remember(kind: BookKind, { id, text }: { id: string; text: string }): void {
    this.known.set(keyOf(kind, text), id)
  }
}

const keyOf = (kind: BookKind, text: string) => `${kind} ${cleaned(kind, text)}`
