/*
 * Runs server functions in tests against a seeded database, without a web server. `call` builds
 * the request for a person of the seed, `ask` runs a function with it and turns errors into text,
 * and `rows` and `job` read what it left behind. Calls of one desk share its database and
 * switches.
 */
import { Staff } from '../../schema/staff.ts'
import type { USER } from '../../seed/ids.ts'
import type { SeedKind } from '../../seed/index.ts'
import { Switches } from '../../server/switches.ts'
import type { Call, ServerFunction } from '../call.ts'

/** For tests: server functions called by the people of the seed. */
export class TestDesk {
  readonly switches = new Switches()

  constructor(readonly staff: Staff) {}

  static async open(kind: SeedKind): Promise<TestDesk> {
    return new TestDesk(await Staff.open(kind))
  }

  close = () => this.staff.db.close()

  call(who: keyof typeof USER | 'anon', body: Record<string, unknown>): Call {
    const caller = who === 'anon' ? ({ role: 'anon' } as const) : this.staff.who(who, null)
    return { db: this.staff.db, body, caller, switches: this.switches, origin: 'http://tovrena.test' }
  }

  /** The answer as JSON, or the refusal as `"<status> <message>"`. */
  async ask(run: ServerFunction, who: keyof typeof USER | 'anon', body: Record<string, unknown>): Promise<unknown> {
    try {
      return await run(this.call(who, body))
    } catch (error) {
      if (!(error instanceof Error)) throw error
      // An error that carries no `status` reads as 400.
      return `${'status' in error ? error.status : 400} ${error.message}`
    }
  }

  rows = <T = Record<string, unknown>>(sql: string, values: unknown[] = []) => this.staff.rows<T>(null, sql, values)

  async job(id: string) {
    // The casts make the amounts plain numbers that a test can compare.
    const [job] = await this.rows<{ total: number; due: number; status: string }>(
      'select total::float, balance_due::float as due, payment_status as status from jobs where id = $1',
      [id],
    )
    // Undefined when no job has this id.
    return job
  }
}
