/*
 * Edits when past due invoices are sent again, how often and by which channel, and tells how many
 * the first run would reach. The numbers stay text in the draft, and TovrenaPastDue.build turns
 * them into errors for check and into preferences for saving. The count takes a slower path:
 * backlog shows nothing while the days are changing, a debounced step notes the days that typing
 * settled on, and a later drawing asks for their count.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { telling } from '../../../shared/business/activity-log.ts'
import { db, smsOn } from '../../../shared/business/backend.ts'
import { currentPrefs } from '../../../shared/business/preferences.ts'
import { changed } from '../../../shared/business/store.ts'
import * as TovrenaPastDue from '../../../shared/rules/invoices/past-due-reminders.ts'
import { debounce } from '../../../shared/ui/fields/debounce.ts'
import { noticeBar } from '../../../shared/ui/layers/notice.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import { KeptAnswers } from '../../core/kept-answers.ts'
import { type Form, hasPane, type Pane } from '../../core/slots/panes.ts'
import { choice, switches } from '../fields.ts'
import { openPane } from '../open-pane.ts'

interface PastDueDraft {
  enabled: boolean
  channel: TovrenaPastDue.ReminderChannel
  /** The numbers as typed. */
  first_after_days: string
  every_days: string
  max_sends: string
}

/** Invoices that go out again by themselves once they are past due. */
export const pastDuePane: Pane<PastDueDraft> = {
  saveLabel: 'Save reminders',
  read(row) {
    const prefs = TovrenaPastDue.merge(row.past_due_prefs)
    return {
      ...prefs,
      first_after_days: String(prefs.first_after_days),
      every_days: String(prefs.every_days),
      max_sends: String(prefs.max_sends),
    }
  },
  check(draft) {
    // The errors are named after the preferences, while the form looks for them by field id, so
    // they are translated here. A number without an error gets an empty text.
    const { errors } = TovrenaPastDue.build(draft)
    return {
      'pdp-first': errors.first_after_days ?? '',
      'pdp-every': errors.every_days ?? '',
      'pdp-max': errors.max_sends ?? '',
    }
  },
  columns: (draft) => ({ past_due_prefs: TovrenaPastDue.build(draft).prefs }),
  // Builds the preferences from the draft again, just as columns does, so both give the same
  // values. Without throwOnError a refusal by the database would come back as an ordinary result
  // and look like a save.
  store: async (draft, p_version, line) =>
    telling(db.rpc('set_past_due_prefs', { p: TovrenaPastDue.build(draft).prefs, p_version }), line).throwOnError(),
  stored: ({ enabled }) => `Saved ✓ Reminders are ${enabled ? 'on' : 'off'}.`,
  draw,
}

function draw(form: Form<PastDueDraft>): TemplateResult {
  const { draft, set } = form
  // These are text fields with a numeric keypad, so they can be empty or hold letters for a while.
  // The typed text goes into the draft as it is, and check is what judges it.
  const number = (key: 'first_after_days' | 'every_days' | 'max_sends', id: string, label: string, help: string) =>
    field({
      id,
      label,
      help,
      value: draft[key],
      attrs: { maxlength: 3, inputmode: 'numeric', autocomplete: 'off' },
      onInput: (typed) => set({ [key]: typed }),
    })
  // The note about texting appears for "sms" and for "both" while smsOn() is false. It only
  // informs: the channel stays as chosen.
  return html`${card(
    {
      title: 'Reminders',
      sub: "Send the invoice again when it's past due, with the amount still owed. Off until you turn it on.",
    },
    html`${switches(form, 'pdp', [['enabled', 'Send past due reminders']])}
      <p id="pdp-backlog" role="status" class="if-any">${backlog(draft.first_after_days)}</p>`,
  )}
  ${card(
    { title: 'When and how' },
    html`<div class="pane-pair">
        ${number('first_after_days', 'pdp-first', 'First reminder', 'days after the due date')}
        ${number('every_days', 'pdp-every', 'Repeat every', 'days')}
        ${number('max_sends', 'pdp-max', 'Stop after', 'reminders')}
      </div>
      ${choice({
        id: 'pdp-channel',
        label: 'Send by',
        value: draft.channel,
        segments: [
          { value: 'email', label: 'Email' },
          { value: 'sms', label: 'Text' },
          { value: 'both', label: 'Both' },
        ],
        onPick: (channel) => set({ channel }),
      })}
      ${draft.channel === 'email' || smsOn() ? nothing : textingNote()}
      <p class="fld-help">
        Reminders go out during the day and stop once the invoice is paid. Each job's Payments card shows the reminders
        sent.
      </p>`,
  )}`
}

const textingNote = () =>
  noticeBar({
    tone: 'warn',
    text: "Texts go out from your own Twilio number, which isn't connected and turned on yet. Until it is, text reminders are skipped.",
    action: hasPane('sms') ? { label: 'Set up Text Messages', onPress: () => openPane('sms', 'link') } : undefined,
  })

const counts = new KeptAnswers(async (days) => {
  // A missing or unreadable count becomes 0, which backlog treats as nothing to tell.
  const { data } = await db.rpc('past_due_backlog_count', { p_first_after_days: Number(days) }).throwOnError()
  return Number(data) || 0
})

let countedDays = ''
/**
 * Typing 1 and then 14 within 400 milliseconds asks only about 14. The days are noted before
 * changed is called, so the drawing that follows finds them equal and goes on to the count.
 */
const countFor = debounce((days: string) => {
  countedDays = days
  changed()
}, 400)

/** Whom the first run would reach: nobody should be surprised by fifty mails. */
function backlog(typed: string): string {
  // Looks at the saved preferences and not at the draft: once reminders are running there is no
  // first run left to warn about.
  const { enabled, first_after_days } = currentPrefs.pastDue
  if (enabled) return ''
  // Accepts one or two digits up to 90, and otherwise falls back to the saved delay. " 07 "
  // becomes "7" and shares its answer with "7", while "95" and "abc" count with the saved number.
  const isDelay = /^\d{1,2}$/.test(typed.trim()) && Number(typed) <= 90
  const days = String(isDelay ? Number(typed) : first_after_days)
  if (days !== countedDays) {
    countFor(days)
    return ''
  }
  // Zero and an answer that hasn't arrived yet are treated alike: no line is shown.
  const count = counts.of(days)
  if (!count) return ''
  return count === 1
    ? '1 invoice is past due right now — the first reminder goes to it at the next daytime run.'
    : `${count} invoices are past due right now — the first reminder goes to each of them at the next daytime run.`
}
