/*
 * Draws the customers who can get a campaign, with a search, a stage filter and a box to tick them
 * all. The search and the filter live in `listed`, the ticks in `draft.ticked`, apart from each
 * other: narrowing the list never unticks anybody. Every tick goes through tick(), which redraws
 * the page so that the count on the send button follows.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isPartMissing } from '../../shared/business/part-missing.ts'
import { JOBS } from '../../shared/business/store.ts'
import { unseen } from '../../shared/business/unseen.ts'
import { filterCustomers, type Stage } from '../../shared/rules/lists/lists.ts'
import { formatPhoneUS } from '../../shared/rules/values/phone.ts'
import { searchField } from '../../shared/ui/fields/search-field.ts'
import { tickBox } from '../../shared/ui/fields/tick-box.ts'
import { filters } from '../../shared/ui/lists/filters.ts'
import { ListChoice } from '../core/lists/list-choice.ts'
import { STAGE_LABEL } from '../core/lists/stage-badge.ts'
import { knownStages } from '../core/own-jobs.ts'
import { redraw } from '../core/views.ts'
import { chosenRecipients, customersCount, draft } from './campaign-draft.ts'
import { lists, type Recipient } from './campaign-lists.ts'

/**
 * Kept outside the function because recipientList runs again at each redraw, and the search and
 * stage have to outlast that.
 */
export const listed = new ListChoice(50, { stage: 'all' as Stage | 'all', query: '' })

/**
 * Lets the person tick customers, one by one or a whole group at once. Who of them is reached, the server decides:
 * backend/functions/send-campaign.ts.
 */
export function recipientList(recipients: readonly Recipient[]): TemplateResult {
  const { unreachable } = lists
  const leftOut = unreachable
    ? html`<p class="fld-help">
        ${customersCount(unreachable)} agreed, but ${unreachable === 1 ? 'has' : 'have'} no US or Canadian number to text.
      </p>`
    : nothing
  // An empty list has three causes, tried in this order: customers agreed but none has a number to
  // text, the customers can't be seen, or nobody has agreed yet.
  if (!recipients.length) {
    if (unreachable) return leftOut as TemplateResult
    if (unseen('customers')) return html`<p class="fld-help">${unseen('customers')}</p>`
    return html`<p class="fld-help">
      No customers have agreed to offers by text yet. They can say yes when they book online, or you can turn on “SMS
      marketing” on a customer who asked for it.
    </p>`
  }
  // Most stages follow from the jobs.
  const stage = isPartMissing() ? 'all' : listed.now.stage
  // `stage` comes after the spread so that it wins: while a part is missing the filter is not
  // shown, and a stage chosen earlier must not go on narrowing the list unseen.
  const shown = filterCustomers(recipients, { ...listed.now, stage, jobs: JOBS })
  const isTicked = ({ id }: Recipient) => draft.ticked.has(id)
  // Those who are ticked but filtered out. With 10 chosen and 4 of them in the shown list, 6 are
  // hidden, and the note below says that they get the text too.
  const hidden = chosenRecipients().length - shown.filter(isTicked).length
  // "Select all" covers everybody who matches, also those beyond the part of the list that is
  // drawn so far. Its box is checked only when all of them are ticked.
  return html`<div class="toolbar">
      ${searchField({ label: 'Search recipients', value: listed.now.query, onInput: listed.search })}
      ${isPartMissing() ? nothing : stageFilter()}
    </div>
    ${
      shown.length
        ? tickBox({
            id: 'cp-all',
            label: html`<strong>Select all (${shown.length.toLocaleString()})</strong>`,
            checked: shown.every(isTicked),
            onChange: (on) => tick(shown, on),
          })
        : html`<p class="fld-help">Nobody here matches.</p>`
    }
    <div class="if-any cp-list" role="group" aria-label="Recipients">
      ${listed.first(shown).map((recipient) =>
        tickBox({
          label: html`<span class="cp-who">
            <span>${recipient.name}</span> <span class="muted small cp-phone">${formatPhoneUS(recipient.phone)}</span>
          </span>`,
          checked: isTicked(recipient),
          onChange: (on) => tick([recipient], on),
        }),
      )}
      ${shown.length ? listed.more(shown.length, 'customers') : nothing}
    </div>
    ${
      hidden
        ? html`<p class="fld-help">
            ${customersCount(hidden)} you chose before ${hidden === 1 ? 'is' : 'are'} not in this list and will get the text too.
          </p>`
        : nothing
    }
    ${leftOut}`
}

/**
 * Offers "All" and the stages that knownStages gives, so the choices can differ from one draw to
 * the next.
 */
const stageFilter = () =>
  filters<Stage | 'all'>({
    label: 'Customer stage',
    value: listed.now.stage,
    onPick: (stage) => listed.change({ stage }),
    filters: [{ value: 'all', label: 'All' }, ...knownStages().map((value) => ({ value, label: STAGE_LABEL[value] }))],
  })

/**
 * Ticking somebody twice, or unticking somebody who isn't ticked, changes nothing, as the ids are
 * in a set. The redraw comes once, after the whole group.
 */
function tick(recipients: readonly Recipient[], on: boolean): void {
  for (const { id } of recipients) {
    if (on) draft.ticked.add(id)
    else draft.ticked.delete(id)
  }
  redraw()
}
