/*
 * Asks yes-or-no questions in a box of its own and hands the answer back as a promise. One
 * question can be open at a time, and module state holds its answer function and the dialog it was
 * asked over. Buttons, scrim, Escape, a newer question and the end of the sheet below all go
 * through that function, which clears the state, removes the box, returns the focus and then
 * resolves.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { pushLayer, topDialog } from '../../layers/layers.ts'
import { rememberOpener } from '../../layers/opener.ts'

export interface ConfirmOptions {
  title?: string
  message?: string | TemplateResult
  confirmLabel?: string
  cancelLabel?: string
  danger?: boolean
}

/**
 * Set exactly as long as a question is open; `isAsking` relies on that.
 */
let answerOpen: ((yes: boolean) => void) | null = null
/** What the open question was asked over. */
let asker: HTMLElement | undefined

export function isAsking(): boolean {
  return answerOpen !== null
}

/** A question goes with the sheet that it is about: nobody could say yes to it any more. */
export function endQuestionOf(panel: HTMLElement): void {
  // `asker` keeps its value after an answer, so a match alone doesn't prove that a question is
  // open; the optional call covers that.
  if (asker === panel) answerOpen?.(false)
}

/** A small question above everything else. A second one answers the first with no. */
export function confirm(options: ConfirmOptions): Promise<boolean> {
  // Must come first: the old box is removed and its focus handed back before the new question
  // remembers its opener.
  answerOpen?.(false)
  return new Promise((resolve) => {
    const returnFocus = rememberOpener()
    const root = document.createElement('div')
    root.className = 'es-ask'
    const answer = (yes: boolean) => {
      // Lets each question be answered once: a second click, or a late call from a replaced
      // question, no longer matches and can't close the newer one.
      if (answerOpen !== answer) return
      answerOpen = null
      removeLayer()
      root.remove()
      returnFocus()
      resolve(yes)
    }
    answerOpen = answer
    // Read before the question pushes its own layer, so that it names the dialog below.
    asker = topDialog()
    render(view(options, answer), root)
    document.body.append(root)
    const removeLayer = pushLayer({
      box: root.querySelector<HTMLElement>('.es-ask-box')!,
      onEscape: () => answer(false),
      alwaysOnTop: true,
    })
    // Not the confirming button, so that Enter never says yes by accident.
    root.querySelector<HTMLElement>('.es-ask-no')!.focus({ preventScroll: true })
  })
}

/**
 * Resolves to true for discarding; dismissing the question in whatever way counts as keep editing.
 */
export function confirmDiscard(title = 'Discard changes?'): Promise<boolean> {
  return confirm({
    title,
    message: 'What you changed here will not be saved.',
    confirmLabel: 'Discard',
    cancelLabel: 'Keep editing',
    danger: true,
  })
}

/**
 * An empty message leaves out both the paragraph and the reference to it.
 */
const view = (options: ConfirmOptions, answer: (yes: boolean) => void) => html`
  <div class="sheet-scrim es-scrim" @click=${() => answer(false)}></div>
  <div
    class="es-ask-box"
    role="alertdialog"
    aria-modal="true"
    aria-labelledby="es-ask-title"
    aria-describedby=${options.message ? 'es-ask-message' : nothing}
    tabindex="-1"
  >
    <h2 id="es-ask-title">${options.title}</h2>
    ${options.message ? html`<p id="es-ask-message">${options.message}</p>` : nothing}
    <div class="es-ask-foot">
      <button type="button" class="btn es-ask-no" @click=${() => answer(false)}>
        ${options.cancelLabel || 'Cancel'}
      </button>
      <button
        type="button"
        class="btn ${options.danger ? 'btn-danger' : 'btn-primary'} es-ask-yes"
        @click=${() => answer(true)}
      >
        ${options.confirmLabel || 'OK'}
      </button>
    </div>
  </div>
`
