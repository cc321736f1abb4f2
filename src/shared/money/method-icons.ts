import type { CollectMethod } from '../rules/money/payment-methods.ts'
import type { IconName } from '../ui/page/icons.ts'

/** The picture of each way to pay, the same in the console and on the road. */
export const METHOD_ICONS: Record<CollectMethod, IconName> = {
  Square: 'card',
  Cash: 'receipt',
  Zelle: 'phone',
  Check: 'estimate',
  'Gift card': 'gift',
  Other: 'edit',
}
