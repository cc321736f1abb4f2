import { onDemand } from '../../../shared/ui/layers/on-demand.ts'

/**
 * What areas add to the job page and to a customer's profile: their cards and prices. It comes with the first of these
 * pages and not with the console's start. A module in here registers its cards when it is loaded.
 */
const parts: (() => Promise<unknown>)[] = []

export function providePageParts(load: () => Promise<unknown>): void {
  parts.push(onDemand(load))
}

export const loadPageParts = () => Promise.all(parts.map((load) => load()))
