import './texting.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { askAgain } from '../../shared/platform/ask-again.ts'
import { copyText } from '../../shared/platform/clipboard.ts'
import { latest } from '../../shared/platform/latest.ts'
import { failureText } from '../../shared/platform/rows.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { whileBusy } from '../../shared/ui/page/busy.ts'
import type { PaneView } from '../core/slots/panes.ts'
import { type AccountPane, accountCard, disconnectButton } from './texting-account-card.ts'
import { manageAccount, readChoices, saveChoices, type TextingStatus } from './texting-calls.ts'
import { choicesOf, editChoices, type TextingChoices, type TextingEdit } from './texting-choices.ts'
import { choiceCards } from './texting-choices-cards.ts'

/** The Owner's settings for text messages: the account they go through, which go out by themselves, and legal texts. */
export const textingPane: PaneView = {
  draw,
  opened: () => void check(),
  left: () => void ask(),
  isUnsaved: () => Boolean(state.edit?.isDirty),
}

interface State {
  isChecking: boolean
  /** Null when the provider's account could not be asked. */
  status: TextingStatus | null
  /** Null when they could not be read: then nothing is shown that could be saved over them. */
  edit: TextingEdit | null
  /** About the account: what is wrong, or what to do next. */
  note: string
  /** What became of the last saving. */
  saved: string
  isSaveFailed: boolean
}

const unknown: State = {
  isChecking: true,
  status: null,
  edit: null,
  note: '',
  saved: '',
  isSaveFailed: false,
}

let state = unknown
let shownIn: HTMLElement | undefined
let isBusy = false
const ask = latest()

function check(): Promise<void> {
  change({ ...unknown, edit: state.edit })
  return readStatus()
}

/** Somebody may be typing what connects the account while it is asked for again. */
async function readStatus(): Promise<void> {
  const isCurrent = ask()
  const { edit } = state
  const status = await manageAccount('status', {}).catch(() => null)
  const stored = status ? choicesOf(status.toggles, status.legal) : await readChoices().catch(() => null)
  if (!isCurrent()) return
  if (stored) edit?.take(stored)
  change({ isChecking: false, status, edit: edit ?? (stored && editChoices(stored)) })
  if (!status) askAgain(null, () => isCurrent() && readStatus())
}

function change(to: Partial<State>): void {
  state = { ...state, ...to }
  if (shownIn) draw(shownIn)
}

/**
 * Switches go back to what is stored. Somebody may be in the middle of the legal texts when they turn texting on: those
 * stay.
 */
function take(status: TextingStatus, note = ''): void {
  ask()
  const stored = choicesOf(status.toggles, status.legal)
  const edit = state.edit ?? editChoices(stored)
  edit.take(stored)
  edit.form.toggles = stored.toggles
  change({ status, edit, note, saved: '' })
}

const account: AccountPane = { act, take, say: (note) => change({ note }) }

/** One request at a time, because each answer draws the whole pane anew. */
async function act(button: HTMLElement, work: () => Promise<void>): Promise<void> {
  if (isBusy) return change({})
  isBusy = true
  try {
    await whileBusy(button, work)
  } catch (error) {
    showToast(failureText('', error), 'error')
  } finally {
    isBusy = false
    change({})
  }
}

function draw(host: HTMLElement): void {
  shownIn = host
  const { isChecking, status } = state
  render(
    isChecking
      ? html`<p class="loading">Checking…</p>`
      : html`<div class="stack-4 tx-pane">
          ${accountCard(status, state.note, account)} ${repliesCard(status?.webhookUrl ?? '')} ${choices()}
          ${status?.connected ? disconnectButton(account) : nothing}
        </div>`,
    host,
  )
}

function repliesCard(address: string): TemplateResult {
  const copy = async () => {
    if (await copyText(address)) showToast('Address copied', 'success')
    else showToast('Could not copy — select it and copy by hand.', 'error')
  }
  return card(
    { title: 'Replies from customers' },
    html`<ol class="muted tx-steps">
        <li>
          In Twilio open <strong>Phone Numbers → Manage → Active numbers</strong> and choose your number.
        </li>
        <li>
          Under <strong>Messaging → A message comes in</strong> choose <strong>Webhook</strong>, method
          <strong>HTTP POST</strong>.
        </li>
        <li>Paste this address and save:</li>
      </ol>
      <div class="flow tx-line">
        <code id="tx-webhook">${address}</code>
        <button type="button" class="btn" ?disabled=${!address} @click=${copy}>Copy</button>
      </div>`,
  )
}

function choices(): TemplateResult {
  const { edit, saved, isSaveFailed } = state
  if (!edit) {
    return noticeBar({
      tone: 'warn',
      text: 'Your automatic texts and legal texts could not be read.',
      action: { label: 'Try again', onPress: check },
    })
  }
  const save = async () => {
    try {
      await saveChoices(edit)
      change({ saved: 'Saved ✓', isSaveFailed: false })
    } catch (error) {
      change({ saved: failureText('Could not save:', error), isSaveFailed: true })
    }
  }
  const set = (to: Partial<TextingChoices>) => {
    Object.assign(edit.form, to)
    change({ saved: '' })
  }
  const discard = () => {
    state.edit = null
    void check()
  }
  return html`${choiceCards(edit.form, set)}
    <div class="tx-save">
      <button type="button" class="btn btn-primary" @click=${(event: Event) => act(event.currentTarget as HTMLElement, save)}>
        Save
      </button>
      ${edit.isDirty ? html`<button type="button" class="btn" @click=${discard}>Discard</button>` : nothing}
      <p class="status-line ${isSaveFailed ? 'is-error' : ''}" role="status">${saved}</p>
    </div>`
}
