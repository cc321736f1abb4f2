/*
 * Edits how dates, times and amounts are written and which time zone the business follows, with a
 * sample that shows the effect of the draft. Each control writes one property through set, and
 * drawing works out the sample and the current time in the zone again. For the sample, the draft
 * briefly takes the place of the locale in force, so that step has to run without waiting for
 * anything.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { deviceToday } from '../../../shared/business/today.ts'
import { APP_CONFIG } from '../../../shared/platform/config.ts'
import { type LocalePrefs, mergeLocale, validateLocale } from '../../../shared/rules/settings/prefs-locale.ts'
import { labelOf } from '../../../shared/rules/time/clock.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'
import * as TovrenaLocale from '../../../shared/rules/values/locale.ts'
import { asDropdown } from '../../../shared/ui/fields/dropdown.ts'
import { labelled } from '../../../shared/ui/fields/labelled.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import type { Form, Pane } from '../../core/slots/panes.ts'
import { choice } from '../fields.ts'

/** How the whole business writes dates, times and amounts, and where its days begin. */
export const localePane: Pane<LocalePrefs> = {
  saveLabel: 'Save Locale',
  read: (row) => mergeLocale(row.locale_prefs),
  draw,
  check: (draft) => ({ '': validateLocale(draft).join(' ') }),
  columns: (draft) => ({ locale_prefs: { ...draft } }),
}

/**
 * The fields hand back plain strings. The casts on the two separators hold only as long as the
 * listed options are values that LocalePrefs allows.
 */
function draw({ draft, set }: Form<LocalePrefs>): TemplateResult {
  return html`${card(
    { title: 'Formats' },
    html`<p id="loc-example" class="if-any" aria-live="polite">${example(draft)}</p>
      ${choice({
        label: 'Date order',
        value: draft.date_order,
        segments: [
          { value: 'mdy', label: 'Month / Day' },
          { value: 'dmy', label: 'Day / Month' },
          { value: 'ymd', label: 'Year first' },
        ],
        onPick: (date_order) => set({ date_order }),
      })}
      ${choice({
        label: 'Time',
        value: draft.time,
        segments: [
          { value: '12h', label: '12-hour' },
          { value: '24h', label: '24-hour' },
        ],
        onPick: (time) => set({ time }),
      })}
      <div class="pane-pair">
        ${field({
          id: 'loc-thousands',
          label: 'Thousands separator',
          value: draft.thousands,
          options: [
            [',', 'Comma (1,234)'],
            ['.', 'Period (1.234)'],
            [' ', 'Space (1 234)'],
            ['', 'None (1234)'],
          ],
          onInput: (thousands) => set({ thousands: thousands as LocalePrefs['thousands'] }),
        })}
        ${field({
          id: 'loc-decimal',
          label: 'Decimal separator',
          value: draft.decimal,
          options: [
            ['.', 'Period (0.50)'],
            [',', 'Comma (0,50)'],
          ],
          onInput: (decimal) => set({ decimal: decimal as LocalePrefs['decimal'] }),
        })}
      </div>`,
  )}
  ${card({ title: 'Time zone' }, zoneField({ draft, set }))}`
}

function zoneField({ draft, set }: Form<LocalePrefs>): TemplateResult {
  // Without a zone of its own the draft shows the configured one. That fallback isn't written into
  // the draft, so saving other formats doesn't fix the zone until somebody picks one.
  const zone = draft.timezone ?? TovrenaTZ.of(APP_CONFIG.settings)
  const pick = (event: Event) => set({ timezone: (event.currentTarget as HTMLSelectElement).value })
  // The clock is read when the pane is drawn and stands still until the next drawing. Five past
  // nine in the evening reads 21:05 with h23 and 9:05 PM with h12.
  const now = new Date().toLocaleTimeString('en-US', {
    timeZone: zone,
    hour: 'numeric',
    minute: '2-digit',
    hourCycle: draft.time === '24h' ? 'h23' : 'h12',
  })
  const groups = TovrenaTZ.choices()
  // A zone that the choices don't include gets an option of its own at the top. Without it the
  // select would show some other zone as if that were the one in use.
  const isListed = groups.some(({ zones }) => zones.some(({ id }) => id === zone))
  return html`${labelled(
    { id: 'loc-tz', label: 'Time zone', hiddenLabel: true },
    html`<select id="loc-tz" aria-describedby="loc-tz-now" @change=${pick} ${asDropdown()}>
      ${isListed ? nothing : html`<option value=${zone} selected>${TovrenaTZ.label(zone)}</option>`}
      ${groups.map(
        ({ label, zones }) =>
          html`<optgroup label=${label}>
            ${zones.map(({ id, label }) => html`<option value=${id} .selected=${id === zone}>${label}</option>`)}
          </optgroup>`,
      )}
    </select>`,
  )}
  <p id="loc-tz-now" class="fld-help" aria-live="polite">
    It's ${now} there now. Today's date, booking times, reminders and the clock follow this zone.
  </p>`
}

function example(draft: LocalePrefs): string {
  // The formatters take no locale as an argument but use the one that is set, so the current one
  // is remembered here and the draft put in its place.
  const inForce = TovrenaLocale.get()
  TovrenaLocale.set(draft)
  try {
    // Months count from 0, so this is October 21. A day above 12 can't be taken for a month, which
    // makes the date order visible. Likewise 22 * 60 is 1320 minutes, ten in the evening, where
    // the two clocks differ, and 12345.67 needs both separators.
    const date = new Date(deviceToday().getFullYear(), 9, 21)
    const { formatDate, formatMoney, formatTime } = TovrenaLocale
    const parts = [
      `${formatDate(date, 'numeric')}, ${formatTime(labelOf(22 * 60))}`,
      formatDate(date, 'long'),
      formatMoney(12345.67),
    ]
    return `Example: ${parts.join(' · ')}`
  } finally {
    // Runs even when a formatter throws. Otherwise the rest of the page would go on formatting
    // with choices that nobody has saved.
    TovrenaLocale.set(inForce)
  }
}
