/*
 * Turns the description of a pane into a form that loads, draws, checks and saves itself. Each
 * draw lays the person's changes, kept in edit, over the current settings row, so what others
 * store shows through where the person changed nothing. Fields report through set, which updates
 * edit and redraws. A save checks the draft first, then hands store to overNewestRow, where the
 * draft is built and checked again on the row passed in before anything is written. The status
 * line tells how it ended.
 */
import './pane.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { type LogLine, logLine } from '../../shared/business/activity-log.ts'
import { askAgain } from '../../shared/platform/ask-again.ts'
import { failureText, messageOf } from '../../shared/platform/rows.ts'
import { Changes } from '../../shared/rules/values/changes-since.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { placeholderRows } from '../../shared/ui/lists/placeholder.ts'
import { busyClick, whileBusy } from '../../shared/ui/page/busy.ts'
import { recheckErrors, showErrors, validateWhileTyping } from '../../shared/ui/sheet/edit-sheet/errors.ts'
import { saveByEnter, unsaved } from '../../shared/ui/sheet/save-bar.ts'
import { overNewestRow, readSettingsRow, settingsRow, takeColumns, writeSettings } from '../core/settings-row.ts'
import type { Pane, PaneKey, PaneView, Settings } from '../core/slots/panes.ts'
import { changedColumns } from './changed-columns.ts'
import { StatusLine } from './status-line.ts'

/**
 * Draws a pane's form, and saves it. What the person changed lies over the stored row, whatever others change in it, and
 * waits there for whoever leaves in the middle of it.
 */
export class PaneForm<D extends object> implements PaneView {
  /**
   * Undefined before the first draw and after a discard; draftOf then makes it from the stored
   * row. Leaving the pane doesn't clear it, which is what keeps typed changes.
   */
  private edit: Changes<D, Partial<Settings>> | undefined
  private readonly status: StatusLine
  private host: HTMLElement | undefined
  /** Until a save has come through, the next press goes on with it. */
  private line: LogLine | undefined
  private isLoading = false
  private loadFailure = ''

  constructor(
    private readonly key: PaneKey,
    private readonly title: string,
    private readonly pane: Pane<D>,
  ) {
    this.status = new StatusLine(`set-${key}-status`, () => this.redraw())
  }

  /**
   * Runs at each opening, also for a view kept from earlier, so an old message goes away and the
   * pane's extra data is read again.
   */
  opened(): void {
    this.status.clear()
    if (this.pane.load) void this.load(this.pane.load)
  }

  /**
   * Reads what the pane needs besides the settings row. A failure is kept as text for draw to
   * show, and the callback for askAgain repeats the work only while that failure stands and the
   * form is in the page. The start isn't drawn from here: openPane redraws right after opened.
   */
  private async load(work: () => Promise<void>): Promise<void> {
    this.isLoading = true
    this.loadFailure = ''
    try {
      await work()
    } catch (error) {
      this.loadFailure = messageOf(error)
      askAgain(error, () => this.loadFailure && this.host?.isConnected && this.load(work))
    }
    this.isLoading = false
    this.redraw()
  }

  isUnsaved(): boolean {
    return Boolean(this.edit?.isDirty)
  }

  private readonly discard = (): void => {
    this.edit = undefined
    this.line = undefined
    this.redraw()
  }

  draw(host: HTMLElement): void {
    // Bound to the element, so it is set up for a new host and not again at each draw.
    if (host !== this.host) validateWhileTyping(host, () => this.errors())
    this.host = host
    const { now: row } = settingsRow
    const failure = settingsRow.failure || this.loadFailure
    if (failure) {
      const readAgain = async () => {
        await readSettingsRow()
        if (this.pane.load) await this.load(this.pane.load)
      }
      const text = `Failed to load settings: ${failure}`
      render(noticeBar({ tone: 'danger', text, action: { label: 'Try again', onPress: busyClick(readAgain) } }), host)
    } else if (!row || this.isLoading) render(placeholderRows('Loading settings…'), host)
    else {
      render(this.form(row), host)
      // Has to follow the render, as it works on the fields that are in the host by then.
      recheckErrors(host, () => this.errors())
    }
  }

  private form(row: Settings): TemplateResult {
    const draft = this.draftOf(row)
    // The empty key holds what is wrong with the form as a whole. It is shown beside the button,
    // since no single field could carry it.
    const error = this.check(draft)['']
    // Enter saves only when something was changed. The button also saves an untouched form, which
    // can still have columns to write, such as a confirmation or the defaults of a list that was
    // never stored.
    const save = () => {
      const button = this.host?.querySelector<HTMLElement>(`#set-${this.key}-save`)
      return button && whileBusy(button, () => this.save())
    }
    return html`<div class="stack-4 pane-fields" @keydown=${saveByEnter(() => this.isUnsaved() && save())}>${this.pane.draw({ draft, set: (change) => this.set(change) })}</div>
      <div class="pane-save">
        <p id="set-${this.key}-error" class="is-error" role="alert">${error || nothing}</p>
        ${this.status.draw()}
        ${
          this.isUnsaved()
            ? html`<p>${unsaved()}</p>
                <button type="button" class="btn" @click=${this.discard}>Discard</button>`
            : nothing
        }
        <button type="button" class="btn btn-primary" id="set-${this.key}-save" @click=${save}>${this.pane.saveLabel}</button>
      </div>`
  }

  private readonly check = (draft: D): Record<string, string> => this.pane.check?.(draft) ?? {}

  /** What is stored, with what the person changed over it. */
  private draftOf(row: Settings): D {
    const stored = this.pane.read(row)
    const { columns, knownBy } = this.pane
    // Made once and then kept, so a redraw doesn't lose changes. take gets the row as it is stored
    // now, before the form is read from it.
    this.edit ??= new Changes<D, Partial<Settings>>(stored, { columns, inParts: true, ...(knownBy && { knownBy }) })
    this.edit.take(stored)
    return this.edit.form
  }

  private errors(): Record<string, string> {
    return settingsRow.now ? this.check(this.draftOf(settingsRow.now)) : {}
  }

  private set(change: Partial<D>): void {
    if (this.edit) Object.assign(this.edit.form, change)
    this.redraw()
  }

  private redraw(): void {
    // A load or a save may end after the person has left; nothing is drawn then.
    if (this.host?.isConnected) this.draw(this.host)
  }

  /** What is wrong with the form as a whole stands in it already. */
  private showErrors({ '': ofForm, ...ofFields }: Record<string, string>): boolean {
    // The error of the whole form isn't passed on to the fields, but it still makes the answer
    // false and stops the save.
    const isRight = showErrors(this.host!, ofFields, (message) => this.status.tell(message, true))
    return isRight && !ofForm
  }

  private async save(): Promise<void> {
    if (!settingsRow.now) return
    if (!this.showErrors(this.errors())) return

    let draft: D | null
    try {
      // The extra data is read again first, so the checks that follow work with its newest state.
      await this.pane.load?.()
      draft = await overNewestRow((row) => this.store(row))
    } catch (error) {
      // Without a line nothing was sent yet.
      const reason = this.line ? failureText('Save failed:', error) : `Save failed: ${messageOf(error)}`
      return this.status.tell(reason, true)
    }
    if (!draft) return this.status.tell('')
    this.line = undefined
    this.status.tell(this.pane.stored?.(draft) ?? 'Saved ✓')
  }

  /** Answers what was stored; nothing when it doesn't fit what others have stored meanwhile. */
  private async store(row: Settings): Promise<D | null> {
    // A copy, so typing during the write can't alter what is sent and returned.
    const draft = structuredClone(this.draftOf(row))
    // Checked again because this row may be newer than the one save() looked at.
    const errors = this.check(draft)
    if (Object.values(errors).some(Boolean)) {
      this.redraw()
      this.showErrors(errors)
      return null
    }
    const { edit, pane } = this
    // changedColumns adds what has to be written without an edit. The edited columns come last, so
    // their values win where both have the same column.
    const columns = { ...changedColumns(pane, draft, row), ...edit?.columns() }
    this.line ??= logLine('settings', 'saved', { ref: this.title }, `${this.title} preferences saved`)
    // A pane with its own store does the writing and is given the row's version; its columns are
    // then taken over with takeColumns. Otherwise nothing is sent when no column differs, and the
    // save still ends as a success.
    if (pane.store) {
      await pane.store(draft, row.version, this.line)
      takeColumns(pane.columns(draft))
    } else if (Object.keys(columns).length) await writeSettings({ ...columns, version: row.version }, this.line)
    edit?.stored()
    return draft
  }
}
