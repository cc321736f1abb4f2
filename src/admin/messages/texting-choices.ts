import { type AutomaticText, textChoices } from '../../shared/rules/messages/automatic.ts'
import { Changes } from '../../shared/rules/values/changes-since.ts'
import { objectOf } from '../../shared/rules/values/stored.ts'
import { cut } from '../../shared/rules/values/text.ts'

/** Which texts go out by themselves, and the business's own legal texts, as the settings row keeps them. */

export const LONGEST_LEGAL_TEXT = 20_000

export interface TextingChoices {
  toggles: Record<AutomaticText, boolean>
  /** Without it the public pages show the texts that are written for every business. */
  ownLegal: boolean
  terms: string
  privacy: string
}

export function choicesOf(toggles: unknown, legal: unknown): TextingChoices {
  const { terms_text: terms, privacy_text: privacy } = objectOf(legal)
  return {
    toggles: textChoices(toggles),
    ownLegal: Boolean(terms || privacy),
    terms: String(terms ?? ''),
    privacy: String(privacy ?? ''),
  }
}

function columnsOf({ toggles, ownLegal, terms, privacy }: TextingChoices) {
  const kept = (text: string) => cut(text.trim(), LONGEST_LEGAL_TEXT)
  return {
    sms_toggles: toggles,
    legal_prefs: ownLegal ? { terms_text: kept(terms), privacy_text: kept(privacy) } : {},
  }
}

export type TextingEdit = ReturnType<typeof editChoices>

export const editChoices = (stored: TextingChoices) => new Changes(stored, { columns: columnsOf, inParts: true })
