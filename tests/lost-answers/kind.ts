import type { Locator, Page } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import type { RunningSystem } from '../running-system.ts'

/**
 * How somebody goes on after an answer got lost: `again` presses the same button once more, `anew` closes what is open and
 * does all of it from the start.
 */
export type Way = 'again' | 'anew'

/**
 * What the page left somebody with who comes back: `unsure` where it said that it may have been done. Some things take two
 * steps, such as a link and its mail, and then the first may stand there without the second.
 */
export type Before = 'settled' | 'unsure'

/** One kind of write, as somebody does it in one of the apps. */
export interface WrittenKind {
  name: string
  /** Makes what it needs, as the Owner or as a customer. */
  prepare?: (owner: SupabaseClient, way: Way, local: RunningSystem['local']) => Promise<unknown>
  /**
   * Leads from anywhere in the app to the button that writes, with all that has to be typed. Each way needs a record of its
   * own. Answers null where the page shows that it is done already. `before` is there when it is done anew.
   */
  open: (page: Page, way: Way, before?: Before) => Promise<Locator | null>
  /** What the database has of it in the end: the same as after a single undisturbed press. */
  stored: (owner: SupabaseClient, way: Way) => Promise<unknown>
  expected: unknown | ((way: Way) => unknown)
  /** The lines that the business's log has of it, by a part of their text. */
  log?: (string | RegExp)[]
  /** Mails and texts that people got, by their subject or a part of their text. */
  messages?: (string | RegExp)[]
  /** The button opens a menu: its item that is meant. */
  item?: string
  /** What it does is asked again, such as "Delete this?": the button of that question. */
  confirm?: string
}
