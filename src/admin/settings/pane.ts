import './pane.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { logActivity } from '../../shared/business/activity-log.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { busyClick } from '../../shared/ui/busy.ts'
import { recheckErrors, showErrors, validateWhileTyping } from '../../shared/ui/edit-sheet/errors.ts'
import { noticeBar } from '../../shared/ui/notice.ts'
import { placeholderRows } from '../../shared/ui/placeholder.ts'
import type { Pane, PaneKey, Settings } from '../core/panes.ts'
import type { View } from '../core/views.ts'
import { changedColumns } from './changed-columns.ts'
import { readSettingsRow, refreshSettings, settingsRow, takeColumns, writeSettings } from './settings-row.ts'
import { StatusLine } from './status-line.ts'

/** Draws a pane's form, and saves it. What the person typed lies over the stored row, so a late answer takes none of it. */
export class PaneForm<D extends object> implements View {
  private edits: Partial<D> = {}
  private readonly status: StatusLine
  private host: HTMLElement | undefined
  private isLoading = false
  private loadFailure = ''

  constructor(
    private readonly key: PaneKey,
    private readonly title: string,
    private readonly pane: Pane<D>,
  ) {
    this.status = new StatusLine(`set-${key}-status`, () => this.redraw())
  }

  opened(): void {
    if (!this.pane.keepsEdits) this.forget()
    if (this.pane.load) void this.load(this.pane.load)
  }

  private async load(work: () => Promise<void>): Promise<void> {
    this.isLoading = true
    this.loadFailure = ''
    try {
      await work()
    } catch (error) {
      this.loadFailure = messageOf(error)
    }
    this.isLoading = false
    this.redraw()
  }

  forget(): void {
    this.edits = {}
    this.status.clear()
  }

  draw(host: HTMLElement): void {
    if (host !== this.host) validateWhileTyping(host, () => this.errors())
    this.host = host
    const { now: row } = settingsRow
    const failure = settingsRow.failure || this.loadFailure
    if (failure) {
      const readAgain = async () => {
        await readSettingsRow()
        if (this.pane.load) await this.load(this.pane.load)
      }
      const text = `These settings could not be read: ${failure}`
      render(noticeBar({ tone: 'danger', text, action: { label: 'Try again', onPress: busyClick(readAgain) } }), host)
    } else if (!row || this.isLoading) render(placeholderRows('Loading settings…'), host)
    else {
      render(this.form(row), host)
      recheckErrors(host, () => this.errors())
    }
  }

  private form(row: Settings): TemplateResult {
    const draft = this.draftOf(row)
    const error = this.check(draft)['']
    const save = busyClick(() => this.save())
    return html`<div class="pane-fields">${this.pane.draw({ draft, set: (change) => this.set(change) })}</div>
      <div class="pane-save">
        <p id="set-${this.key}-error" class="is-error" role="alert">${error || nothing}</p>
        ${this.status.draw()}
        <button type="button" class="btn btn-primary" id="set-${this.key}-save" @click=${save}>${this.pane.saveLabel}</button>
      </div>`
  }

  private readonly check = (draft: D): Record<string, string> => this.pane.check?.(draft) ?? {}
  private readonly draftOf = (row: Settings, edits = this.edits): D => ({ ...this.pane.read(row), ...edits })

  private errors(): Record<string, string> {
    return settingsRow.now ? this.check(this.draftOf(settingsRow.now)) : {}
  }

  private set(change: Partial<D>): void {
    this.edits = { ...this.edits, ...change }
    this.redraw()
  }

  private redraw(): void {
    if (this.host?.isConnected) this.draw(this.host)
  }

  private async save(): Promise<void> {
    if (!settingsRow.now) return
    const errors = this.errors()
    if (!showErrors(this.host!, errors) || errors['']) return this.status.tell('')

    const sent = this.edits
    let draft: D
    try {
      // A group of choices is written whole: what another Owner chose in it meanwhile has to be there.
      await refreshSettings()
      draft = this.draftOf(settingsRow.now, sent)
      await this.store(draft, settingsRow.now)
    } catch (error) {
      return this.status.tell(`Save failed: ${messageOf(error)}`, true)
    }
    this.edits = changedSince(sent, this.edits)
    this.status.tell(this.pane.stored?.(draft) ?? 'Saved ✓')
    logActivity('settings', 'saved', { ref: this.title }, `${this.title} preferences saved`)
  }

  private async store(draft: D, row: Settings): Promise<void> {
    if (this.pane.store) {
      await this.pane.store(draft)
      return takeColumns(this.pane.columns(draft))
    }
    const columns = changedColumns(this.pane, draft, row)
    if (Object.keys(columns).length) await writeSettings(columns)
  }
}

/** What was typed while a save was on its way is still to be saved. */
function changedSince<D extends object>(sent: Partial<D>, edits: Partial<D>): Partial<D> {
  const isNew = ([key, value]: [string, unknown]) => value !== sent[key as keyof D]
  return Object.fromEntries(Object.entries(edits).filter(isNew)) as Partial<D>
}
