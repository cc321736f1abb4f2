import type { PGlite, Transaction } from '@electric-sql/pglite'
import { addDays, type Day } from '../../src/shared/rules/time/days.ts'
import { instantOf, wallTime } from '../../src/shared/rules/time/zones.ts'

export type Database = PGlite | Transaction
export type Row = Record<string, unknown>

/**
 * Inserts all rows with one statement for each set of columns that occurs, so that a column left out of a row gets its
 * default instead of null.
 */
export async function insert(db: Database, table: string, rows: readonly Row[]): Promise<void> {
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    const columns = Object.keys(row)
      .filter((name) => row[name] !== undefined)
      .map((name) => `"${name}"`)
      .join(', ')
    groups.set(columns, [...(groups.get(columns) ?? []), row])
  }
  for (const [columns, group] of groups) {
    const statement = `insert into ${table} (${columns}) select ${columns} from json_populate_recordset(null::${table}, $1::json)`
    await db.query(statement, [JSON.stringify(group)]).catch((error: Error) => {
      throw new Error(`Seed of ${table} (${columns}): ${error.message}`, { cause: error })
    })
  }
}

/** Days and moments of a business, counted from the day of the seeding. */
export class Calendar {
  readonly today: Day

  constructor(
    readonly now: Date,
    readonly zone: string,
  ) {
    this.today = wallTime(now, zone).day
  }

  day(offset: number): Day {
    return addDays(this.today, offset)
  }

  /** The moment when the business's clock shows this hour (8.5 = 8:30 AM) on that day. */
  at(offset: number, hour: number): string {
    const moment = instantOf(this.day(offset), Math.round(hour * 60), this.zone)
    if (!moment) throw new Error(`No time ${hour} on day ${offset}`)
    return moment.toISOString()
  }

  /** The same, but never later than a minute ago: things that happened lie in the past at any hour of the day. */
  past(offset: number, hour: number): string {
    return new Date(Math.min(Date.parse(this.at(offset, hour)), this.now.getTime() - 60_000)).toISOString()
  }
}
