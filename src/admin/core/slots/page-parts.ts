/**
 * What areas add to the job page and to a customer's profile: their cards and prices. It comes with the first of these
 * pages and not with the console's start. A module in here registers its cards when it is loaded.
 */
const parts: (() => Promise<unknown>)[] = []

export function providePageParts(load: () => Promise<unknown>): void {
  parts.push(load)
}

/** Fails when one of them can't be had: whoever opens the page tells the person, and who fetches it ahead doesn't. */
export const loadPageParts = () => Promise.all(parts.map((load) => load()))
