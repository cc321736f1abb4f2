/*
 * Counts wrong tries per address in memory and delays the next check accordingly. The count is
 * read and updated within the address's turn, so that simultaneous guesses can't all start from
 * the same low count.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { InTurn } from '../../src/shared/platform/in-turn.ts'

const FREE = 10
const LONGEST_MS = 30_000
const FORGET_MS = 15 * 60_000

/** Slows down whoever guesses passwords: after some wrong ones each further try for an address waits longer, in its turn. */
export class Tries {
  private readonly turns = new InTurn<string>()
  private readonly wrong = new Map<string, { count: number; at: number }>()

  constructor(private readonly pause: (ms: number) => Promise<unknown> = wait) {}

  run(address: string, check: () => Promise<boolean>): Promise<boolean> {
    return this.turns.run(address, async () => {
      const { count } = this.known(address)
      // With 12 wrong tries behind it the next waits 1000 * 2 ** 2 = 4000 ms. The right password
      // waits too, as it is checked only afterwards.
      if (count >= FREE) await this.pause(Math.min(LONGEST_MS, 1000 * 2 ** (count - FREE)))
      const isRight = await check()
      if (isRight) this.wrong.delete(address)
      else this.wrong.set(address, { count: count + 1, at: Date.now() })
      return isRight
    })
  }

  /**
   * Drops every address whose last wrong try is over 15 minutes old, which also keeps the map from
   * growing forever.
   */
  private known(address: string): { count: number } {
    const old = Date.now() - FORGET_MS
    for (const [known, { at }] of this.wrong) if (at < old) this.wrong.delete(known)
    return this.wrong.get(address) ?? { count: 0 }
  }
}
