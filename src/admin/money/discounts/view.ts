/*
 * Shows the discounts page with its two tabs, one for automatic discounts and one for codes. Both
 * tabs draw from the same loaded rows in discounts, and list holds which tab is open and how much
 * of it is shown. Each draw goes from view to entries to one row per discount, and rows open the
 * form that fits them. Opening the page starts at the top and begins a first read.
 */
import { unseen } from '../../../shared/business/unseen.ts'
import './discounts.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { customerName } from '../../../shared/business/customers.ts'
import { formatListDate } from '../../../shared/business/formats.ts'
import { fmt } from '../../../shared/business/money.ts'
import { type CodeStatus, codeStatus, formatValue, ruleStatus } from '../../../shared/rules/money/discount.ts'
import { dateOfDay } from '../../../shared/rules/time/days.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'
import { counted } from '../../../shared/rules/values/text.ts'
import { copyButton } from '../../../shared/ui/layers/copy-button.ts'
import { badge, type Tone } from '../../../shared/ui/lists/badge.ts'
import { emptyState } from '../../../shared/ui/lists/empty-state.ts'
import { placeholderRows } from '../../../shared/ui/lists/placeholder.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { stepped } from '../../../shared/ui/lists/stepped.ts'
import { tabs } from '../../../shared/ui/lists/tabs.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { pageHead } from '../../../shared/ui/page/page-head.ts'
import { ListChoice } from '../../core/lists/list-choice.ts'
import { ownJobsNotice } from '../../core/own-jobs.ts'
import type { View } from '../../core/views.ts'
import { openCodeForm } from './code-form.ts'
import { type Code, type Discount, discounts, type Given } from './discounts.ts'
import { discountMenu } from './menu.ts'
import { openRuleForm } from './rule-form.ts'

/** What customers pay less by themselves, and the codes that they type. */
export const discountsView: View = {
  draw: (host) => render(view(), host),
  opened: () => {
    list.toTop()
    void discounts.readFirst()
  },
  // Jobs say what a discount gave so far.
  follows: { kinds: ['discounts', 'jobs', 'customers'], readAgain: discounts.readAgain },
}

/**
 * Holds what differs between the tabs in texts and in the form that New opens. The keys double as
 * the tab values, so a renamed key has to be renamed in the tabs below and in the filter of
 * entries too.
 */
const TABS = {
  rules: {
    label: 'Discounts',
    intro:
      'Applied automatically to every new job of the customers on the list, or anyone with an email from these domains.',
    none: {
      title: 'No discounts yet.',
      hint: 'Create one for loyal customers or a company you have an agreement with.',
    },
    create: openRuleForm,
  },
  codes: {
    label: 'Codes',
    intro:
      'Customers type a code when they book online or pay an invoice. Group codes are for everyone; individual codes belong to one customer.',
    none: { title: 'No codes yet.', hint: 'Create one for a promotion, a holiday or a gift for a customer.' },
    create: openCodeForm,
  },
}

/** A campaign may have a code for each customer. */
const list = new ListChoice(30, { tab: 'rules' as keyof typeof TABS })

/**
 * The status of an automatic discount is looked up here as well, so both kinds of row share one
 * set of colours.
 */
const TONES: Record<CodeStatus, Tone> = {
  Active: 'ok',
  Scheduled: 'accent',
  Expired: 'danger',
  'Used up': 'danger',
  Inactive: 'neutral',
}

function view(): TemplateResult {
  const { label, intro, create } = TABS[list.now.tab]
  // The button calls create through a function without arguments. Passed directly, it would
  // receive the click event, and the form would take that for a stored discount to edit.
  return html`${pageHead({
    title: 'Discounts',
    actions: html`<button type="button" class="btn" id="dc-new" @click=${() => create()}>
      ${icon('plus')}New
    </button>`,
    filters: tabs({
      label: 'Discounts',
      panel: 'dc-panel',
      value: list.now.tab,
      tabs: [
        { value: 'rules', label: TABS.rules.label },
        { value: 'codes', label: TABS.codes.label },
      ],
      onPick: (tab) => list.change({ tab }),
    }),
  })}
    <div id="dc-panel" role="tabpanel" aria-label=${label}>
      <p class="dc-intro">${intro}</p>
      ${ownJobsNotice()}
      ${entries()}
    </div>`
}

function entries(): TemplateResult {
  const { tab } = list.now
  const { label, none } = TABS[tab]
  // A discount that is for codes only but has no code appears in neither tab.
  const found = discounts.rows.filter(({ is_code_only, code }) => (tab === 'rules' ? !is_code_only : code))
  // Rows already loaded are shown before loading or failure is looked at, so reading again does
  // not blank the page, and a failed read leaves the old rows standing.
  if (found.length) {
    return html`<div ${stepped(label)}>${rows(list.first(found).map(discountRow))}</div>
      ${list.more(found.length, label.toLowerCase())}`
  }
  // The order matters: the hint to create a first discount appears only when nothing is loading
  // and the read did not fail. Otherwise a lost connection would look like an empty list.
  if (discounts.loading) return placeholderRows('Loading discounts…')
  if (!discounts.failed) return emptyState({ icon: 'discount', ...none })
  return emptyState({
    icon: 'warn',
    title: 'Could not load discounts.',
    hint: 'Check your connection and try again.',
    button: { label: 'Try again', onPress: discounts.readFirst },
  })
}

/**
 * The code itself decides the kind of row, not the open tab.
 */
const discountRow = (discount: Discount) => (discount.code ? codeRow(discount, discount.code) : ruleRow(discount))

function ruleRow(rule: Discount): TemplateResult {
  const status = ruleStatus(rule, TovrenaTZ.businessDay())
  return row({
    title: rule.name,
    sub: html`${whoGets(rule)}${given(rule.given, ({ jobs }) => counted(jobs, 'job'))}`,
    end: html`<strong>${formatValue(rule)}</strong>${badge(status, TONES[status])}`,
    group: rule.name,
    onOpen: () => openRuleForm(rule),
    actions: discountMenu(rule, rule.name, () => openRuleForm(rule)),
  })
}

function whoGets({ customers, domains }: Discount): string {
  const count = customers.length ? counted(customers.length, 'customer') : ''
  const companies = domains.map((domain) => `@${domain}`).join(', ')
  // With neither customers nor domains, the text from unseen comes first, and 'No customers yet'
  // is used only where that is empty.
  return [count, companies].filter(Boolean).join(' · ') || unseen('customers') || 'No customers yet'
}

/** What it gave so far, in a line of its own. */
const given = (known: Given | null, count: (given: Given) => string) =>
  known ? html`<br />${count(known)} · ${fmt(known.total)}` : nothing

function codeRow(discount: Discount, code: Code): TemplateResult {
  // Where it is not known what the discount gave, the status is worked out with 0 uses, while the
  // line about uses is left out of the row altogether.
  const status = codeStatus(code, discount, discount.given?.uses ?? 0, TovrenaTZ.businessDay())
  const until = dateOfDay(discount.valid_until)
  // A code without a last day says so, rather than leaving a gap. The name of a customer is shown
  // only for an individual code.
  const about = [
    code.scope === 'individual' ? `Individual · ${customerName(code.customers ?? undefined)}` : 'Group',
    until ? `Until ${formatListDate(until)}` : 'No end date',
  ]
  // Three uses of a code with a limit of 40 read '3 / 40 used'; without a limit they read '3 / ∞
  // used'.
  return row({
    title: html`<code>${code.code}</code>`,
    sub: html`${about.join(' · ')}${given(discount.given, ({ uses }) => `${uses} / ${code.max_uses ?? '∞'} used`)}`,
    end: html`<strong>${formatValue(discount)}</strong>${badge(status, TONES[status])}`,
    group: code.code,
    // The form gets the whole discount, not just the code, because value, services and days are
    // held by the discount.
    onOpen: () => openCodeForm(discount),
    actions: html`${copyButton(code.code, 'code', `Code ${code.code} copied`, code.code)}
    ${discountMenu(discount, code.code, () => openCodeForm(discount))}`,
  })
}
