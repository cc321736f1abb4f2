import type { Data } from './data.ts'
import type { Realtime } from './realtime.ts'
import type { Switches } from './switches.ts'
import type { Tokens } from './tokens.ts'

/** What the services share. */
export interface Backend {
  data: Data
  tokens: Tokens
  switches: Switches
  realtime: Realtime
  origin: () => string
  /** When password resets were asked for, by address. */
  recoveries: Map<string, number[]>
}
