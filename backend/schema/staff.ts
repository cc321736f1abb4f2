import type { PGlite } from '@electric-sql/pglite'
import { as, type Identity } from '../identity.ts'
import { USER } from '../seed/ids.ts'
import type { SeedKind } from '../seed/index.ts'
import { Data } from '../server/data.ts'

/** For tests: the seeded businesses and people, and procedures called as one of them. */
export class Staff {
  constructor(readonly db: PGlite) {}

  static async open(kind: SeedKind = 'empty'): Promise<Staff> {
    // The server keeps seeded copies, which open in a fraction of the time.
    return new Staff(await new Data(undefined, kind, async () => {}).open)
  }

  /** A signed-in person; `null` leaves the business header out. */
  who(name: keyof typeof USER, business: string | null = 'demo'): Identity {
    const email = `${name.replace(/Owner$/, '.owner')}@example.com`
    return { role: 'authenticated', userId: USER[name], email, business: business ?? undefined }
  }

  async rows<T = Record<string, unknown>>(who: Identity | null, sql: string, values: unknown[] = []): Promise<T[]> {
    const answer = who ? await as(this.db, who, (tx) => tx.query<T>(sql, values)) : await this.db.query<T>(sql, values)
    return answer.rows
  }

  /** The first column of the first row. */
  async value<T = unknown>(who: Identity | null, sql: string, values: unknown[] = []): Promise<T> {
    const [row] = await this.rows<Record<string, T>>(who, sql, values)
    return Object.values(row ?? {})[0] as T
  }
}
