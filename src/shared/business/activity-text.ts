import { maskAmounts, setAmountsApart } from '../rules/jobs/activity.ts'
import { dateOfDay } from '../rules/time/days.ts'
import { formatListDate } from './formats.ts'
import { isHidden, mayNotSeePrices } from './money.ts'

const STORED_DAY = /\b\d{4}-\d{2}-\d{2}\b/g

/** A line of the log as the person may see it: its amounts and days stand in the middle of a sentence. */
export function activityText(message: string): string {
  const text = message.replace(STORED_DAY, (day) => {
    const date = dateOfDay(day)
    return date ? formatListDate(date) : day
  })
  return mayNotSeePrices() || isHidden() ? maskAmounts(text) : setAmountsApart(text)
}
