import { html } from 'lit-html'
import { loadJob } from '../business/jobs.ts'
import { RecordForm } from '../business/record-form.ts'
import type { Db } from '../platform/client.ts'
import { failureText } from '../platform/rows.ts'
import { rows } from '../rules/jobs/dropoff.ts'
import { fieldTime } from '../rules/time/clock.ts'
import { isDay } from '../rules/time/days.ts'
import * as TovrenaTZ from '../rules/time/tz.ts'
import { instantOf } from '../rules/time/zones.ts'
import { showToast } from '../ui/layers/toast.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'
import { type ShopJob, STEPS, type Step, writeMark } from './shop-mark.ts'

const TIME = /^(\d\d):(\d\d)/
const CLEARED = {
  dropped_off: 'The job goes back to not dropped off.',
  picked_up: 'The job goes back to not picked up.',
}

/** Owners and Managers set a recorded time right, on the business's clock wherever they are themselves. */
export function correct(db: Db, job: ShopJob, step: Step, onDone: () => void): void {
  const zone = TovrenaTZ.current()
  const edit = new RecordForm({
    find: () => job,
    form: () => recordedAt(job, step, zone),
    together: [['date', 'time']],
    read: () => loadJob(job.id),
    redraw: () => sheet.redraw(),
  })
  const { form } = edit
  const typed = TovrenaEditSheet.typedInto(form, 'do-c')

  const sheet = TovrenaEditSheet.open({
    title: STEPS[step].sheet,
    saveLabel: 'Save time',
    isDirty: () => edit.isDirty,
    onClose: edit.close,
    body: () => html`
      <div class="es-grid2">
        ${TovrenaEditSheet.field({ ...typed('date'), label: 'Date', type: 'date' })}
        ${TovrenaEditSheet.field({ ...typed('time'), label: 'Time', type: 'time' })}
      </div>
      <div class="es-danger-zone">
        <button type="button" class="btn btn-danger-text" @click=${clear}>Clear time</button>
      </div>
    `,
    validate: () => ({
      'do-c-date': isDay(form.date) ? '' : 'Pick a date.',
      'do-c-time': TIME.test(form.time) ? '' : 'Pick a time.',
    }),
    onSave: () => {
      if (!Object.keys(edit.columns()).length) return undefined
      const [, hours, minutes] = TIME.exec(form.time)!
      const at = instantOf(form.date, Number(hours) * 60 + Number(minutes), zone)!
      return write({ p_at: at.toISOString() }, 'Time saved.')
    },
  })

  async function clear(): Promise<void> {
    const label = rows(job, zone).find(({ key }) => key === step)?.label ?? STEPS[step].button
    const sure = await TovrenaEditSheet.confirm({
      title: `Clear “${label}” on job #${job.jobNumber ?? ''}?`,
      message: CLEARED[step],
      confirmLabel: 'Clear time',
      danger: true,
    })
    if (sure) await sheet.run(() => write({ p_clear: true }, 'Time cleared.'), 'deleted')
  }

  async function write(change: { p_at?: string; p_clear?: boolean }, note: string): Promise<false | undefined> {
    try {
      await writeMark(db, job, step, change)
    } catch (error) {
      showToast(failureText('', error), 'error')
      return false
    }
    onDone()
    showToast(note, 'success')
    return undefined
  }
}

function recordedAt(job: ShopJob, step: Step, zone: string) {
  const recorded = job[STEPS[step].field]
  const shown = recorded ? TovrenaTZ.now(zone, Date.parse(recorded)) : null
  return { date: shown?.day ?? '', time: shown ? fieldTime(shown.minutes) : '' }
}
