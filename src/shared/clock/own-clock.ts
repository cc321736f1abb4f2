import { type Tick, tick } from '../business/collections.ts'
import { deviceToday } from '../business/today.ts'
import { askAgain } from '../platform/ask-again.ts'
import type { Db } from '../platform/client.ts'
import { failureText, isUnanswered, messageOf, rowsOf } from '../platform/rows.ts'
import { datePlusDays } from '../rules/time/days.ts'
import { newId } from '../rules/values/new-id.ts'
import { showToast } from '../ui/layers/toast.ts'

export interface OwnClockOptions {
  db: Db
  /** The database id of the person's employee record; without one there is no clock. */
  employeeId: () => string | null | undefined
  draw: () => void
  /** Said when a shift without a clock-out was closed and a new one began. */
  leftBehindText: string
  /** Gets the moment at which the shift began that just ended. */
  onClockOut: (began: Date | undefined) => void
}

export interface Shift {
  id: string
  clockIn: Date
  /** Null while the person is on the clock. */
  clockOut: Date | null
}

/** How far back the person's shifts are known. */
const KNOWN_DAYS = 8
/** With a weak signal an answer may take minutes. Nobody's button waits that long for a reading. */
const LIMIT_MS = 20_000

interface Press {
  running: 'busy' | 'lunchBusy'
  /** What runs now and would be ended; the button's label was chosen by whether there is something. */
  runs: () => string | boolean | null
  change: () => Promise<void>
  /** Follows a change that was made. */
  done: (wasOn: boolean) => void
  offline: string
  failed: string
}

/** The signed-in person's shift and lunch. The server writes them and has the last word on both. */
export class OwnClock {
  /** Of the last days, oldest first. */
  shifts: readonly Shift[] = []
  /** Until the first answer nobody knows whether the person is on the clock, and a press could mean anything. */
  isKnown = false
  since: Date | null = null
  lunchSince: Date | null = null
  busy = false
  lunchBusy = false
  private shiftId: string | null = null
  /** When the reading that counts was asked for, or the last change was made. */
  private knownSince: Tick = 0
  /** After a press without an answer: does what follows it, if a reading shows that it counted. */
  private followUp: (() => void) | null = null
  private readonly options: OwnClockOptions

  constructor(options: OwnClockOptions) {
    this.options = options
  }

  /**
   * Never fails: without an answer the last known state stays. Others' changes have it read at any moment, also between a
   * press and its outcome: no reading waits for another one, whose answer may never come.
   */
  readonly load = async (): Promise<void> => {
    try {
      if (await this.read(tick())) {
        this.followUp?.()
        this.followUp = null
      }
    } catch (error) {
      console.warn('[Clock] could not load:', messageOf(error))
      askAgain(error, this.load)
    }
    this.options.draw()
  }

  /** Answers whether this is what is known now. */
  private async read(asked: Tick): Promise<boolean> {
    const { db, employeeId } = this.options
    const id = employeeId()
    if (!id) return false
    // A shift that somebody forgot to end stays theirs, however old it is.
    const recent = `clock_out.is.null,clock_in.gte.${datePlusDays(deviceToday(), -KNOWN_DAYS).toISOString()}`
    const entries = db.from('time_entries').select('id,clock_in,clock_out').eq('employee_id', id).or(recent)
    const limit = AbortSignal.timeout(LIMIT_MS)
    const shifts = rowsOf(await entries.order('clock_in').abortSignal(limit)).map(shiftFromRow)
    if (asked < this.knownSince) return false
    this.knownSince = asked
    const shift = shifts.findLast(({ clockOut }) => !clockOut)
    this.shifts = shifts
    this.since = shift?.clockIn ?? null
    this.shiftId = shift?.id ?? null
    this.isKnown = true
    if (!shift) {
      this.lunchSince = null
      return true
    }
    const lunches = db.from('time_breaks').select('start_at').eq('time_entry_id', shift.id).is('end_at', null)
    const [lunch] = rowsOf(await lunches.limit(1).abortSignal(limit))
    if (asked !== this.knownSince) return false
    this.lunchSince = lunch ? new Date(lunch.start_at) : null
    return true
  }

  /** Milliseconds on the clock in shifts that began on the device's day; an open one counts until now. */
  workedToday(): number {
    const day = deviceToday().getTime()
    return this.shifts
      .filter(({ clockIn }) => clockIn.getTime() >= day)
      .reduce(
        (sum, { clockIn, clockOut }) => sum + Math.max(0, (clockOut?.getTime() ?? Date.now()) - clockIn.getTime()),
        0,
      )
  }

  async toggle(): Promise<void> {
    if (this.busy || !this.isKnown) return
    await this.press({
      running: 'busy',
      runs: () => this.shiftId,
      change: () => this.clockInOrOut(),
      done: (wasOn) => this.clocked(wasOn && this.since !== null),
      offline: 'Clock in/out needs a connection.',
      failed: 'Could not update the clock:',
    })
  }

  async toggleLunch(): Promise<void> {
    if (this.busy || this.lunchBusy || !this.since) return
    await this.press({
      running: 'lunchBusy',
      runs: () => this.lunchSince !== null,
      change: () => this.startOrEndLunch(),
      done: () => tellLunch(this.lunchSince !== null),
      offline: 'Lunch needs a connection.',
      failed: 'Could not update lunch:',
    })
  }

  private async press({ running, runs, change, done, offline, failed }: Press): Promise<void> {
    const seen = runs()
    const pressed = Date.now()
    const hadNoAnswer = this.followUp !== null
    this[running] = true
    this.options.draw()
    try {
      // This tells of an earlier press without an answer, too. Somebody who clocked out on the phone and then presses the "Clock-out" still shown here means no new shift.
      await this.load()
      this.followUp = null
      if (runs() !== seen) {
        if (!hadNoAnswer) showToast('This was already changed on another device.')
      } else if (Date.now() - pressed < 2 * LIMIT_MS) await change()
      // A phone that was put away right after the tap goes on when it is taken out again, hours later.
      else showToast('That tap had no connection. Tap again.', 'error')
    } catch (error) {
      let isDone = false
      if (isUnanswered(error)) {
        // What was asked for before says nothing of it.
        this.knownSince = tick()
        this.followUp = () => {
          isDone = runs() !== seen
          if (isDone) done(Boolean(seen))
        }
      }
      await this.load()
      if (!isDone) showToast(navigator.onLine ? failureText(failed, error) : offline, 'error')
    } finally {
      this[running] = false
      this.options.draw()
    }
  }

  private async clockInOrOut(): Promise<void> {
    const p_new = newId()
    const { data, error } = await this.options.db.rpc('clock_toggle', { p_shift: this.shiftId ?? undefined, p_new })
    if (error) throw error
    const { on, stale_closed } = data as { on: boolean; stale_closed: boolean }
    this.knownSince = tick()
    this.since = on ? new Date() : null
    this.shiftId = on ? p_new : null
    this.lunchSince = null
    await this.load()
    this.clocked(stale_closed)
  }

  private clocked(wasLeftBehind: boolean): void {
    const isOn = this.since !== null
    if (wasLeftBehind) showToast(this.options.leftBehindText, 'error')
    else showToast(isOn ? 'Clocked in' : 'Clocked out', 'success')
    if (!isOn) this.options.onClockOut(this.shifts.at(-1)?.clockIn)
  }

  private async startOrEndLunch(): Promise<void> {
    const { data, error } = await this.options.db.rpc('lunch_toggle', { p_on: this.lunchSince === null })
    if (error) throw error
    const { on_lunch } = data as { on_lunch: boolean }
    this.knownSince = tick()
    this.lunchSince = on_lunch ? new Date() : null
    await this.load()
    tellLunch(on_lunch)
  }
}

const tellLunch = (isOn: boolean) => showToast(isOn ? 'Lunch started' : 'Lunch ended', 'success')

const shiftFromRow = (row: { id: string; clock_in: string; clock_out: string | null }): Shift => ({
  id: row.id,
  clockIn: new Date(row.clock_in),
  clockOut: row.clock_out ? new Date(row.clock_out) : null,
})
