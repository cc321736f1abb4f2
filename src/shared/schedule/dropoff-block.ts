import './schedule.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { isResting, rest } from '../business/rest.ts'
import type { Db } from '../platform/client.ts'
import { failureText } from '../platform/rows.ts'
import { actions, type DropoffContext, type RecordedStep, rows } from '../rules/jobs/dropoff.ts'
import * as TovrenaTZ from '../rules/time/tz.ts'
import { announce } from '../ui/layers/announce.ts'
import { showToast } from '../ui/layers/toast.ts'
import { icon } from '../ui/page/icons.ts'
import { correct } from './correct-time.ts'
import { type ShopJob, STEPS, type Step, writeMark } from './shop-mark.ts'
import { openTextSheet } from './text-sheet.ts'

/** What was recorded about the vehicle of a shop job, and the next steps. Other jobs have none of it. */
export interface ShopJobOptions extends DropoffContext {
  db: Db
  businessId: string
  job: ShopJob
  /** Whom the ready-for-pickup text names. */
  customerName?: string | null
  /** Another action on the screen, such as taking the payment, comes first. */
  quietReady?: boolean
  /** Draws the caller's block and buttons anew. */
  redraw: () => void
  /** A time was recorded, corrected or cleared. */
  onMarked?: () => void
  onTexted?: () => void
}

/** The recorded times. For those who may correct them each is a button. */
export function recordedRows(options: ShopJobOptions): TemplateResult | typeof nothing {
  const recorded = rows(options.job, TovrenaTZ.current())
  if (!recorded.length) return nothing
  const { canCorrect } = actions(options.job, options)
  return html`<div class="lists-grid">
    ${recorded.map((row) => (canCorrect ? correctableRow(options, row) : plainRow(row)))}
  </div>`
}

const done = html`<span class="do-done">${icon('check', 'sm')}</span>`

const plainRow = ({ key, label }: RecordedStep) =>
  html`<div class="row" data-do-row=${key} tabindex="-1">${done}<span class="row-main">${label}</span></div>`

const correctableRow = (options: ShopJobOptions, { key, label }: RecordedStep) => html`<button
  type="button"
  class="row"
  data-do-row=${key}
  aria-label="${label}. ${STEPS[key].sheet}"
  @click=${() => correct(options.db, options.job, key, () => marked(options))}
>
  ${done}<span class="row-main">${label}</span>${icon('chevr', 'sm')}
</button>`

/** The steps that the job offers now. */
export function stepButtons(options: ShopJobOptions): TemplateResult | typeof nothing {
  const { job } = options
  const { drop, pick, ready } = actions(job, options)
  if (!(drop || pick || ready)) return nothing
  return html`<div class="do-actions">
    ${
      ready
        ? html`<button
            type="button"
            class="btn btn-block ${options.quietReady ? '' : 'btn-primary'}"
            @click=${() => textReady(options)}
          >
            ${icon('message')}Text ready for pickup
          </button>`
        : nothing
    }
    <div class="do-steps">
      ${drop ? stepButton(options, 'dropped_off') : nothing} ${pick ? stepButton(options, 'picked_up') : nothing}
    </div>
  </div>`
}

function stepButton(options: ShopJobOptions, step: Step): TemplateResult {
  const busy = underWay.has(keyOf(options.job, step))
  return html`<button
    type="button"
    class="btn"
    data-do-step=${step}
    ?disabled=${busy}
    aria-busy=${busy ? 'true' : nothing}
    aria-disabled=${isResting() ? 'true' : nothing}
    @click=${() => isResting() || mark(options, step)}
  >
    ${STEPS[step].button}
  </button>`
}

function textReady({ db, businessId, job, customerName, onTexted }: ShopJobOptions): void {
  openTextSheet({
    db,
    businessId,
    jobId: job.id,
    customerName,
    action: 'ready_for_pickup',
    title: 'Text ready for pickup',
    sendLabel: 'Send text',
    sentNote: 'Ready for pickup texted.',
    onSent: onTexted,
  })
}

const underWay = new Set<string>()
const keyOf = (job: ShopJob, step: Step) => `${job.id}:${step}`

/** Records a step at the server's present moment; a second tap meanwhile does nothing. */
async function mark(options: ShopJobOptions, step: Step): Promise<void> {
  const { db, job, redraw } = options
  const key = keyOf(job, step)
  if (underWay.has(key)) return
  underWay.add(key)
  redraw()
  let recorded = false
  try {
    await writeMark(db, job, step)
    recorded = true
  } catch (error) {
    showToast(failureText('', error), 'error')
  }
  underWay.delete(key)
  if (recorded) {
    marked(options)
    rest()
  } else redraw()
  // Callers may draw a moment later.
  setTimeout(followFocus, 0, step)
  const row = recorded && rows(job, TovrenaTZ.current()).find((other) => other.key === step)
  if (row) announce(row.label)
}

function marked({ onMarked, redraw }: ShopJobOptions): void {
  onMarked?.()
  redraw()
}

/** The pressed button is gone or was disabled, and the focus with it, unless the person has moved on. */
function followFocus(step: Step): void {
  const active = document.activeElement
  if (active && active !== document.body) return
  const places = [`[data-do-row="${step}"]`, `[data-do-step="${step}"]:enabled`, '[data-do-step]:enabled']
  const next = places.map((place) => document.querySelector<HTMLElement>(place)).find((element) => element !== null)
  next?.focus()
}
