/*
 * Draws the activity page from the rows and the choice that the log module holds, keeping no state
 * of its own. Picking a filter or a day goes to choose, which reads the log anew. Below the page
 * head, log.rows decides what appears: with rows, the list and the means to load more; without
 * them, a note on loading, failure or emptiness.
 */
import './activity.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { activityText } from '../../shared/business/activity-text.ts'
import { formatClock, formatListDate } from '../../shared/business/formats.ts'
import { screens } from '../../shared/business/screens.ts'
import { findJob, PROPOSALS } from '../../shared/business/store.ts'
import { type ActivityTone, activityBadge } from '../../shared/rules/jobs/activity.ts'
import { datePicker, dropTyping } from '../../shared/ui/fields/date-time-fields.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { badge, type Tone } from '../../shared/ui/lists/badge.ts'
import { each } from '../../shared/ui/lists/each.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { filters } from '../../shared/ui/lists/filters.ts'
import { row } from '../../shared/ui/lists/row.ts'
import { showMore } from '../../shared/ui/lists/show-more.ts'
import { stepped } from '../../shared/ui/lists/stepped.ts'
import { pageHead } from '../../shared/ui/page/page-head.ts'
import type { View } from '../core/views.ts'
import { type ActivityEntry, choice, choose, FILTERS, log } from './log.ts'

/** What the business's people did, newest first. */
export const activityView: View = {
  draw: (host) => render(view(), host),
  // The promise is dropped on purpose, as the outcome is drawn from log.loading, log.failed and
  // log.rows.
  opened: () => void log.readFirst(),
  follows: { kinds: ['activity'], readAgain: log.readAgain },
}

/**
 * Translates the tones of the activity rules into those a badge knows, such as warn into accent.
 * Being a Record, it fails the type check when a new activity tone has no entry.
 */
const TONES: Record<ActivityTone, Tone> = { good: 'ok', bad: 'danger', warn: 'accent', info: 'neutral' }

function view(): TemplateResult {
  const chips = filters({
    id: 'act-chips',
    label: 'Filter activity',
    value: choice.filter,
    onPick: (filter) => choose({ filter }),
    filters: FILTERS.map(({ key, label }) => ({ value: key, label })),
  })
  const clear = html`<button type="button" class="btn btn-text" id="act-clear" @click=${clearDates}>Clear dates</button>`
  // The status element stays in the page while its content comes and goes, because screen readers
  // announce changes in a region they already know.
  return html`${pageHead({
    title: 'Activity',
    filters: html`${chips}
      <div class="toolbar">
        ${dateField('from', 'From')} ${dateField('to', 'To')} ${choice.from || choice.to ? clear : nothing}
      </div>`,
  })}
    ${log.rows.length ? list() : nothing}
    <div id="act-empty" role="status">${log.rows.length ? nothing : note()}</div>
    ${log.rows.length ? more() : nothing}`
}

function dateField(which: 'from' | 'to', label: string): TemplateResult {
  // The field's name is also the key in choice, so picking a day changes one end of the span and
  // keeps the other.
  return html`<div class="fld">
    <label for="act-${which}">${label}</label>
    ${datePicker({ id: `act-${which}`, value: choice[which], onPick: (day) => choose({ [which]: day }) })}
  </div>`
}

function clearDates({ currentTarget }: Event): void {
  // The button's parent is the toolbar that holds both date fields, so this reaches what was typed
  // there without being picked.
  dropTyping((currentTarget as HTMLElement).parentElement!)
  // The button is no longer drawn once both dates are empty. Focus moves to the first field
  // beforehand, so that keyboard users do not lose their place.
  document.getElementById('act-from')?.focus()
  choose({ from: '', to: '' })
}

function list(): TemplateResult {
  // Marked busy just while the first page is read, since that replaces the rows; reading a further
  // page leaves the shown ones valid.
  return html`<ul id="act-list" class="plain-list lists-grid" aria-busy=${log.loading === 'first'} ${stepped()}>
    ${each(log.rows, (entry) => html`<li>${line(entry)}</li>`)}
  </ul>`
}

function line(entry: ActivityEntry): TemplateResult {
  const open = openerOf(entry)
  const at = new Date(entry.created_at)
  const { badge: label, tone } = activityBadge(entry.action)
  const when = `${formatListDate(at)}, ${formatClock(at)}`
  return row({
    title: message(activityText(entry.message)),
    sub: entry.actor_name ? `${when} · by ${entry.actor_name}` : when,
    end: badge(label, TONES[tone]),
    onOpen: open,
  })
}

/** The thing that a line is about stands before its first dash. */
function message(text: string): TemplateResult {
  // "Job 12 — paid" puts "Job 12" in bold and leaves " — paid" plain. A hyphen, or a dash without
  // spaces around it, does not split the text.
  const dash = text.indexOf(' — ')
  return dash < 0
    ? html`<span>${text}</span>`
    : html`<span><strong>${text.slice(0, dash)}</strong>${text.slice(dash)}</span>`
}

/** Nothing for a line that is about nothing which could be opened. */
function openerOf({ entity, entity_id }: ActivityEntry): (() => void) | undefined {
  // Openers may be missing from screens; the line is then drawn without one.
  const { openJob, openEstimate } = screens
  if (entity === 'job' && entity_id && openJob) {
    return () => {
      // Looked up when pressed rather than when drawn, as the jobs in memory may have changed in
      // between.
      const job = findJob(entity_id)
      if (job) openJob(job.id)
      else showToast('That job is not in this view.', 'error')
    }
  }
  // A proposal is looked up while drawing, unlike a job, so a line whose proposal is not in memory
  // cannot be pressed at all.
  const estimate = entity === 'proposal' && PROPOSALS.find(({ id }) => id === entity_id)
  return estimate && openEstimate ? () => openEstimate(estimate.id) : undefined
}

function note(): TemplateResult {
  // Shown only while there are no rows. Loading and failure are asked first, because an empty list
  // says nothing about the log until a read has succeeded.
  if (log.loading) return html`<p class="loading">Loading activity...</p>`
  if (log.failed) {
    // log.readFirst is handed over as a bare function, so it must not depend on being called on
    // log.
    return emptyState({
      icon: 'warn',
      title: 'Could not load the activity.',
      hint: 'Check your connection and try again.',
      button: { label: 'Try again', onPress: log.readFirst },
    })
  }
  if (choice.filter !== 'all' || choice.from || choice.to) {
    return emptyState({ icon: 'activity', title: 'Nothing matches these filters.' })
  }
  return emptyState({
    icon: 'activity',
    title: 'No activity yet.',
    hint: 'From now on, changes to jobs, payments, customers, proposals, your team and settings appear here.',
  })
}

function more(): TemplateResult {
  // Tells of a failure while earlier rows are still on screen; with no rows, note tells it
  // instead.
  const failure = log.failed && 'More activity could not be loaded. Check your connection and try again.'
  return html`<p class="status-line is-error if-any act-failed" role="status">${failure || nothing}</p>
    ${showMore({
      id: 'act-more',
      shown: log.rows.length,
      isDone: log.done,
      things: 'entries',
      label: 'Load more',
      onMore: log.readMore,
    })}`
}
