/*
 * Hands a week's pay to the people it belongs to and writes it to a CSV file. Whatever leaves is
 * first read again through weekNow(), as the page may be old. reportAll() and the button on a card
 * both end in reportPay(), which compares fresh pay with what was on the screen, asks when it
 * differs, and only then lets send() save one sheet per person. A last refresh() brings the saved
 * reports back, and reportState() compares them with the cards to tell what is still open.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { db } from '../../../shared/business/backend.ts'
import { canDo, seesAllJobs } from '../../../shared/business/person.ts'
import { currentPrefs } from '../../../shared/business/preferences.ts'
import { failureText, isUnanswered, messageOf, onceMore } from '../../../shared/platform/rows.ts'
import { saveFile } from '../../../shared/platform/save-file.ts'
import type { BusinessWeek } from '../../../shared/rules/pay/hours.ts'
import { csv, reportSnapshot, sameReport } from '../../../shared/rules/pay/pay-sheet.ts'
import { memberName, type TimesheetCard, timesheetRow } from '../../../shared/rules/pay/timesheet-card.ts'
import * as TovrenaPerms from '../../../shared/rules/settings/permissions.ts'
import { counted } from '../../../shared/rules/values/text.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { busyClick } from '../../../shared/ui/page/busy.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { type ConfirmOptions, confirm } from '../../../shared/ui/sheet/edit-sheet.ts'
import { amountOf } from './figure.ts'
import { joined, stamp } from './format.ts'
import { cardsOf, refresh, state } from './week.ts'
import type { LoadedWeek } from './week-rows.ts'

/** What leaves the page: pay sheets, which people read in the Team app, and the CSV. Nothing is paid from here. */

/** The sheet shows revenue when the person it is for may see it, whoever reports it. */
const sheetOf = (card: TimesheetCard) =>
  reportSnapshot(card, TovrenaPerms.can(currentPrefs.roles, card.e.role || 'Contractor', 'misc', 'timesheet_revenue'))

const firstName = (card: TimesheetCard) => memberName(card.e).split(' ')[0]

/**
 * Compares the saved sheet with one made from the card as it stands now. A change in the role's
 * right to see revenue can therefore count as a change just as new hours do, if sameReport() looks
 * at it.
 */
function reportState({ reports }: LoadedWeek, card: TimesheetCard): 'none' | 'same' | 'changed' {
  const report = reports.get(card.e.id)
  if (!report) return 'none'
  return sameReport(report.data, sheetOf(card)) ? 'same' : 'changed'
}

export function reportArea(card: TimesheetCard): TemplateResult {
  const loaded = state.loaded!
  const now = reportState(loaded, card)
  // The week's start only gives stamp() something to format when there is no report; the note for
  // that case does not use it.
  const at = stamp(loaded.reports.get(card.e.id)?.reported_at ?? card.week.start)
  const notes = {
    none: html`Not reported · ${firstName(card)} can't see this week's pay yet`,
    same: html`${icon('check', 'sm')} Reported ${at}`,
    changed: html`Changed since reported · ${firstName(card)} still sees the ${at} version`,
  }
  // Holds on to the week this card was drawn from, which is what reportPay() takes as seen by the
  // person.
  const report = busyClick(() => reportPay(loaded, [card.e.id]))
  return html`<footer class="apart ts-report">
    <p class="ts-report-${now}">${notes[now]}</p>
    ${
      seesAllJobs()
        ? html`<button
      type="button"
      class="btn ${now === 'changed' ? 'btn-primary' : ''}"
      title=${now === 'same' ? 'Already reported. Nothing changed since.' : nothing}
      aria-label="Report pay of ${memberName(card.e)}"
      ?disabled=${now === 'same'}
      @click=${report}
    >
      Report pay
    </button>`
        : nothing
    }
  </footer>`
}

/**
 * The week as it is now, for what leaves the page: it may have stood open for hours. Null when nobody can tell; the person
 * is told.
 */
async function weekNow(week: BusinessWeek, undone: string): Promise<LoadedWeek | null> {
  const read = await refresh(week)
  if (!read) showToast(`The week could not be read again, so ${undone}. Try again.`, 'error')
  return read
}

/** Reports what the person saw in `shown`. When somebody's pay is another one by now, they are asked first. */
async function reportPay(shown: LoadedWeek, people: readonly string[]): Promise<void> {
  // Taken before the week is read again, so the pay that was seen is worked out with the settings
  // of that moment.
  const { team } = currentPrefs
  const week = await weekNow(shown.week, 'no pay was reported')
  if (!week) return
  // At the same moment: that people on the clock earn all the time is no change.
  const now = new Date()
  const seen = new Map(cardsOf(shown, now, team).cards.map(({ e, total }) => [e.id, total.amount]))
  const cards = cardsOf(week, now).cards.filter(({ e }) => people.includes(e.id))
  // Somebody who had no card before gives undefined here, which differs from every amount and from
  // null, so they are asked about as well. With $250.00 seen and $262.50 now the question comes;
  // with $250.00 both times it does not.
  const others = cards.filter(({ e, total }) => total.amount !== seen.get(e.id))
  // After a yes everything starts over with the week just read as the one that was seen. The
  // question returns only if pay changed again while it stood open, and a no sends nothing.
  if (others.length) {
    // The question may stand there for long, too.
    if (await confirm(changedPay(others))) await reportPay(week, people)
    return
  }
  await send(week, cards)
  // The buttons stay busy until the cards tell what is reported: a second press would look like a correction.
  await refresh()
}

const changedPay = (cards: readonly TimesheetCard[]): ConfirmOptions => ({
  title: 'The pay changed meanwhile. Report it as it is now?',
  message: html`${joined(cards.map(({ e, total }) => html`${memberName(e)}: ${amountOf(total)}`))}`,
  confirmLabel: 'Report pay',
})

async function send({ reports }: LoadedWeek, cards: readonly TimesheetCard[]): Promise<void> {
  const refusals: string[] = []
  let noAnswer: unknown
  // One after the other, and a failure does not stop the rest: each person's sheet stands on its
  // own.
  for (const card of cards) {
    const { id } = card.e
    const sheet = { p_employee: id, p_week_start: card.week.start, p_data: sheetOf(card) }
    // The version is the one read with the week, 0 for a first report. It stays the same when
    // onceMore() tries again.
    const report = db.rpc('pay_report_save', { ...sheet, p_version: reports.get(id)?.version ?? 0 })
    try {
      await onceMore(async () => report.throwOnError())
    } catch (error) {
      // A refusal is known to have failed and is listed by name. Without an answer the sheet may
      // or may not have been saved, so that gets a message of its own.
      if (isUnanswered(error)) noAnswer = error
      else refusals.push(`${memberName(card.e)}: ${messageOf(error)}`)
    }
  }
  const [only] = cards
  if (refusals.length) showToast(`Could not report pay for ${refusals.join('; ')}`, 'error')
  if (noAnswer) showToast(failureText('', noAnswer), 'error')
  // One failure is enough to hold back the success message, even if other sheets went through.
  if (refusals.length || noAnswer) return
  if (only && cards.length === 1) {
    const missing = only.notSetNames.length ? ` Not set yet: ${namesOf(only)}.` : ''
    showToast(`Pay reported. ${firstName(only)} sees it in the Team app.${missing}`, 'success')
  } else if (cards.length) showToast(`Pay reported for ${cards.length} people.`, 'success')
}

/** What a question has room for. */
const MOST_NAMED = 8

/**
 * The pattern copies the names, as splice() would otherwise shorten the card's own list. It cuts
 * off everything after the eighth and returns it: ten names become eight and "2 more".
 */
const namesOf = ({ notSetNames: [...names] }: TimesheetCard) => {
  const more = names.splice(MOST_NAMED).length
  return [...names, ...(more ? [`${more} more`] : [])].join('; ')
}

export async function reportAll(): Promise<void> {
  const week = state.loaded && (await weekNow(state.loaded.week, 'no pay was reported'))
  if (!week) return
  // Takes in people never reported and those whose pay changed since. Sheets that are the same are
  // not sent again.
  const open = cardsOf(week).cards.filter((card) => reportState(week, card) !== 'same')
  if (open.length === 0) return showToast("Everyone's pay for this week is already reported.", 'success')
  const notSet = open.filter(({ notSetNames }) => notSetNames.length)
  const isSure = await confirm({
    title: `Report this week's pay for ${counted(open.length, 'person', 'people')}?`,
    message: html`Each one sees their pay sheet in the Team app.
    ${notSet.length ? html`<br /><br /><strong>Not set yet, and not in the totals:</strong>` : nothing}
    ${notSet.slice(0, MOST_NAMED).map((card) => html`<br />${memberName(card.e)}: ${namesOf(card)}`)}
    ${notSet.length > MOST_NAMED ? html`<br />and ${counted(notSet.length - MOST_NAMED, 'more person', 'more people')}` : nothing}`,
    confirmLabel: 'Report pay',
  })
  // reportPay() reads the week once more, since this question may have stood open, and compares it
  // with the week the question was about.
  if (isSure)
    await reportPay(
      week,
      open.map(({ e }) => e.id),
    )
}

export const canSeeRevenue = () => canDo('misc', 'timesheet_revenue')

export async function exportCsv(): Promise<void> {
  const week = state.loaded && (await weekNow(state.loaded.week, 'nothing was exported'))
  if (!week) return
  // The file holds everybody's card, however many the page shows at the time.
  const rows = cardsOf(week).cards.map(timesheetRow)
  try {
    // Here revenue depends on the right of the person exporting, unlike a pay sheet, where the
    // receiver's role decides.
    await saveFile(`timesheet-${week.week.start}.csv`, csv(rows, { revenue: canSeeRevenue() }), 'text/csv')
  } catch (error) {
    showToast(`Could not save the file: ${messageOf(error)}`, 'error')
  }
}
