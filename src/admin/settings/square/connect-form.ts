/*
 * Takes the Square credentials and connects the account, asking for a location when there are
 * several. The module's state holds what the form shows around the inputs, while the typed text is
 * read from the page on submit. Typing discards the last answer, because that answer belonged to
 * other credentials. A successful connect empties the token field before it hands the status on.
 */
import '../../../shared/ui/fields/link-field.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { failureText } from '../../../shared/platform/rows.ts'
import { FunctionError } from '../../../shared/platform/server-functions.ts'
import type { Environment } from '../../../shared/platform/square-web.ts'
import { whileBusy } from '../../../shared/ui/page/busy.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import { redraw } from '../../core/views.ts'
import { choice } from '../fields.ts'
import { type Location, manageSquare, type SquareStatus } from './account.ts'

const DASHBOARD = 'https://developer.squareup.com/apps'

const APP_IDS: Record<Environment, string> = { production: 'sq0idp-…', sandbox: 'sandbox-sq0idb-…' }

/**
 * Nothing may alter this object in place: change builds a new one from it, so assigning it back to
 * state is a full reset.
 */
const untouched = {
  /** To choose from, when the account has several. */
  locations: [] as Location[],
  error: '',
  isTokenWrong: false,
  isTokenShown: false,
}

let state = untouched
/**
 * Kept apart from the state, so the choice outlives forgetTyped.
 */
let environment: Environment = 'production'

function change(to: Partial<typeof untouched>): void {
  state = { ...state, ...to }
  redraw()
}

/** What the account answered belongs to what was typed then. */
const typed = () => change({ locations: [], error: '', isTokenWrong: false })

/**
 * The location field exists only while an answer has brought locations. Editing either credential
 * or picking another environment removes it, so a location of one account is not sent along with
 * the credentials of another.
 */
export function connectForm(onConnected: (status: SquareStatus) => void): TemplateResult {
  const { locations } = state
  return html`<form id="sq-form" class="stack-4 pane-form" @submit=${(event: SubmitEvent) => connect(event, onConnected)}>
    <p class="fld-help">
      Card payments go straight to your own Square account. In the
      <a href=${DASHBOARD} target="_blank" rel="noopener">Square Developer Dashboard</a> open your app, then Credentials,
      and copy the Application ID and the Access token of that same app. Try Sandbox first with Square's test cards.
    </p>
    ${choice({
      label: 'Environment',
      value: environment,
      segments: [
        { value: 'production', label: 'Production' },
        { value: 'sandbox', label: 'Sandbox (test)' },
      ],
      onPick: (picked) => {
        environment = picked
        typed()
      },
    })}
    ${field({
      id: 'sq-app-id',
      label: 'Application ID',
      attrs: { autocomplete: 'off', autocapitalize: 'off', spellcheck: 'false', placeholder: APP_IDS[environment] },
      onInput: typed,
    })}
    ${tokenField()}
    ${
      locations.length
        ? field({ id: 'sq-location', label: 'Location', options: locations.map(({ id, name }) => [id, name]) })
        : nothing
    }
    <p id="sq-error" class="fld-err" role="alert">${state.error}</p>
    <button type="submit" id="sq-connect" class="btn btn-primary">Connect Square</button>
  </form>`
}

/** The token stays in its field: no state holds it, and without a name no form sends it by itself. */
function tokenField(): TemplateResult {
  // Show and Hide change just the type of the input, so what was typed stays. With nothing, lit
  // leaves aria-invalid out altogether.
  const { isTokenWrong, isTokenShown } = state
  return html`<div class="fld">
    <label for="sq-token">Access token</label>
    <div class="flow link-field-line">
      <input
        id="sq-token"
        type=${isTokenShown ? 'text' : 'password'}
        autocomplete="off"
        autocapitalize="off"
        spellcheck="false"
        aria-describedby="sq-error"
        aria-invalid=${isTokenWrong ? 'true' : nothing}
        @input=${typed}
      />
      <button
        type="button"
        id="sq-token-toggle"
        class="btn"
        aria-pressed=${isTokenShown}
        aria-label="${isTokenShown ? 'Hide' : 'Show'} access token"
        @click=${() => change({ isTokenShown: !isTokenShown })}
      >
        ${isTokenShown ? 'Hide' : 'Show'}
      </button>
    </div>
  </div>`
}

/**
 * Runs once or twice for one connection. An account with one location connects on the first press.
 * One with several answers with its locations, and the second press sends the same credentials
 * again plus the chosen id.
 */
async function connect(event: SubmitEvent, onConnected: (status: SquareStatus) => void): Promise<void> {
  event.preventDefault()
  const appId = entered('sq-app-id')
  const accessToken = entered('sq-token')
  // Undefined as long as no location field is drawn, which is the case on a first try.
  const locationId = entered('sq-location')
  // The focus goes to the first gap: with both empty that is the Application ID, with only the
  // token missing it is the token.
  if (!appId || !accessToken) {
    change({ error: 'Paste the Application ID and the Access token.' })
    return focus(appId ? 'sq-token' : 'sq-app-id')
  }
  // The locations are left in place, or the field with the choice would vanish during the second
  // try.
  change({ error: '', isTokenWrong: false })
  try {
    const call = { appId, accessToken, environment, locationId }
    const answer = await whileBusy(document.getElementById('sq-connect')!, () => manageSquare('connect', call))
    if (!answer) return
    if ('needsLocation' in answer) {
      const error =
        'This account has several locations — choose the one that takes these payments, then press Connect again.'
      change({ locations: answer.locations, error })
      // Must follow change, since the field is drawn only once the state has locations.
      return focus('sq-location')
    }
    // The token's input is looked up on the page, so it is emptied before onConnected can take the
    // form away.
    forgetTyped()
    onConnected(answer)
  } catch (error) {
    // A 400 is blamed on the token only when no location went along. Once a location could be
    // chosen, the same credentials had already brought an answer, so then only the message is
    // shown.
    const isTokenWrong = error instanceof FunctionError && error.status === 400 && !locationId
    change({ error: failureText('', error), isTokenWrong })
    if (isTokenWrong) focus('sq-token')
  }
}

const entered = (id: string) => document.querySelector<HTMLInputElement | HTMLSelectElement>(`#${id}`)?.value.trim()
const focus = (id: string) => document.getElementById(id)?.focus()

/** For when the pane is left: a page that stays open must not keep the token. */
export function forgetTyped(): void {
  // The input may already be gone, and the state is reset all the same. There is no redraw here;
  // the next draw shows the cleared form.
  const token = document.querySelector<HTMLInputElement>('#sq-token')
  if (token) token.value = ''
  state = untouched
}
