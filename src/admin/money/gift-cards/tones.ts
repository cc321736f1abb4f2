/*
 * Gives each gift card status its badge tone; `Record` makes leaving one out a type error.
 */
import type { GiftCardStatus } from '../../../shared/rules/money/gift.ts'
import type { Tone } from '../../../shared/ui/lists/badge.ts'

export const TONES: Record<GiftCardStatus, Tone> = {
  Unused: 'ok',
  'Partially used': 'accent',
  Used: 'neutral',
  Expired: 'danger',
  Void: 'danger',
}
