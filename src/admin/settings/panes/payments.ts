/*
 * Shows whether card payments reach a Square account and lets the user connect or disconnect it,
 * next to a Stripe card with disabled fields. A single state lives in the module, and change
 * replaces it and redraws. Each check takes a fresh turn from ask, which makes replies to earlier
 * turns count as outdated. Connecting, disconnecting and checking all deliver their status through
 * take.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { logActivity } from '../../../shared/business/activity-log.ts'
import { JOBS } from '../../../shared/business/store.ts'
import { askAgain } from '../../../shared/platform/ask-again.ts'
import { ownSettings } from '../../../shared/platform/config.ts'
import { latest } from '../../../shared/platform/latest.ts'
import { failureText, messageOf } from '../../../shared/platform/rows.ts'
import { invoiceToPay } from '../../../shared/rules/invoices/invoices-of-job.ts'
import { amountOwed } from '../../../shared/rules/money/job-balance.ts'
import { counted } from '../../../shared/rules/values/text.ts'
import { noticeBar } from '../../../shared/ui/layers/notice.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { whileBusy } from '../../../shared/ui/page/busy.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import type { PaneView } from '../../core/slots/panes.ts'
import { redraw } from '../../core/views.ts'
import { manageSquare, type SquareStatus } from '../square/account.ts'
import { connectForm, forgetTyped } from '../square/connect-form.ts'
import { StatusLine } from '../status-line.ts'

/** Where card payments go: the business's own account with the card processor. */
export const paymentsPane: PaneView = {
  opened: () => void check(),
  // Taking a turn without using it makes a pending reply outdated, so it can't change the state
  // after the pane is closed. What was typed to connect the account is dropped too.
  left() {
    ask()
    forgetTyped()
  },
  draw: (host) => render(html`<div class="stack-4 pane-fields">${squareCard()} ${stripeCard()}</div>`, host),
}

/**
 * A failure is only kept together with a null status, because check clears both before it asks.
 */
interface State {
  isChecking: boolean
  status: SquareStatus | null
  /** Why the account could not be asked. */
  failure: string
}

const unknown: State = { isChecking: true, status: null, failure: '' }

let state = unknown
const line = new StatusLine('sq-disc-status', redraw)
const ask = latest()

function change(to: Partial<State>): void {
  state = { ...state, ...to }
  redraw()
}

function check(): Promise<void> {
  // Puts "Checking…" back and takes the connect form away. A repeat through askAgain skips this
  // step and calls readStatus directly, so the form stays where it is.
  change(unknown)
  return readStatus()
}

/** Somebody may be typing what connects the account while it is asked for again. */
async function readStatus(): Promise<void> {
  const isCurrent = ask()
  try {
    const status = await manageSquare('status', {})
    if (isCurrent()) take(status)
  } catch (error) {
    // The failure of an outdated question says nothing about the present state, so it is dropped
    // without a message or a repeat.
    if (!isCurrent()) return
    change({ isChecking: false, failure: messageOf(error) })
    // Asks isCurrent once more when the repeat is due, since the pane may have been left or the
    // account connected in the meantime.
    askAgain(error, () => isCurrent() && readStatus())
  }
}

function take(status: SquareStatus): void {
  // Matters after connecting or disconnecting: a check that is still running may carry the older
  // status and would overwrite this one.
  ask()
  change({ isChecking: false, status, failure: '' })
}

function squareCard(): TemplateResult {
  const { isChecking, status, failure } = state
  // The badge follows the stored settings, while the summary and the button follow Square's
  // answer. The badge can therefore say Connected while the check is still running or has failed.
  const isOn = ownSettings()?.square_enabled === true
  const connected = (now: SquareStatus) => {
    take(now)
    line.tell('Saved ✓')
    log('Payments preferences saved')
  }
  return card(
    { title: 'Square', actions: isOn ? badge('Connected', 'ok') : badge('Not connected') },
    html`${failure ? checkFailed() : html`<p id="sq-summary" role="status">${isChecking ? 'Checking…' : summary(status)}</p>`}
    ${isChecking ? nothing : status?.connected ? disconnectButton() : connectForm(connected)}`,
  )
}

const checkFailed = () =>
  noticeBar({
    tone: 'warn',
    text: `Could not check the Square connection: ${state.failure}`,
    action: { label: 'Try again', onPress: check },
  })

function summary(status: SquareStatus | null): string {
  if (!status?.connected) {
    return 'Not connected. Customers can still book (as a request), and you can record Cash, Zelle, Check and Other payments.'
  }
  const { environment, locationName, locationId, tokenHint } = status
  const kind = environment === 'sandbox' ? 'Sandbox (test cards only)' : 'Production'
  return `Card payments go to your Square account · ${kind} · Location ${locationName || locationId} · token ${tokenHint}`
}

const MOST_NAMED = 5

/** Their customers have a link to pay them. */
function openInvoices(): string {
  // A job that owes nothing gives false and one without an invoice gives undefined. Both turn into
  // an empty list, which flatMap removes, so only invoice numbers remain.
  const numbers = JOBS.flatMap((job) => (amountOwed(job) > 0 && invoiceToPay(job)?.number) || [])
  if (!numbers.length) return ''
  // Seven open invoices give five numbers "and 2 more". With exactly five, more is 0 and the
  // ending is left out.
  const more = numbers.length - MOST_NAMED
  const named = numbers.slice(0, MOST_NAMED).join(', ') + (more > 0 ? ` and ${more} more` : '')
  return ` Customers can't pay ${counted(numbers.length, 'open invoice')} online then: ${named}.`
}

const disconnectButton = () =>
  html`${line.draw()}<button type="button" id="sq-disconnect" class="btn" @click=${disconnect}>Disconnect Square</button>`

async function disconnect({ currentTarget }: Event): Promise<void> {
  // The button is taken from the event before the first await, because currentTarget is cleared
  // once the event has been handled.
  const button = currentTarget as HTMLElement
  const isSure = await TovrenaEditSheet.confirm({
    title: 'Disconnect Square?',
    message: `Card payments stop until you connect it again.${openInvoices()}`,
    confirmLabel: 'Disconnect',
    danger: true,
  })
  if (!isSure) return
  try {
    const status = await whileBusy(button, () => manageSquare('disconnect', {}))
    // Without a status there is nothing to show, so the state stays as it was and nothing is
    // logged.
    if (!status) return
    take(status)
    log('Square disconnected')
  } catch (error) {
    line.tell(failureText('Could not disconnect:', error), true)
  }
}

const log = (message: string) => logActivity('settings', 'saved', { ref: 'Payments' }, message)

function stripeCard(): TemplateResult {
  const key = (id: string, label: string) => TovrenaEditSheet.field({ id, label, attrs: { disabled: true } })
  return card(
    { title: 'Stripe', actions: badge('Coming soon') },
    html`${key('stripe-public', 'Stripe Public Key')} ${key('stripe-secret', 'Stripe Secret Key')}`,
  )
}
