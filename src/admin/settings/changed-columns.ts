import { isSame } from '../../shared/rules/values/merged.ts'
import type { Pane, Settings } from '../core/slots/panes.ts'

/**
 * The columns of a draft that have to be written. A group of choices that the person left alone stays as it is stored,
 * also where reading it fills in defaults: somebody else may be changing it. Of a list that was never stored, the
 * defaults are what the person saves.
 */
export function changedColumns<D extends object>(pane: Pane<D>, draft: D, row: Settings): Partial<Settings> {
  const untouched = pane.columns(pane.read(row))
  const isChanged = ([column, value]: [string, unknown]) => {
    const key = column as keyof Settings
    const isGroup = typeof row[key] === 'object' && !(row[key] === null && Array.isArray(value))
    return !isSame(value, isGroup ? untouched[key] : row[key])
  }
  return Object.fromEntries(Object.entries(pane.columns(draft)).filter(isChanged))
}
