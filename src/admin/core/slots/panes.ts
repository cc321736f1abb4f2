import type { TemplateResult } from 'lit-html'
import type { LogLine } from '../../../shared/business/activity-log.ts'
import type { Row } from '../../../shared/platform/database.ts'
import type { KnownBy } from '../../../shared/rules/values/merged.ts'
import { onDemand } from '../../../shared/ui/layers/on-demand.ts'
import type { View } from '../views.ts'

/** The parts of Preferences. Each area brings its own; what nobody brings has no card and no link. */

export type Settings = Row<'business_settings'>

export type PaneKey =
  | 'business'
  | 'branding'
  | 'locale'
  | 'calendar'
  | 'booking'
  | 'vehicles'
  | 'shops'
  | 'payments'
  | 'notifications'
  | 'sms'
  | 'job'
  | 'proposal'
  | 'pdf'
  | 'pastdue'
  | 'adjust'
  | 'customer'
  | 'shop'
  | 'forms'
  | 'permissions'
  | 'team'

/** A form over columns of the business's settings. Its draft is never changed in place: `set` takes new values. */
export interface Pane<D extends object> {
  /** "Save Locale" */
  saveLabel: string
  /** Gets what the form needs beside the row, each time the pane opens and before a save. */
  load?(): Promise<void>
  /** The draft that the stored row gives, merged with the defaults. */
  read(row: Settings): D
  /** The fields alone: the frame brings errors, saving and its status. */
  draw(form: Form<D>): TemplateResult
  /** A message for the id of each wrong field; what lies between fields stands under '' and is told at once. */
  check?(draft: D): Record<string, string>
  /** What tells the entries of the draft's lists apart, where it isn't their `id`. */
  knownBy?: KnownBy
  /** What is stored. Only what differs from the row is sent. */
  columns(draft: D): Partial<Settings>
  /** A procedure in place of the update, with the version of the row that the draft builds on and its line for the log. */
  store?(draft: D, version: number, line: LogLine): Promise<unknown>
  /** What else has to act now. Answers a status in place of "Saved ✓". */
  stored?(draft: D): string | undefined
}

/** A pane without a single Save. */
export interface PaneView extends Omit<View, 'follows' | 'left'> {
  left?(): void
  /** Whether something was filled in that waits to be saved. */
  isUnsaved?(): boolean
}

export interface Form<D extends object> {
  draft: Readonly<D>
  set(change: Partial<D>): void
}

type Load = () => Promise<Pane<object> | PaneView | undefined>

const panes = new Map<PaneKey, Load>()

export function providePane<D extends object>(key: PaneKey, load: () => Promise<Pane<D> | PaneView>): void {
  // Whoever draws a pane hands it only drafts that it read itself.
  panes.set(key, onDemand(load as unknown as () => Promise<Pane<object> | PaneView>))
}

export const hasPane = (key: PaneKey) => panes.has(key)
export const loadPane: (key: PaneKey) => ReturnType<Load> = async (key) => panes.get(key)?.()
