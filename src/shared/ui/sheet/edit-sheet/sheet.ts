import { html, nothing, render, type TemplateResult } from 'lit-html'
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js'
import { failureText } from '../../../platform/rows.ts'
import { endTyping } from '../../fields/date-time-fields.ts'
import { announce } from '../../layers/announce.ts'
import { keepFocus, rememberOpener } from '../../layers/opener.ts'
import { hasToastSince, showToast } from '../../layers/toast.ts'
import { icon } from '../../page/icons.ts'
import { sheetHead } from '../sheet-head.ts'
import { confirm, confirmDiscard, isAsking } from './confirm.ts'
import { type FieldErrors, recheckErrors, showErrors, validateWhileTyping } from './errors.ts'
import { snapshot } from './snapshot.ts'
import { enter, type SheetEntry, top } from './stack.ts'

/**
 * Templates, or a function that makes one so that `redraw` can draw the newest state. An element moves into the
 * sheet. Text counts as markup, for scripts outside this code base; data in it must be escaped.
 */
export type SheetBody = TemplateResult | TemplateResult[] | (() => TemplateResult) | Element | string

/**
 * What a sheet is there for. It closes afterwards, unless that answers false on purpose: the type takes no `boolean`, which
 * would say something else, such as whether there was anything to change.
 */
// biome-ignore lint/suspicious/noConfusingVoidType: most work answers nothing
export type Work = (sheet: SheetHandle) => false | void | Promise<false | void>

export interface SheetOptions {
  title?: string
  body?: SheetBody
  saveLabel?: string
  /** Stands on the Save button while it works. */
  busyLabel?: string
  cancelLabel?: string
  /** For what took long to fill in: asked before it is lost, also by Cancel. */
  discardQuestion?: string
  /** False keeps the sheet open, a failure shows its message. Left out when the screen wires the Save button itself. */
  onSave?: Work
  /** Asked between validation and saving, for questions of its own; false keeps the sheet open. */
  beforeSave?: (sheet: SheetHandle) => unknown
  validate?: () => FieldErrors
  /** Buttons in place of Cancel and Save, drawn with the body. Those that save call the sheet's `submit`. */
  foot?: () => TemplateResult
  deleteLabel?: string
  /** What the delete question names. */
  deleteName?: string
  deleteMessage?: string
  /** Its presence makes the Delete button; called after the person confirmed. */
  onDelete?: Work
  isDirty?: () => boolean
  /** False keeps the sheet open. */
  beforeClose?: (reason: string) => boolean | undefined
  onClose?: (reason: string) => void
  className?: string
  /** A selector in the body. Without it no field takes the focus, so that phones don't open their keyboard. */
  initialFocus?: string
  returnFocus?: HTMLElement | null
}

export type SheetHandle = Sheet

export function open(options: SheetOptions = {}): SheetHandle {
  return new Sheet(options)
}

/**
 * `checking` is the screen's own question before a save, `asking` the sheet's before it closes or deletes. A sheet that
 * closes while it saves has `left`: what comes of the save is then told on the page.
 */
type State = 'open' | 'checking' | 'asking' | 'busy' | 'left' | 'closed'

let count = 0

class Sheet implements SheetEntry {
  readonly root = document.createElement('div')
  readonly el: HTMLElement
  readonly body: HTMLElement
  readonly saveBtn: HTMLButtonElement
  readonly cancelBtn: HTMLButtonElement
  readonly closeBtn: HTMLButtonElement
  readonly deleteBtn: HTMLButtonElement | null

  private readonly options: SheetOptions
  private readonly leave: () => void
  private readonly returnFocus: () => void
  private saveLabel = 'Save'
  private saveWasDisabled = false
  private focusBeforeBusy: HTMLElement | null = null
  private unchanged = ''
  private state: State = 'open'

  constructor(options: SheetOptions) {
    this.options = options
    this.returnFocus = rememberOpener(options.returnFocus ?? document.activeElement)
    this.root.className = 'es-root'
    render(this.frame(`es-title-${++count}`), this.root)
    this.el = this.find('.es-panel')
    this.body = this.find('.es-body')
    this.saveBtn = this.find('.es-save')
    this.cancelBtn = this.find('.es-cancel')
    this.closeBtn = this.find('.es-close')
    this.deleteBtn = this.root.querySelector('.es-delete')
    this.setTitle(options.title)
    this.setSaveLabel(options.saveLabel)
    this.redraw()
    if (options.validate) validateWhileTyping(this.body, options.validate)

    document.body.append(this.root)
    this.leave = enter(this)
    this.markClean()
    const first = options.initialFocus && this.body.querySelector<HTMLElement>(options.initialFocus)
    ;(first || this.el).focus({ preventScroll: true })
  }

  /** Draws the body anew, with the given content or with what its function makes now. */
  redraw(body: SheetBody | undefined = this.options.body): void {
    this.options.body = body
    keepFocus(() => this.draw())
  }

  private draw(): void {
    const { body } = this.options
    const content = typeof body === 'function' ? body() : body
    render(typeof content === 'string' ? unsafeHTML(content) : (content ?? nothing), this.find('.es-content'))
    if (this.options.foot) render(this.options.foot(), this.find('.es-own-foot'))
    if (this.options.validate) recheckErrors(this.body, this.options.validate)
  }

  get title(): string {
    return this.find('.es-title').textContent
  }

  setTitle(text?: string): void {
    this.find('.es-title').textContent = text ?? ''
  }

  setSaveLabel(text?: string): void {
    this.saveLabel = text || 'Save'
    if (!this.isBusy) this.saveBtn.textContent = this.saveLabel
  }

  setSaveDisabled(disabled: boolean): void {
    if (this.isBusy) this.saveWasDisabled = disabled
    else this.saveBtn.disabled = disabled
  }

  setBusy(busy: boolean): void {
    if (busy === this.isBusy || this.isClosed) return
    this.state = busy ? 'busy' : 'open'
    if (busy) {
      this.saveWasDisabled = this.saveBtn.disabled
      this.focusBeforeBusy = document.activeElement as HTMLElement | null
    }
    this.saveBtn.ariaBusy = busy ? 'true' : null
    this.saveBtn.disabled = busy || this.saveWasDisabled
    this.saveBtn.textContent = busy ? this.options.busyLabel || 'Saving…' : this.saveLabel
    if (this.deleteBtn) this.deleteBtn.disabled = busy
    // What somebody typed meanwhile would be lost with the sheet.
    for (const part of this.root.querySelectorAll<HTMLElement>('.es-body, .es-own-foot')) part.inert = busy
    this.keepFocus()
  }

  setFooterHidden(hidden: boolean): void {
    this.find('.es-foot').hidden = hidden
  }

  /** While something is saved or deleted. */
  get isBusy(): boolean {
    return this.state === 'busy'
  }

  private get isClosed(): boolean {
    return this.state === 'left' || this.state === 'closed'
  }

  /** Fills the place left of the title, for a back button. */
  setLeading(element?: Element | null): void {
    const place = this.find('.es-lead')
    const hadFocus = place.contains(document.activeElement)
    place.replaceChildren(...(element ? [element] : []))
    if (hadFocus) (place.querySelector('button') ?? this.el).focus({ preventScroll: true })
  }

  setError(message?: string | null): void {
    if (message && this.state === 'left') showToast(message, 'error')
    const line = this.find('.es-form-err')
    line.textContent = message ?? ''
    line.hidden = !message
  }

  /** What stands in the form now counts as unchanged. */
  markClean(): void {
    this.unchanged = snapshot(this.body)
  }

  isDirty(): boolean {
    return this.options.isDirty ? this.options.isDirty() : snapshot(this.body) !== this.unchanged
  }

  /** Closes, but asks first when something was changed. What is being saved can't be discarded any more. */
  async requestClose(reason = 'api'): Promise<void> {
    endTyping(this.body)
    if (this.isClosed || isAsking() || this.options.beforeClose?.(reason) === false) return
    const mayClose =
      this.isBusy || !this.isDirty() || (await this.askIn('asking', () => confirmDiscard(this.options.discardQuestion)))
    if (mayClose) this.close(reason)
  }

  close(reason = 'api'): void {
    if (this.isClosed) return
    this.state = this.isBusy ? 'left' : 'closed'
    const wasOnTop = top() === this
    this.leave()
    this.root.remove()
    // A sheet that opened above this one keeps the focus.
    if (wasOnTop) this.returnFocus()
    this.options.onClose?.(reason)
  }

  private cancel(): void {
    if (this.isBusy) return
    if (this.options.discardQuestion) void this.requestClose('cancel')
    else if (this.options.beforeClose?.('cancel') !== false) this.close('cancel')
  }

  /** Checks the form and saves it in the given way; one press at a time counts. */
  async submit(onSave = this.options.onSave): Promise<void> {
    if (this.state !== 'open' || this.saveBtn.disabled) return
    this.setError('')
    if (!showErrors(this.body, this.options.validate?.(), (message) => this.setError(message))) return
    if (onSave && (await this.askIn('checking', () => this.options.beforeSave?.(this)))) await this.run(onSave, 'saved')
  }

  /** Whether to go on. A sheet that went on to something else meanwhile, or closed, takes no answer any more. */
  private async askIn(state: 'checking' | 'asking', question: () => unknown): Promise<boolean> {
    this.state = state
    let answer: unknown
    try {
      answer = await question()
    } catch (error) {
      answer = false
      this.fail(error)
    }
    if (this.state !== state) return false
    this.state = 'open'
    return answer !== false
  }

  private async delete(): Promise<void> {
    const { deleteName, deleteMessage, deleteLabel, onDelete } = this.options
    if (this.isBusy || this.isClosed) return
    const question = {
      title: `Delete ${deleteName ? `“${deleteName}”` : 'this'}?`,
      message: deleteMessage || "This can't be undone.",
      confirmLabel: deleteLabel || 'Delete',
      danger: true,
    }
    if ((await this.askIn('asking', () => confirm(question))) && onDelete) await this.run(onDelete, 'deleted')
  }

  /** Does what ends the sheet: it closes afterwards, unless that fails or answers false. */
  async run(work: Work, reason: string): Promise<void> {
    if (this.isBusy || this.isClosed) return
    const start = performance.now()
    this.setError('')
    this.setBusy(true)
    let answer: unknown
    try {
      answer = await work(this)
    } catch (error) {
      answer = false
      this.fail(error)
    }
    // Most screens say themselves what they did.
    if (answer !== false && !hasToastSince(start)) {
      const done = reason === 'deleted' ? 'Deleted' : 'Saved'
      if (this.state === 'left') showToast(done, 'success')
      // The rest see the sheet close.
      else announce(done)
    }
    if (this.isClosed) return
    this.setBusy(false)
    if (answer !== false) this.close(reason)
  }

  private fail(error: unknown): void {
    this.setError(failureText('', error) || String(error))
  }

  /** What can't be used loses the focus; it gets it back when it works again. */
  private keepFocus(): void {
    const before = this.focusBeforeBusy
    if (!before?.closest('.es-body, .es-foot')) return
    if (this.isBusy) this.el.focus({ preventScroll: true })
    else if (document.activeElement === this.el) before.focus({ preventScroll: true })
  }

  private find<E extends HTMLElement>(selector: string): E {
    return this.root.querySelector<E>(selector)!
  }

  private frame(titleId: string): TemplateResult {
    const { options } = this
    const savesItself = options.onSave || options.validate
    return html`
      <div class="sheet-scrim es-scrim" @click=${() => this.requestClose('scrim')}></div>
      <div
        class="es-panel ${options.className ?? ''}"
        role="dialog"
        aria-modal="true"
        aria-labelledby=${titleId}
        tabindex="-1"
      >
        ${sheetHead({ titleId, close: (reason) => this.requestClose(reason) })}
        <div class="es-body">
          <div class="es-content"></div>
          ${options.onDelete ? this.dangerZone() : nothing}
        </div>
        <p class="es-form-err" role="alert" hidden></p>
        ${options.foot ? html`<div class="es-foot es-own-foot"></div>` : nothing}
        <div class="es-foot" ?hidden=${Boolean(options.foot)}>
          <button type="button" class="btn es-cancel" @click=${() => this.cancel()}>
            ${options.cancelLabel || 'Cancel'}
          </button>
          <button
            type="button"
            class="btn btn-primary es-save"
            @click=${savesItself ? () => this.submit() : nothing}
          ></button>
        </div>
      </div>
    `
  }

  private dangerZone(): TemplateResult {
    return html`<div class="es-danger-zone">
      <button type="button" class="btn btn-danger-text es-delete" @click=${() => this.delete()}>
        ${icon('trash')} ${this.options.deleteLabel || 'Delete'}
      </button>
    </div>`
  }
}
