/*
 * Shows owners and managers what each person earns on a job: work times, hourly rate, commission
 * and tips, then who sold it and their share. One card object lives as long as the same job record
 * is shown and keeps the rows read, the values typed and the seller picker across redraws. Drawing
 * starts a read when the job's items changed. Reads and writes wait in one queue, and every write
 * is followed by a new read.
 */
import './job-pay.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { employeeFace, peopleOn, teamChoices } from '../../shared/business/job-view.ts'
import { fmtPay } from '../../shared/business/money.ts'
import { isOwnerOrManager } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed, findEmployee } from '../../shared/business/store.ts'
import { askAgain } from '../../shared/platform/ask-again.ts'
import { InTurn } from '../../shared/platform/in-turn.ts'
import { latest } from '../../shared/platform/latest.ts'
import { isUnanswered, messageOf } from '../../shared/platform/rows.ts'
import { type Commission, jobCommission, saleCommission, tipShares } from '../../shared/rules/pay/pay.ts'
import { payFault } from '../../shared/rules/pay/pay-field.ts'
import { normalRate } from '../../shared/rules/pay/pay-hourly.ts'
import { jobTipTotal, known, payRow, uniq, type WorkedJob } from '../../shared/rules/pay/pay-rows.ts'
import { toCents } from '../../shared/rules/values/cents.ts'
import { listChange } from '../../shared/rules/values/followers.ts'
import { percentText } from '../../shared/rules/values/typed-amount.ts'
import { percentField, rateField, type Typed } from '../../shared/ui/fields/amount-fields.ts'
import * as TovrenaAssignPicker from '../../shared/ui/fields/assign-picker.ts'
import { segmented } from '../../shared/ui/fields/segmented.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { avatar } from '../../shared/ui/lists/avatar.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { ifRefused, setFieldError } from '../../shared/ui/sheet/edit-sheet.ts'
import {
  type JobPayRows,
  type PayColumn,
  payChange,
  problemText,
  readJobPay,
  sellersChange,
  storeOrFind,
  tipModeChange,
} from './job-pay-rows.ts'
import { type Save, sessionFields } from './job-pay-times.ts'

/** What each person earns on one job. Every change is stored at once. */

let shown: JobPayCard | null = null

export function jobPayCard(job: JobRecord): TemplateResult | typeof nothing {
  if (!isOwnerOrManager()) return nothing
  // Compared as objects: another record, even of the same job, gets a new card, without the typed
  // values of the old one.
  if (shown?.job !== job) shown = new JobPayCard(job)
  return shown.draw()
}

export function leaveJobPay(): void {
  // A card that is no longer shown stops its repeated reads and raises no more error messages, as
  // both check this variable.
  shown = null
}

/**
 * The kind decides how a value is typed and checked. A rate is typed in cents and stored in whole
 * units, a commission is a percentage and stored as typed.
 */
const FIELDS = {
  hourly_rate: { label: 'Job hourly rate', kind: 'rate' },
  commission_pct: { label: 'Commission %', kind: 'commission' },
  tip_amount: { label: 'Tip', kind: 'rate' },
  sale_commission_pct: { label: 'Sale commission %', kind: 'commission' },
} as const

const TIP_MODES = [
  { value: 'equal', label: 'Equal' },
  { value: 'custom', label: 'Custom' },
] as const

/**
 * The rows are null until the first read succeeds. The failure text is set only while they are, so
 * rows once read are never replaced by an error.
 */
class JobPayCard {
  private rows: JobPayRows | null = null
  private failed = ''
  private status = ''
  /**
   * The items the last read was started for, compared as an object. It starts unset, which makes
   * the first draw read.
   */
  private readFor: unknown
  /** What stands in a field and is not stored, by the field's id. */
  private readonly typed = new Map<string, Typed>()
  /**
   * Gives each read a way to ask whether a later one has begun.
   */
  private readonly ask = latest()
  /**
   * With a single key, everything on this card waits for everything else.
   */
  private readonly writes = new InTurn<'all'>()
  /**
   * The page element is kept together with its picker, so that the same one can be handed to each
   * draw.
   */
  private sellers: { box: HTMLElement; picker: TovrenaAssignPicker.AssignPickerHandle<string> } | null = null

  constructor(readonly job: JobRecord) {}

  draw(): TemplateResult {
    const { job, rows, failed, status } = this
    // The job was read anew, perhaps because somebody began to work on it.
    if (this.readFor !== job.items) {
      // Noted before the read starts, or each draw while it is under way would start another one.
      this.readFor = job.items
      void this.read()
    }
    return card(
      {
        id: 'jd-pay',
        title: 'Pay',
        level: 3,
        sub: rows && !failed ? 'Only you and Managers see this.' : nothing,
        actions: html`<span class="fld-help" aria-live="polite">${status}</span>`,
      },
      failed
        ? html`<p class="muted" role="alert">Pay could not be loaded: ${failed}</p>
            <button type="button" class="btn" @click=${this.read}>Try again</button>`
        : rows
          ? this.content(rows)
          : html`<p class="muted" role="status">Loading pay…</p>`,
    )
  }

  /**
   * An arrow function, because the button for trying again passes it on without its object.
   */
  private readonly read = async (): Promise<void> => {
    // Taken before waiting in the queue. When a second read starts while the first still waits,
    // the first one's answer is dropped and only the second is shown.
    const isCurrent = this.ask()
    try {
      // What was changed here a moment ago must be in the answer.
      const rows = await this.writes.run('all', () => readJobPay(this.job.id))
      if (!isCurrent()) return
      this.rows = rows
      this.failed = ''
    } catch (error) {
      if (!isCurrent()) return
      // Repeats only while this card is on screen and no newer read has taken over.
      askAgain(error, () => shown === this && isCurrent() && this.read())
      // What was read before stays, with what somebody may be typing there, until it can be read again: a change whose
      // answer got lost may be stored.
      if (this.rows) return
      // Reached only when nothing has been read yet; then the card shows this text and a button.
      this.failed = messageOf(error)
    }
    changed()
  }

  private content(rows: JobPayRows): TemplateResult {
    // Each person must appear once: the length of this list decides whether tips and commission
    // are shared.
    const team = uniq(peopleOn(this.job))
    // The people come from the job record on screen, everything else from the rows just read.
    const job: WorkedJob = { ...rows.job, assigned_employee_ids: team }
    const tips = tipShares(job, rows.tips, team, rows.jobPay)
    const isShared = team.length > 1
    const { calculate_commissions: paysCommissions } = currentPrefs.team
    return html`<div class="stack-4 jpay">
      ${team.length ? nothing : html`<p class="muted">Assign someone to set their pay.</p>`}
      ${team.map((id) => this.person(id, rows, job, team, tips[id] ?? null))}
      ${isShared && paysCommissions ? html`<p class="fld-help" id="jpay-shared">With 2 or more people, commission is only paid once you set each person's %.</p>` : nothing}
      <div class="jpay-tips">
        <h4>Tips</h4>
        <strong>${fmtPay(jobTipTotal(job, rows.tips))}</strong>
        ${isShared ? this.tipChoice(job) : nothing}
      </div>
      ${
        paysCommissions
          ? html`<div>
                <h4>Sold by</h4>
                ${this.sellerPicker(rows)}
              </div>
              ${rows.job.sold_by_ids.map((id) => this.seller(id, rows, job))}`
          : nothing
      }
    </div>`
  }

  /**
   * Draws one assigned person. Somebody may have several sessions on the job, and each gets its
   * own pair of fields.
   */
  private person(id: string, rows: JobPayRows, job: WorkedJob, team: string[], tip: number | null): TemplateResult {
    const sessions = rows.sessions.filter((session) => session.employee_id === id)
    // Holds everybody on the team plus the sessions of those people. Sessions of somebody no
    // longer assigned are left out.
    const worked = [...team, ...rows.sessions.filter(({ employee_id }) => team.includes(employee_id))]
    const isAlone = team.length === 1
    const { calculate_commissions: paysCommissions } = currentPrefs.team
    // Runs the same calculation with other pay rows, so that the results below can be compared.
    const commissionWith = (set: Parameters<typeof jobCommission>[3]) =>
      jobCommission(job, rows.lines, worked, set, rows.usual, id)
    const commission = commissionWith(rows.jobPay)
    // Without any pay rows for this job, this is what applies when the field stays blank.
    const usual = commissionWith([])
    // Tries the usual percentage as if it had been typed for this job. If that gives 30 but the
    // usual amount is 20, the percentage does not fit all of the job, and the help text must not
    // name it.
    const typed = commissionWith([{ job_id: job.id, employee_id: id, commission_pct: usual.pct }])
    // Points to the shared hint only under the conditions in which content() draws it; otherwise
    // it would name an element that is not there.
    return html`<section class="jpay-person" aria-label=${nameOf(id)} aria-describedby=${isAlone || !paysCommissions ? nothing : 'jpay-shared'}>
      ${person(id)}
      ${
        sessions.length
          ? sessions.map((session) => sessionFields(session, this.save))
          : html`<p class="muted">No time on this job yet. It starts when the job is In Progress.</p>`
      }
      <div class="jpay-fields">
        ${this.field(id, 'hourly_rate', rows, rateHelp(rows, id))}
        ${
          paysCommissions
            ? this.field(
                id,
                'commission_pct',
                rows,
                isAlone ? usualHelp(usual, typed.amount === usual.amount) : undefined,
              )
            : nothing
        }
        ${!isAlone && job.tip_mode === 'custom' ? this.field(id, 'tip_amount', rows) : nothing}
      </div>
      <dl class="jpay-amounts">
        ${paysCommissions ? html`<div><dt>Commission</dt><dd>${commissionText(commission)}</dd></div>` : nothing}
        <div><dt>Tip</dt><dd>${amountText(tip)}</dd></div>
      </dl>
    </section>`
  }

  /**
   * Sellers need not be on the team, so they get a section of their own. Somebody who is both has
   * no clash of field ids, because the column is part of the id.
   */
  private seller(id: string, rows: JobPayRows, job: WorkedJob): TemplateResult {
    return html`<section class="jpay-person" aria-label="${nameOf(id)}, sale">
      ${person(id)}
      <div class="jpay-fields">${this.field(id, 'sale_commission_pct', rows)}</div>
      <dl class="jpay-amounts">
        <div><dt>Sale commission</dt><dd>${amountText(saleCommission(job, rows.lines, rows.jobPay, id))}</dd></div>
      </dl>
    </section>`
  }

  private field(
    employeeId: string,
    column: PayColumn,
    { jobPay }: JobPayRows,
    help?: string | TemplateResult,
  ): TemplateResult {
    const { label, kind } = FIELDS[column]
    const id = `jpay-${column}-${employeeId}`
    // Null here stands for a value that is not set, which the field shows as blank.
    const stored = known(payRow(jobPay, this.job.id, employeeId)?.[column])
    const onInput = (value: Typed) => this.typed.set(id, value)
    const shared = { id, label, help, placeholder: 'Not set', onInput }
    // Undefined means untouched, so the stored value shows. Null means emptied and wins over it,
    // or a cleared field would fill up again at the next draw.
    const typed = this.typed.get(id)
    const save = ({ target }: Event) => this.savePay(target as HTMLInputElement, employeeId, column)
    // A stored rate of 25.5 goes into the field as 2550 cents, while null and 0 pass through
    // unchanged.
    return html`<div @change=${save} @focusout=${ifRefused(save)}>
      ${
        kind === 'rate'
          ? rateField({ ...shared, cents: typed === undefined ? stored && toCents(stored) : typed })
          : percentField({ ...shared, percent: typed === undefined ? stored : typed })
      }
    </div>`
  }

  private async savePay(input: HTMLInputElement, employeeId: string, column: PayColumn): Promise<void> {
    const typed = this.typed.get(input.id)
    // Nothing is waiting to be stored for this field, for example because an earlier event already
    // did it.
    if (typed === undefined) return
    const { kind } = FIELDS[column]
    // Turns cents back into the stored unit: 2550 becomes 25.5. Null stays null and clears the
    // value.
    const value = typed !== null && kind === 'rate' ? typed / 100 : typed
    const fault = payFault(kind, value)
    setFieldError(input, fault)
    // The typed value is kept, so the next draw still shows what has to be corrected.
    if (fault) return
    const problem = await this.save(payChange(this.job.id, employeeId, column, value), (rows) => {
      // The first value for a person has no row yet, so one is made up with just the two ids.
      const row = payRow(rows.jobPay, this.job.id, employeeId) ?? { job_id: this.job.id, employee_id: employeeId }
      // Takes out the old row by identity and adds a copy with the new value. A row made up above
      // removes nothing and is simply added.
      rows.jobPay = [...rows.jobPay.filter((other) => other !== row), { ...row, [column]: value }]
      // What was typed meanwhile is stored by its own change.
      if (this.typed.get(input.id) === typed) this.typed.delete(input.id)
    })
    // After a failure the typed value is still remembered, so it stays in the field next to this
    // text.
    if (problem) setFieldError(input, problem)
  }

  private tipChoice(job: WorkedJob): TemplateResult {
    const choose = (tip_mode: string) =>
      this.save(tipModeChange(this.job.id, tip_mode), (rows) => {
        // Copied rather than altered, and only after the choice was stored.
        rows.job = { ...rows.job, tip_mode }
      })
    // Before anybody has chosen, no segment matches, so none is marked and the hint below is
    // shown.
    return html`${segmented({
      label: 'Split tips',
      segments: TIP_MODES,
      value: TIP_MODES.find(({ value }) => value === job.tip_mode)?.value,
      onPick: choose,
    })}
    ${job.tip_mode ? nothing : html`<p class="fld-help">Choose how to split the tips. Until then each share is not set.</p>`}`
  }

  /** Outlives redraws, so that its list stays open while people are chosen. */
  private sellerPicker({ job }: JobPayRows): HTMLElement {
    // Made at the first draw that needs it and then kept for the life of the card.
    this.sellers ??= this.mountSellers()
    const { box, picker } = this.sellers
    // While a choice is on its way the picker is ahead of what is stored.
    if (!this.writes.isBusy('all') && picker.get().join() !== job.sold_by_ids.join()) picker.set(job.sold_by_ids)
    // Handing lit the same element again leaves it in place, with its open list.
    return box
  }

  private mountSellers() {
    const box = document.createElement('div')
    const picker = TovrenaAssignPicker.mount(box, {
      idp: 'jpay-sellers',
      ...teamChoices(),
      emptyLabel: 'Choose who sold this job',
      moreLabel: 'Add another seller',
      // Gets the list before and after the pick; only their difference is sent.
      onChange: async (sold_by_ids, before) => {
        const problem = await this.save(sellersChange(this.job.id, listChange(before, sold_by_ids)), (rows) => {
          rows.job = { ...rows.job, sold_by_ids }
        })
        // Tells the picker whether its choice was stored.
        return !problem
      },
    })
    return { box, picker }
  }

  /** Later changes wait, so that the last one counts. */
  private readonly save: Save = async (change, take, failed) => {
    this.say('Saving…')
    try {
      // If the answer gets lost, storeOrFind reads the rows directly. Through this card's own read
      // it would wait for the very turn it is holding.
      await this.writes.run('all', () => storeOrFind(this.job.id, change))
      // Done before the status changes, since that redraws the card: the new value shows at once,
      // without waiting for the read that follows.
      if (this.rows) take(this.rows)
      this.say('Saved')
      // An empty text is the sign for success that the callers test for.
      return ''
    } catch (error) {
      const text = problemText(error, failed)
      // The person may have left the job while the change was on its way.
      if (shown === this) showToast(text, 'error')
      this.say('')
      // This text ends up at the field. A refusal stays short there, as the message already gives
      // the reason; a lost answer is spelled out.
      return isUnanswered(error) ? text : 'Not saved'
    } finally {
      // A colleague may have changed something, too, or only the answer was lost.
      void this.read()
    }
  }

  private say(status: string): void {
    // Set before the redraw, which puts it into the card's live region to be read aloud.
    this.status = status
    changed()
  }
}

function nameOf(id: string): string {
  const employee = findEmployee(id)
  // Pay rows and sellers may name somebody who can no longer be found; they still need a name on
  // screen.
  return employee ? employeeFace(employee).name : 'Former team member'
}

function person(id: string): TemplateResult {
  const employee = findEmployee(id)
  return html`<h4 class="line jpay-name">${employee ? avatar(employeeFace(employee)) : nothing}${nameOf(id)}</h4>`
}

function rateHelp({ sessions, usual }: JobPayRows, id: string): string | TemplateResult {
  const rate = normalRate(sessions, usual, id)
  // Only null counts as not set. A rate of 0 is shown as an amount.
  return rate === null ? 'No normal rate set.' : html`Normal: ${fmtPay(rate)}/h. Blank uses it.`
}

/** A percentage that only some of the services have is not the job's. */
function usualHelp({ pct, amount }: Commission, isOfAll: boolean): string | undefined {
  // With 10 percent that fits the whole job it reads "Usual: 10%".
  if (pct !== null && isOfAll) return `Usual: ${percentText(pct)}%. Blank uses it.`
  // An amount without such a percentage gives the text about services, and no amount gives no help
  // at all.
  return amount === null ? undefined : 'Usual: by service. Blank uses it.'
}

const NOT_SET = html`<span class="muted">Not set</span>`

/**
 * Zero is a real amount and is written out; only null reads as not set.
 */
const amountText = (amount: number | null) => (amount === null ? NOT_SET : fmtPay(amount))

/**
 * The percentage follows only when there is an amount as well, so it never stands beside "Not
 * set".
 */
const commissionText = ({ amount, pct }: Commission) =>
  html`${amountText(amount)}${amount === null || pct === null ? nothing : html` <small>${percentText(pct)}%</small>`}`
