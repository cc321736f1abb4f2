import { instantOf } from '../src/shared/rules/time/zones.ts'
import { ZONE } from './days.ts'
import { moveClock } from './moved-clock.ts'

/**
 * All tests play at one moment, on the clock of the demo business: at a week's end or at night its plans, lists and pay
 * read differently. `NOW=2027-01-03T09:00` names another moment. Whoever loads this before anything else is moved there,
 * and so is what it starts.
 */
const ORDINARY_WEDNESDAY = '2026-06-10T10:00'

function momentNamed(): number {
  const text = process.env.NOW || ORDINARY_WEDNESDAY
  const [, day = '', hours, minutes] = /^(\d{4}-\d\d-\d\d)T(\d\d):(\d\d)$/.exec(text) ?? []
  const moment = instantOf(day, Number(hours) * 60 + Number(minutes), ZONE)
  if (!moment) throw new Error(`NOW is a moment such as ${ORDINARY_WEDNESDAY}, not "${text}".`)
  return moment.getTime()
}

process.env.CLOCK_AHEAD ??= String(momentNamed() - Date.now())
moveClock(Number(process.env.CLOCK_AHEAD))
