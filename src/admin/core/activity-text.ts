import { maskAmounts } from '../../shared/rules/activity.ts'
import { isHidden, mayNotSeePrices } from './money.ts'

/** A line of the log as the person may see it: its amounts stand in the middle of a sentence. */
export function activityText(message: string): string {
  return mayNotSeePrices() || isHidden() ? maskAmounts(message) : message
}
