/*
 * Reads a person's reported pay and draws it as a list of weeks, of which at most one is unfolded.
 * Mounting creates a page object that takes the place of the one before, and a later re-read goes
 * to that newest one. Loading reads the rows, keeps them in `reports` and draws the whole element
 * again from them and from `open`; folding a week only redraws. When a read fails, sheets that are
 * already drawn stay.
 */
import './my-pay.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { askAgain } from '../../shared/platform/ask-again.ts'
import type { Db } from '../../shared/platform/client.ts'
import { latest } from '../../shared/platform/latest.ts'
import { rowsOf } from '../../shared/platform/rows.ts'
import type { Day } from '../../shared/rules/time/days.ts'
import { rememberOpener } from '../../shared/ui/layers/opener.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import {
  amountText,
  type PayReport,
  type PayWeek,
  payLines,
  payWeeks,
  reportedText,
  type SheetLine,
  timeLines,
} from './pay-weeks.ts'

export interface MyPayContext {
  db: Db
  /** Empty for an account that belongs to nobody in the team. */
  employeeId: string
  money: (amount: number) => string
  /** The business's day. */
  today: () => Day
  tz: string
}

/**
 * A limit on rows; with the newest first, it is the oldest that are left out.
 */
const MAX_WEEKS = 26

/**
 * Shared by the whole module and not held per page, so a read for a newly mounted page also
 * outdates one still running for the page before.
 */
const question = latest()
/**
 * Null until the first mount; a re-read before that does nothing.
 */
let shown: MyPay | null = null

/** A person's own pay sheets as they were reported to them. Settles once they are drawn. */
export async function mount(element: HTMLElement, context: MyPayContext): Promise<void> {
  shown = new MyPay(element, context)
  await shown.load()
}

/** After something was reported, or taken back. */
export const readAgain = () => shown?.load()

class MyPay {
  private reports: PayReport[] = []
  /** The start of the unfolded week; empty once the person folded it. */
  private open: Day | null = null

  constructor(
    private readonly element: HTMLElement,
    private readonly context: MyPayContext,
  ) {}

  readonly load = async (): Promise<void> => {
    // The read filters by employee id, so an account without one ends here and asks nothing.
    if (!this.context.employeeId) {
      this.show(alert("Your account isn't linked to a team member yet. Ask your manager."))
      return
    }
    // Only while there are no reports: a re-read leaves the sheets visible instead of replacing
    // them with the loading line.
    if (!this.reports.length) this.show(html`<p class="loading" role="status">Loading your pay…</p>`)
    await this.take()
  }

  private async take(): Promise<void> {
    // Taken before the read starts. An answer that arrives after a newer question was asked is
    // dropped, whether it succeeded or failed.
    const isCurrent = question()
    try {
      const reports = await this.read()
      if (!isCurrent()) return
      this.reports = reports
      // Only null is replaced. The first answer with reports unfolds the newest week, while the
      // empty string of a week that the person folded survives every re-read.
      this.open ??= reports[0]?.week_start ?? null
      this.draw()
    } catch (error) {
      console.error('[my pay]', error)
      if (!isCurrent()) return
      // Checked once more when the repeat runs, since a newer question may have been asked by
      // then.
      askAgain(error, () => isCurrent() && this.take())
      const again = { label: 'Try again', onPress: this.tryAgain }
      // With reports on the page the failure is only logged and tried again; the alert would
      // replace the sheets.
      if (!this.reports.length) this.show(alert("Couldn't load your pay. Check your connection and try again.", again))
    }
  }

  private readonly tryAgain = async (): Promise<void> => {
    // Remembered before loading, because the loading line replaces the button that was pressed and
    // focus then falls to the body. It is given back only if it is still there, so a person who
    // has moved on is not pulled away.
    const goOn = rememberOpener()
    await this.load()
    if (document.activeElement === document.body) goOn()
  }

  private async read(): Promise<PayReport[]> {
    const { db, employeeId } = this.context
    const reports = db.from('pay_reports').select('week_start,data,version,reported_at').eq('employee_id', employeeId)
    const rows = rowsOf(await reports.order('week_start', { ascending: false }).limit(MAX_WEEKS))
    // The start is cut to its first ten characters, the plain day, because `week` compares it as
    // text with `open`. Missing data becomes an empty object, so reading its fields gives
    // undefined instead of throwing.
    return rows.map((row) => ({
      ...row,
      week_start: row.week_start.slice(0, 10),
      data: (row.data ?? {}) as PayReport['data'],
    }))
  }

  private show(content: TemplateResult): void {
    render(content, this.element)
  }

  private draw(): void {
    this.show(
      html`<p class="muted mp-intro">Your pay for each week (Monday–Sunday) shows here once your manager reports it.</p>
        <div class="lists-grid">${payWeeks(this.reports, this.context.today()).map((week) => this.week(week))}</div>`,
    )
  }

  private week({ start, range, name, report }: PayWeek): TemplateResult {
    const title = html`<span class="row-main">
      <span class="row-title">${range}</span> ${name ? html`<span class="row-sub">${name}</span>` : nothing}
    </span>`
    // Without a report there is nothing to unfold, so the row is no button.
    if (!report) return html`<div class="row">${title}<span class="row-tail muted">Not reported yet</span></div>`
    const isOpen = this.open === start
    const toggle = () => {
      // One start is held for the whole list, so unfolding a week folds the other. Folding stores
      // an empty string and not null, which would let the next read unfold the newest week again.
      this.open = isOpen ? '' : start
      this.draw()
    }
    // The sheet's container is there even when folded, so that `aria-controls` points at
    // something; its content is built only when open.
    return html`<div>
      <button type="button" class="row mp-head" aria-expanded=${isOpen} aria-controls="mp-${start}" @click=${toggle}>
        ${title}
        <span class="row-tail">
          <strong class="num">${amountText(report.data.total, this.context.money)}</strong>
          ${icon(isOpen ? 'chev' : 'chevr', 'sm')}
        </span>
      </button>
      <div id="mp-${start}" class="mp-sheet" ?hidden=${!isOpen}>${isOpen ? this.sheet(report) : nothing}</div>
    </div>`
  }

  private sheet(report: PayReport): TemplateResult {
    const { data } = report
    const { money, tz } = this.context
    // Names of what has no amount yet. If there are any, the total carries a note and the list
    // follows below; otherwise both are left out.
    const notSet = data.not_set ?? []
    const total = {
      label: 'Total',
      value: amountText(data.total, money),
      note: notSet.length ? '+ what is not set yet' : undefined,
    }
    return html`<dl class="mp-lines mp-total">${line(total)}</dl>
      ${group('Pay', payLines(data, money))} ${group('Time', timeLines(data, money))}
      ${
        notSet.length
          ? html`<h2>Not set</h2>
              <ul>
                ${notSet.map((name) => html`<li>${name}</li>`)}
              </ul>
              <p>Not counted in the total until your manager sets it.</p>`
          : nothing
      }
      <p class="muted small mp-foot">${reportedText(report, tz)}</p>`
  }
}

/**
 * Without a button the message stands alone, as for an account that trying again would not help.
 */
const alert = (title: string, button?: { label: string; onPress: () => unknown }) =>
  html`<div role="alert">${emptyState({ icon: 'warn', title, button })}</div>`

const group = (title: string, lines: readonly SheetLine[]) =>
  html`<h2>${title}</h2>
    <dl class="mp-lines">${lines.map(line)}</dl>`

/**
 * Used for the total as well as for both groups, so they share one layout; an empty note leaves no
 * element behind.
 */
const line = ({ label, value, note }: SheetLine) =>
  html`<div class="sum-line">
    <dt>${label}${note ? html` <small class="muted small">${note}</small>` : nothing}</dt>
    <dd class="num">${value}</dd>
  </div>`
