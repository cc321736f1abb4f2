import { currentPrefs } from '../../../shared/business/preferences.ts'
import { latest } from '../../../shared/platform/latest.ts'
import { type BusinessWeek, dayOf, weekOf } from '../../../shared/rules/time.ts'
import { weekCards } from '../../../shared/rules/timesheet-card.ts'
import { redraw } from '../../core/views.ts'
import { type LoadedWeek, readWeek } from './week-rows.ts'

/** The week on screen. Its rows are handed over whole, so that no draw ever mixes two weeks. */

/** How much of a large team's week is drawn at first; further cards come by scrolling. */
const FIRST = { cards: 12, notSet: 20 }

/** Stays over leaving the page and coming back. */
export const state = {
  shown: { ...FIRST },
  week: null as BusinessWeek | null,
  /** People whose cards are expanded. */
  open: new Set<string>(),
  /** The last week that could be read, which need not be the one on screen. */
  loaded: null as LoadedWeek | null,
  failed: false,
}

/** Whether what is known is what the person looks at. */
export const isShown = () => !state.failed && state.loaded?.week.start === state.week?.start

/** As of this moment, for what leaves the page: people on the clock earn all the time. */
export const currentCards = () =>
  state.loaded ? weekCards(state.loaded, currentPrefs.team, new Date().toISOString()) : { cards: [], notSet: [] }

let drawn: { of: unknown[]; week: ReturnType<typeof currentCards> } | undefined

/** For the screen, which is drawn often: worked out once a minute. */
export function drawnCards() {
  const of = [state.loaded, currentPrefs.team, Math.floor(Date.now() / 60_000)]
  if (!drawn || of.some((value, i) => value !== drawn?.of[i])) drawn = { of, week: currentCards() }
  return drawn.week
}

export const thisWeek = () => weekOf(dayOf(new Date().toISOString()))

const ask = latest()

/** Reads the week on screen anew: after every change, as each moves other figures too. */
export async function refresh(): Promise<void> {
  state.week ??= thisWeek()
  const isCurrent = ask()
  const loaded = await readWeek(state.week).catch((error) => {
    console.error('[timesheets]', error)
    return null
  })
  if (!isCurrent()) return
  state.loaded = loaded ?? state.loaded
  state.failed = !loaded
  redraw()
}

export function showMoreOf(what: keyof typeof FIRST): void {
  state.shown[what] += FIRST[what]
  redraw()
}

export function showWeek(week: BusinessWeek): void {
  state.week = week
  state.failed = false
  state.shown = { ...FIRST }
  redraw()
  void refresh()
}
