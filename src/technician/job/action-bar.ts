/*
 * Builds the row of buttons at the foot of a job's page. The job, the person's rights and the ways
 * of texting go into jobActions, whose answers decide which buttons may stand. Some also depend on
 * the inspection gate or on whether a screen is registered. Steps, payment and cancelling act on
 * the job in the app, while navigating and calling are plain links. The steps and the payment
 * button look at isResting twice, when drawn and again when tapped, because the state can change
 * in between.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { smsOn } from '../../shared/business/backend.ts'
import { jobPhone, jobPlace, jobTextPhone, whyNoJobTexts } from '../../shared/business/job-view.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import { onMyWayText, smsHref, telHref } from '../../shared/rules/jobs/job.ts'
import { mapsUrl } from '../../shared/rules/jobs/place.ts'
import * as TovrenaOmw from '../../shared/schedule/on-my-way.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { takenHere } from '../collected.ts'
import { isResting } from '../rest.ts'
import { rights } from '../rights.ts'
import { screens } from '../screens.ts'
import { jobActions } from './actions.ts'
import { cancel, complete, inspectionGate, schedule, start } from './run.ts'
import { shopSteps } from './shop.ts'

/**
 * The job page also asks this to choose between editing and requesting a change, so both places
 * follow the same rules. tookMoney is added here because it comes from what this device collected
 * and not from the job record.
 */
export const actionsOf = (job: JobRecord) =>
  jobActions({ ...job, tookMoney: takenHere(job.id).length > 0 }, rights(), {
    arrive: telHref(jobTextPhone(job)) !== null && !whyNoJobTexts(job),
    fromBusiness: smsOn(),
  })

/** What the next minutes may need, in the thumb's reach. */
export function actionBar(job: JobRecord): TemplateResult {
  const can = actionsOf(job)
  const { openCollectPayment, openInspection } = screens
  // Start needs no inspection screen when its gate says "ok"; with another answer it stands only
  // if that screen can be opened. Complete is held back only when its gate says "after" and there
  // is no such screen.
  const { start: before, complete: after } = inspectionGate(job)
  // The right to collect is not enough without a payment screen. On an "In Progress" job Complete
  // is the main button and Collect is plain; on a "Completed" one can.complete is false, so
  // Collect becomes the primary button.
  const collects = can.collect && openCollectPayment !== undefined
  return html`<div class="flow phone-width dj-actions" id="detail-actions-bar">
    ${navigate(job)} ${call(job)} ${can.onMyWay ? onMyWay(job) : nothing}
    ${can.droppedOff || can.pickedUp ? shopSteps(job, collects) : nothing}
    ${can.schedule ? step('dj-schedule-btn', 'Schedule Job', () => schedule(job)) : nothing}
    ${can.waitsForOffice ? html`<p class="muted small dj-whole">This is a quote. It can be started once the office has scheduled it.</p>` : nothing}
    ${can.start && (before === 'ok' || openInspection) ? step('dj-start-btn', 'Start Job', () => start(job)) : nothing}
    ${
      can.complete && (after !== 'after' || openInspection)
        ? step('dj-complete-btn', 'Complete Job', () => complete(job))
        : nothing
    }
    ${
      collects
        ? html`<button
            type="button"
            class="btn ${can.complete ? '' : 'btn-primary'}"
            id="dj-collect-btn"
            aria-disabled=${isResting() ? 'true' : nothing}
            @click=${() => isResting() || openCollectPayment(job.id)}
          >
            Collect Payment
          </button>`
        : nothing
    }
    ${
      can.cancel
        ? html`<button type="button" class="btn btn-danger-text" id="dj-cancel-job-btn" @click=${() => cancel(job)}>
            Cancel job
          </button>`
        : nothing
    }
  </div>`
}

/** It keeps the focus while it rests. */
const step = (id: string, label: string, take: () => Promise<void>) =>
  html`<button
    type="button"
    class="btn btn-primary"
    id=${id}
    aria-disabled=${isResting() ? 'true' : nothing}
    @click=${() => isResting() || take()}
  >
    ${label}
  </button>`

function navigate(job: JobRecord): TemplateResult | typeof nothing {
  const place = jobPlace(job)
  const map = mapsUrl(place)
  const content = html`${icon('nav')}Navigate`
  // A usable map link wins for both kinds of place, so the cases below are only for a place
  // without one.
  if (map) return html`<a class="btn" href=${map} target="_blank" rel="noopener">${content}</a>`
  // A job in the field without a map link gets no button. For the shop the button stays and tells
  // why it leads nowhere.
  if (place.kind === 'field') return nothing
  const explain = () => showToast("The shop's address isn't available right now.", 'error')
  return html`<button type="button" class="btn" @click=${explain}>${content}</button>`
}

function call(job: JobRecord): TemplateResult | typeof nothing {
  // This is the number to call, from jobPhone. Texts go to jobTextPhone, which is looked up
  // separately and need not be the same.
  const number = telHref(jobPhone(job))
  return number ? html`<a class="btn" id="dj-call-btn" href=${number}>${icon('phone')}Call</a>` : nothing
}

/** From the business's number with the time of arrival, else by the phone's own texts. */
function onMyWay(job: JobRecord): TemplateResult {
  const content = html`${icon('send')}On my way`
  // With a business number the app's own dialog takes over. Without one, the button is a link into
  // the phone's messages.
  if (smsOn()) {
    return html`<button type="button" class="btn" id="dj-omw-btn" @click=${() => TovrenaOmw.openForJob(job)}>
      ${content}
    </button>`
  }
  // The button stands only if jobTextPhone gave a number that telHref accepts. The tap records the
  // message and does not hold up the link, so the phone's texts open in any case.
  const text = onMyWayText(job, APP_CONFIG.settings?.name)
  return html`<a
    class="btn"
    id="dj-omw-btn"
    href=${smsHref(jobTextPhone(job), text) ?? ''}
    @click=${() => void TovrenaOmw.recordForJob(job)}
    >${content}</a
  >`
}
