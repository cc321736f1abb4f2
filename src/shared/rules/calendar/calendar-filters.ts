import type { CategoryIndex } from '../catalog/job-duration.ts'
import { JOB_SOURCE } from '../jobs/job-source.ts'
import { listOf } from '../values/stored.ts'
import type { HideLists } from './calendar.ts'

/** The calendar's filters: what can be hidden, what is hidden, and how that reads. */

export interface FilterOption {
  value: string
  label: string
}

export interface FilterGroup {
  key: keyof HideLists
  title: string
  options: FilterOption[]
}

export const CAL_STATUS_OPTS: FilterOption[] = [
  { value: 'Quote', label: 'Quotes' },
  { value: 'Confirmed', label: 'Scheduled' },
  { value: 'In Progress', label: 'In progress' },
  { value: 'Completed', label: 'Completed' },
  { value: 'Cancelled', label: 'Canceled' },
]

export const CAL_SOURCE_OPTS: FilterOption[] = [
  { value: JOB_SOURCE.booking, label: 'Online booking' },
  { value: JOB_SOURCE.team, label: 'Created by the team' },
]

export function calFilterOptions(catalog: CategoryIndex): FilterGroup[] {
  const categories = [...catalog].map(([value, { label }]) => ({ value, label }))
  const groups: FilterGroup[] = [
    { key: 'status', title: 'Status', options: CAL_STATUS_OPTS },
    { key: 'source', title: 'Source', options: CAL_SOURCE_OPTS },
    { key: 'category', title: 'Service category', options: categories },
  ]
  return groups.filter(({ options }) => options.length > 0)
}

/** What the tag of a group says about its hidden values: whichever list is the shorter one. */
export function filterTagText(group: FilterGroup, hidden: readonly string[]): string {
  const shown = group.options.filter(({ value }) => !hidden.includes(value))
  if (!shown.length) return `No ${group.title.toLowerCase()} selected`
  if (shown.length <= hidden.length) return `Only: ${shown.map(({ label }) => label).join(', ')}`
  const labelOf = (value: string) => group.options.find((option) => option.value === value)?.label ?? value
  return `Hiding: ${hidden.map(labelOf).join(', ')}`
}

/**
 * The hide-lists that a device has stored as JSON. Before there were filters it could only hide quotes, with a "0" of
 * its own; that counts until filters are stored.
 */
export function readHideLists(stored: string | null | undefined, showQuotes?: string | null): HideLists {
  let from: unknown = null
  try {
    from = stored ? JSON.parse(stored) : null
  } catch {
    return { status: [], source: [], category: [] }
  }
  if (typeof from !== 'object' || from === null) {
    return { status: showQuotes === '0' ? ['Quote'] : [], source: [], category: [] }
  }
  const lists = from as Partial<Record<keyof HideLists, unknown>>
  const texts = (value: unknown) => listOf(value).map(String)
  return { status: texts(lists.status), source: texts(lists.source), category: texts(lists.category) }
}
