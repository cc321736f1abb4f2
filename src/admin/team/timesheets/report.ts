import { html, nothing, type TemplateResult } from 'lit-html'
import { db } from '../../../shared/business/backend.ts'
import { canDo, isOwnerRole } from '../../../shared/business/person.ts'
import { currentPrefs } from '../../../shared/business/preferences.ts'
import { messageOf } from '../../../shared/platform/rows.ts'
import { saveFile } from '../../../shared/platform/save-file.ts'
import { csv, reportSnapshot, sameReport } from '../../../shared/rules/pay-sheet.ts'
import * as TovrenaPerms from '../../../shared/rules/permissions.ts'
import { counted } from '../../../shared/rules/text.ts'
import { memberName, type TimesheetCard, timesheetRow } from '../../../shared/rules/timesheet-card.ts'
import { busyClick, whileBusy } from '../../../shared/ui/busy.ts'
import { confirm } from '../../../shared/ui/edit-sheet.ts'
import { icon } from '../../../shared/ui/icons.ts'
import { showToast } from '../../../shared/ui/toast.ts'
import { stamp } from './format.ts'
import { currentCards, refresh, state } from './week.ts'

/** What leaves the page: pay sheets, which people read in the Team app, and the CSV. Nothing is paid from here. */

/** Whoever can't read every job sees only part of what people earned. */
export const knowsAllPay = () => isOwnerRole() || (canDo('jobs', 'view') && !canDo('misc', 'assigned_only'))

/** The sheet shows revenue when the person it is for may see it, whoever reports it. */
const sheetOf = (card: TimesheetCard) =>
  reportSnapshot(card, TovrenaPerms.can(currentPrefs.roles, card.e.role || 'Contractor', 'misc', 'timesheet_revenue'))

const firstName = (card: TimesheetCard) => memberName(card.e).split(' ')[0]

function reportState(card: TimesheetCard): 'none' | 'same' | 'changed' {
  const report = state.loaded?.reports.get(card.e.id)
  if (!report) return 'none'
  return sameReport(report.data, sheetOf(card)) ? 'same' : 'changed'
}

export function reportArea(card: TimesheetCard): TemplateResult {
  const now = reportState(card)
  const at = stamp(state.loaded?.reports.get(card.e.id)?.reported_at ?? card.week.start)
  const notes = {
    none: html`Not reported · ${firstName(card)} can't see this week's pay yet`,
    same: html`${icon('check', 'sm')} Reported ${at}`,
    changed: html`Changed since reported · ${firstName(card)} still sees the ${at} version`,
  }
  const report = busyClick(() => reportPay([card.e.id]))
  return html`<footer class="ts-report">
    <p class="ts-report-${now}">${notes[now]}</p>
    ${
      knowsAllPay()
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

async function reportPay(people: readonly string[]): Promise<void> {
  const cards = currentCards().cards.filter(({ e }) => people.includes(e.id))
  const failures: string[] = []
  for (const card of cards) {
    const sheet = { p_employee: card.e.id, p_week_start: card.week.start, p_data: sheetOf(card) }
    try {
      const { error } = await db.rpc('pay_report_save', sheet)
      if (error) throw error
    } catch (error) {
      failures.push(`${memberName(card.e)}: ${messageOf(error)}`)
    }
  }
  const [only] = cards
  if (failures.length) showToast(`Could not report pay for ${failures.join('; ')}`, 'error')
  else if (only && cards.length === 1) showToast(`Pay reported. ${firstName(only)} sees it in the Team app.`, 'success')
  else showToast(`Pay reported for ${cards.length} people.`, 'success')
  // The buttons stay busy until the cards tell what is reported: a second press would look like a correction.
  await refresh()
}

export async function reportAll({ currentTarget }: Event): Promise<void> {
  const button = currentTarget as HTMLElement
  const open = currentCards().cards.filter((card) => reportState(card) !== 'same')
  if (open.length === 0) return showToast("Everyone's pay for this week is already reported.", 'success')
  const isSure = await confirm({
    title: `Report this week's pay for ${counted(open.length, 'person', 'people')}?`,
    message: 'Each one sees their pay sheet in the Team app.',
    confirmLabel: 'Report pay',
  })
  if (isSure) await whileBusy(button, () => reportPay(open.map(({ e }) => e.id)))
}

export const canSeeRevenue = () => canDo('misc', 'timesheet_revenue')

export async function exportCsv(): Promise<void> {
  const { cards } = currentCards()
  const name = `timesheet-${state.loaded?.week.start}.csv`
  try {
    await saveFile(name, csv(cards.map(timesheetRow), { revenue: canSeeRevenue() }), 'text/csv')
  } catch (error) {
    showToast(`Could not save the file: ${messageOf(error)}`, 'error')
  }
}
