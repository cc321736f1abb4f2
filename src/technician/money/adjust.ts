/*
 * Holds what is changed about a job's price while money is being collected: another service,
 * additional charges and a typed total. The fields write into this object and, where an amount is
 * affected, call onChange so that the owner can work out the sum again. amountFor gives the amount
 * to collect, and chargesOn expresses the same changes as lines with ids for a receipt or an
 * invoice. Both first reckon without the lines that this sheet may already have put on the job, or
 * these would count twice. Fields hold cents, while lines and totals are in dollars.
 */
import { html, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { catalog } from '../../shared/business/store.ts'
import type { SignedReceipt } from '../../shared/money/money-calls.ts'
import { APP_CONFIG, type ConfigService } from '../../shared/platform/config.ts'
import { legacyName, packageLabel } from '../../shared/rules/catalog/catalog-names.ts'
import { inEffect } from '../../shared/rules/catalog/price.ts'
import { noCharge, withCharges, withdrawn } from '../../shared/rules/money/asked.ts'
import { amountToCollect, bookedPrice, collectSummary } from '../../shared/rules/money/collect.ts'
import { balanceDue } from '../../shared/rules/money/job-balance.ts'
import { num, round2 } from '../../shared/rules/values/cents.ts'
import { amountProblem } from '../../shared/rules/values/limits.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { moneyField } from '../../shared/ui/fields/amount-fields.ts'
import { collapsible } from '../../shared/ui/lists/collapsible.ts'
import { removes } from '../../shared/ui/lists/removes.ts'
import { totalsBlock } from '../../shared/ui/lists/totals.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { field } from '../../shared/ui/sheet/edit-sheet.ts'
import { formatCurrency } from '../format.ts'

/** What a charge without a description is called. */
const ADDED = 'Additional charge'

/**
 * What turned out otherwise on site. It never changes the job's price: what it adds stands on the job beside that, as soon as
 * an invoice or a receipt names it.
 */
export class Adjustments {
  /**
   * Undefined means that the job keeps its original service.
   */
  private service: ConfigService | undefined
  private charges: { id: string; description: string; cents: number | null }[] = []
  /** Ids of charges: an invoice that was sent meanwhile may have put them on the job. */
  private readonly removed: string[] = []
  private override: number | null = null
  /**
   * Made once per sheet, so that repeated calls of chargesOn name the service line and the
   * override line by the same ids.
   */
  private readonly ofService = newId()
  private readonly ofOverride = newId()

  constructor(private readonly onChange: () => void) {}

  /** What can't be read would otherwise count as nothing. */
  get problems(): Record<string, string> {
    // The keys have to equal the ids of the amount fields in line(), which are numbered by
    // position and not by the charge's id.
    const ofCharges = this.charges.map(({ cents }, at) => [`cp-charge-amount-${at}`, amountProblem(cents)])
    return { ...Object.fromEntries(ofCharges), 'cp-override': amountProblem(this.override) }
  }

  amountFor(job: JobRecord): number {
    return amountToCollect(this.without(job), this.sheet)
  }

  get serviceId(): string | null {
    return (this.service?.id as string | undefined) ?? null
  }

  /** For invoices and receipts: all that the customer is asked for beyond the job's own price. */
  chargesOn(job: JobRecord | undefined): SignedReceipt['adjustments'] {
    const named = this.named(job)
    // Without the job there is no booked price or balance to compare with, so only the typed
    // charges are left.
    if (!job) return named
    // What the job would owe with the named charges alone. The noCharge entries cover the ids that
    // this sheet has used, removed ones included.
    const known = balanceDue(withCharges(job, [...named, ...this.ids.map(noCharge)]))
    // The gap up to the amount to collect becomes a line of its own: if the job with its named
    // charges owes $120 and $150 is to be collected, it is $30. A total below what is owed adds no
    // line.
    const asked = [...named, ...charge(this.ofOverride, ADDED, this.amountFor(job) - known)]
    // Gets the ids ever used here along with the lines still asked, so that a charge given up
    // since can be taken back from a job that already carries it.
    return [...asked, ...withdrawn(job, this.ids, asked)]
  }

  private named(job: JobRecord | undefined): SignedReceipt['adjustments'] {
    const { service } = this
    // A row left blank is no charge. Either a description or an amount is enough to keep it.
    const charges = this.charges.filter(({ description, cents }) => description.trim() || cents)
    // Only the difference to the booked price is named: a $150 service on a job booked at $120
    // gives $30, and a cheaper service gives no line.
    return [
      ...(job && service ? charge(this.ofService, nameOf(service), priceOf(service) - bookedPrice(job)) : []),
      ...charges.map(({ id, description, cents }) => ({
        id,
        description: description.trim() || ADDED,
        amount: num(cents) / 100,
        type: 'fee' as const,
      })),
    ]
  }

  /** Under which this sheet names charges, or did. */
  private get ids(): string[] {
    return [this.ofService, this.ofOverride, ...this.charges.map(({ id }) => id), ...this.removed]
  }

  /** An invoice that was sent from here has put them on the job already. */
  private without(job: JobRecord): JobRecord {
    return withCharges(job, this.ids.map(noCharge))
  }

  /**
   * The charges are keyed by id, so that the inputs stay with their own charge when one above them
   * is removed. The typed total comes last, below the summary that it replaces.
   */
  draw(job: JobRecord): TemplateResult {
    return collapsible(
      { label: 'Adjust Service & Total' },
      html`<div class="stack-3">
        ${field({
          id: 'cp-service',
          label: 'Service Performed',
          value: String(this.service?.id ?? ''),
          options: [['', '— Keep original service —'], ...APP_CONFIG.services.map(choiceOf)],
          onInput: (id) => {
            this.service = APP_CONFIG.services.find((one) => String(one.id) === id)
            this.onChange()
          },
        })}
        <h3 class="fld-label">Additional Charges</h3>
        ${repeat(
          this.charges,
          ({ id }) => id,
          (_, at) => this.line(at),
        )}
        <button type="button" class="btn" @click=${() => this.add()}>${icon('plus')}Add Charge</button>
        ${this.summary(job)}
        ${moneyField({
          id: 'cp-override',
          label: 'Override Total',
          optional: true,
          placeholder: 'Leave blank to use total above',
          cents: this.override,
          onInput: (cents) => {
            this.override = cents
            this.onChange()
          },
        })}
      </div>`,
    )
  }

  /**
   * The form that the collecting rules take, in dollars: 1250 cents become 12.5. A null
   * servicePrice stands for the original service.
   */
  private get sheet() {
    return {
      servicePrice: this.service ? priceOf(this.service) : null,
      charges: this.charges.map(({ cents }) => ({ amount: num(cents) / 100 })),
      override: num(this.override) / 100,
    }
  }

  private summary(job: JobRecord): TemplateResult {
    // Uses the same job and sheet as amountFor, so that the total shown here and the amount asked
    // come from the same input.
    const { base, addons, charges, difference, total } = collectSummary(this.without(job), this.sheet)
    const rows = [
      { kind: 'subtotal', label: 'Base Price', amount: base },
      { kind: 'addons', label: 'Add-ons', amount: addons },
      { kind: 'fee', label: 'Additional Charges', amount: charges },
      { kind: 'paid', label: 'Fees, discounts, tax and payments', amount: difference },
      { kind: 'total', label: 'TOTAL TO COLLECT', amount: total },
    ]
    // Add-ons and the difference are left out at zero; base price, additional charges and total
    // stay even then.
    return totalsBlock(
      rows.filter(({ kind, amount }) => amount || !['addons', 'paid'].includes(kind)),
      { fmt: formatCurrency, tells: true },
    )
  }

  private add(): void {
    this.charges.push({ id: newId(), description: '', cents: null })
    this.onChange()
    // The new field exists only after a redraw, so onChange has to come first. If it isn't drawn
    // by then, the focus stays where it is.
    document.getElementById(`cp-charge-${this.charges.length - 1}`)?.focus()
  }

  private line(at: number): TemplateResult {
    // The handlers below write into this object directly. A typed description doesn't call
    // onChange, as no amount depends on it. Removing the charge remembers its id before onChange
    // runs, so that the next calculation already knows it.
    const charge = this.charges[at]!
    return html`<div class="cp-charge">
      ${field({
        id: `cp-charge-${at}`,
        label: 'Description',
        value: charge.description,
        attrs: { maxlength: 200, autocomplete: 'off' },
        onInput: (typed) => {
          charge.description = typed
        },
      })}
      ${moneyField({
        id: `cp-charge-amount-${at}`,
        label: 'Amount',
        cents: charge.cents,
        onInput: (cents) => {
          charge.cents = cents
          this.onChange()
        },
      })}
      <button
        type="button"
        class="btn btn-icon"
        aria-label="Remove ${charge.description || 'fee'}"
        @click=${removes(charge.description || 'Fee', () => {
          this.charges.splice(at, 1)
          this.removed.push(charge.id)
          this.onChange()
        })}
      >
        ${icon('x')}
      </button>
    </div>`
  }
}

/**
 * Rounded before the comparison, so that a remainder such as 0.001 from subtracting dollars makes
 * no line. Zero and negative amounts give an empty list, which callers can spread.
 */
const charge = (id: string, description: string, amount: number): SignedReceipt['adjustments'] =>
  round2(amount) > 0 ? [{ id, description, amount: round2(amount), type: 'fee' }] : []

/**
 * The option's text and the difference charged both take the price from here, so they can't
 * disagree.
 */
const priceOf = (service: ConfigService) => num(inEffect(service).price)

function choiceOf(service: ConfigService): [string, string] {
  return [String(service.id), `${nameOf(service)} (${formatCurrency(priceOf(service))})`]
}

function nameOf({ category, package: name, vehicle_type: type }: ConfigService): string {
  const group = catalog.index.get(category ?? '')?.label ?? legacyName(category)
  // Empty parts fall away, and a package that reads the same as its group is named once.
  return [...new Set([group, packageLabel(name ?? ''), type])].filter(Boolean).join(' — ')
}
