/*
 * Shows the Owner the open setup steps on the calendar, as a banner and as a chip that opens a
 * sheet, and stores that the setup is complete once each step is done. The steps are computed anew
 * from the settings and the catalog at each draw and at each store change. One function decides
 * for both calendar parts whether there is anything to show; the module itself remembers just the
 * count at which the list was hidden and whether completion was already sent.
 */
import './checklist.css'
import { html, type TemplateResult } from 'lit-html'
import { isOwnerRole } from '../../shared/business/person.ts'
import { CATALOG_ADDONS, CATALOG_SERVICES, changed, dataState, onChange } from '../../shared/business/store.ts'
import { ownSettings } from '../../shared/platform/config.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { stepList } from '../../shared/ui/sheet/step-list.ts'
import { writeSettings } from '../core/settings-row.ts'
import { provideCalendarParts } from '../core/slots/calendar-parts.ts'
import { hasPane } from '../core/slots/panes.ts'
import { openPreferences } from './hub.ts'
import { type SetupStep, setupSteps } from './setup-steps.ts'

/** Leads the Owner of a new business through its first settings, on the calendar, until all of them are done once. */
export function showChecklist(): void {
  // The parts and the listener are registered before changed(), so that they already take part in
  // that first change.
  provideCalendarParts({ banner, chip })
  onChange(finish)
  changed()
}

/** The count at which the person hid the checklist: the next step brings it back. */
let hiddenAt = ''
/**
 * Stays true after a failed write too, so store changes can't send it again and again.
 */
let isFinishing = false

function steps(): SetupStep[] {
  const settings = ownSettings()
  // An empty list means there is nothing to ask. Waiting for ready matters: a catalog that is
  // still loading has no entries and would make its step look undone.
  if (!settings || settings.setup_complete || !isOwnerRole() || dataState.now !== 'ready') return []
  return setupSteps(settings, CATALOG_SERVICES.length + CATALOG_ADDONS.length > 0)
}

/**
 * every() is true for an empty list. Without the length check, finish would store a complete setup
 * while the settings are still missing.
 */
const isAllDone = (steps: SetupStep[]) => steps.length > 0 && steps.every(({ isDone }) => isDone)
const countOf = (steps: SetupStep[]) => `${steps.filter(({ isDone }) => isDone).length}/${steps.length}`

/** Kept for good: who later empties the catalog is not asked again. */
function finish(): void {
  if (isFinishing || !isAllDone(steps())) return
  isFinishing = true
  // Should it fail, the next start of the console finds everything done again.
  writeSettings({ setup_complete: true }).catch((error) => console.warn('[setup] not marked as complete:', error))
}

/** What is shown, or undefined when there is nothing to show. */
function shown<T>(draw: (steps: SetupStep[], count: string) => T): T | undefined {
  const all = steps()
  const count = countOf(all)
  return all.length === 0 || isAllDone(all) || count === hiddenAt ? undefined : draw(all, count)
}

/**
 * Hidden at 2/5, the list returns when the count becomes 3/5, and also when a step is undone and
 * it falls to 1/5. The count is held in memory, so a reload shows the list again as well.
 */
function hide(count: string): void {
  hiddenAt = count
  changed()
}

const titleOf = (count: string) => `Complete your setup (${count})`

const banner = () =>
  shown((steps, count) =>
    card(
      {
        id: 'setup-checklist-banner',
        title: titleOf(count),
        actions: html`<button
          type="button"
          id="setup-checklist-dismiss"
          class="btn btn-icon"
          aria-label="Hide the setup checklist"
          @click=${() => hide(count)}
        >
          ${icon('x')}
        </button>`,
      },
      list(steps),
    ),
  )

const chip = () =>
  shown(
    (steps, count) =>
      html`<button
        type="button"
        id="cal-setup-pill"
        class="chip"
        aria-haspopup="dialog"
        @click=${() => openSheet(steps, count)}
      >
        Setup ${count}${icon('chevr', 'sm')}
      </button>`,
  )

function openSheet(steps: SetupStep[], count: string): void {
  // The body is built once, from the steps at the time of the press. The callbacks may name sheet
  // before it is assigned because they use it on a press.
  const sheet = TovrenaEditSheet.open({
    title: titleOf(count),
    body: list(steps, () => sheet.close()),
    foot: () => html`<button
        type="button"
        class="btn"
        @click=${() => {
          sheet.close()
          hide(count)
        }}
      >
        Hide the setup checklist
      </button>
      <button type="button" class="btn btn-primary" @click=${() => sheet.close()}>Close</button>`,
  })
}

/**
 * leave runs before Preferences opens, so the sheet closes first; the banner has nothing to close
 * and takes the empty default. A step without a provided pane gets no button. services is let
 * through by name, as openPreferences leads it to the products view.
 */
function list(steps: SetupStep[], leave = () => {}): TemplateResult {
  return stepList({
    label: 'Setup',
    steps: steps.map(({ key, label, isDone }) => ({
      label,
      isDone,
      action:
        key === 'services' || hasPane(key)
          ? {
              label: 'Go',
              onPress() {
                leave()
                void openPreferences(key)
              },
            }
          : undefined,
    })),
  })
}
