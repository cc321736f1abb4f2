import { currentPrefs } from '../../../shared/business/preferences.ts'
import { latest } from '../../../shared/platform/latest.ts'
import { type BusinessWeek, dayOf, weekOf } from '../../../shared/rules/time.ts'
import { weekCards } from '../../../shared/rules/timesheet-card.ts'
import { redraw } from '../../core/views.ts'
import { type LoadedWeek, readWeek } from './week-rows.ts'

/** The week on screen. Its rows are handed over whole, so that no draw ever mixes two weeks. */

/** Stays over leaving the page and coming back. */
export const state = {
  week: null as BusinessWeek | null,
  /** People whose cards are expanded. */
  open: new Set<string>(),
  /** The last week that could be read, which need not be the one on screen. */
  loaded: null as LoadedWeek | null,
  failed: false,
}

/** Whether what is known is what the person looks at. */
export const isShown = () => !state.failed && state.loaded?.week.start === state.week?.start

/** People on the clock earn from one draw to the next, so the cards are worked out anew each time. */
export const currentCards = () =>
  state.loaded ? weekCards(state.loaded, currentPrefs.team, new Date().toISOString()) : { cards: [], notSet: [] }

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

export function showWeek(week: BusinessWeek): void {
  state.week = week
  state.failed = false
  redraw()
  void refresh()
}
