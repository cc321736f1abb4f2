import { BUSINESS_ID, db } from '../../../shared/business/backend.ts'
import { currentPrefs, storePrefs } from '../../../shared/business/preferences.ts'
import { changed } from '../../../shared/business/store.ts'
import { askAgain } from '../../../shared/platform/ask-again.ts'
import { latest } from '../../../shared/platform/latest.ts'
import { rowsOf } from '../../../shared/platform/rows.ts'
import { type BusinessWeek, dayOf, weekOf } from '../../../shared/rules/pay/hours.ts'
import { weekCards } from '../../../shared/rules/pay/timesheet-card.ts'
import { readAgain, redraw } from '../../core/views.ts'
import { type LoadedWeek, readWeek } from './week-rows.ts'

/** The week on screen. Its rows are handed over whole, so that no draw ever mixes two weeks. */

/** How much of a large team's week is drawn at first; further cards come by scrolling. */
const FIRST = { cards: 12, notSet: 20 }

/** Stays over leaving the page and coming back. */
export const state = {
  shown: { ...FIRST },
  /** Null for the present week, which goes on to the next one by itself. */
  chosen: null as BusinessWeek | null,
  /** People whose cards are expanded. */
  open: new Set<string>(),
  /** The last week that could be read, which need not be the one on screen. */
  loaded: null as LoadedWeek | null,
  failed: false,
}

/** Whether what is known is what the person looks at. */
export const isShown = () => !state.failed && state.loaded?.week.start === shownWeek().start

/** As of this moment: people on the clock earn all the time. */
export const cardsOf = (week: LoadedWeek, now = new Date(), prefs = currentPrefs.team) =>
  weekCards(week, prefs, now.toISOString())

let drawn: { of: unknown[]; week: ReturnType<typeof cardsOf> } | undefined

/** For the screen, which is drawn often: worked out once a minute. */
export function drawnCards(loaded: LoadedWeek) {
  const of = [loaded, currentPrefs.team, Math.floor(Date.now() / 60_000)]
  if (!drawn || of.some((value, i) => value !== drawn?.of[i])) drawn = { of, week: cardsOf(loaded) }
  return drawn.week
}

export const thisWeek = () => weekOf(dayOf(new Date().toISOString()))
export const shownWeek = () => state.chosen ?? thisWeek()

const ask = latest()

/** Whether commissions are paid, and who sees revenue, may have been changed at another desk, too. */
async function readNow(week: BusinessWeek): Promise<LoadedWeek> {
  const settings = db.from('business_settings').select('team_prefs,role_prefs').eq('business_id', BUSINESS_ID)
  const [loaded, answer] = await Promise.all([readWeek(week), settings])
  for (const row of rowsOf(answer)) storePrefs(row)
  return loaded
}

/**
 * Reads a week anew, the one on screen when none is named: after every change, as each moves other figures too. Answers
 * with what was read, or null when it could not be.
 */
export async function refresh(week = shownWeek()): Promise<LoadedWeek | null> {
  const isCurrent = week.start === shownWeek().start ? ask() : () => false
  const loaded = await readNow(week).catch((error) => {
    console.error('[timesheets]', error)
    askAgain(error, readAgain)
    return null
  })
  if (isCurrent()) {
    state.loaded = loaded ?? state.loaded
    state.failed = !loaded
    changed()
  }
  return loaded
}

export function showMoreOf(what: keyof typeof FIRST): void {
  state.shown[what] += FIRST[what]
  redraw()
}

export function showWeek(week: BusinessWeek): void {
  state.chosen = week.start === thisWeek().start ? null : week
  state.failed = false
  state.shown = { ...FIRST }
  redraw()
  void refresh()
}
