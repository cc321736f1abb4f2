import { changed } from './store.ts'

/** The next button stands where the last one was: a glove that taps twice means one step. */
const REST_MS = 1500
let restsUntil = 0

export const isResting = () => Date.now() < restsUntil

export function rest(): void {
  restsUntil = Date.now() + REST_MS
  changed()
  setTimeout(changed, REST_MS + 1)
}
