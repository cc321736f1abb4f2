/*
 * Holds the fields and small texts that the catalog's cards share, and the wrapper that redraws
 * after each change of the draft. The fields turn the draft's values into what the inputs expect
 * and back: prices into cents, an empty price or duration into a missing one. Some fields take a
 * callback from the card, which has to wrap it itself if a redraw should follow.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmt, mayNotSeePrices, NO_AMOUNT } from '../../shared/business/money.ts'
import { formatDuration } from '../../shared/rules/jobs/job.ts'
import { unlimitedMoneyField } from '../../shared/ui/fields/amount-fields.ts'
import type { LabelOptions } from '../../shared/ui/fields/labelled.ts'
import { menuButton } from '../../shared/ui/layers/menu-button.ts'
import { badge } from '../../shared/ui/lists/badge.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { redraw } from '../core/views.ts'

/** Every change of the draft is shown at once: the bar for saving, sales and names follow while people type. */
export const edit =
  <Args extends unknown[]>(change: (...args: Args) => unknown) =>
  (...args: Args): void => {
    change(...args)
    // Runs as soon as the change returns. A promise from the change is not awaited, so whatever a
    // change sets later needs a redraw of its own.
    redraw()
  }

export function focusOn(id: string): void {
  const target = document.getElementById(id)
  target?.focus()
  // Only an input has its text selected, so that typing replaces a proposed name. Buttons and text
  // areas just get the focus, and an unknown id does nothing.
  if (target instanceof HTMLInputElement) target.select()
}

/** What an entry of the catalog is called, as the head of its card. */
export const nameField = (id: string, label: string, entry: { name: string }, maxlength = 80): TemplateResult =>
  TovrenaEditSheet.field({
    id,
    label,
    hiddenLabel: true,
    value: entry.name,
    attrs: { maxlength, placeholder: label, autocomplete: 'off' },
    onInput: edit((name) => {
      // Writes into the entry that was passed in, so that has to be the object of the draft.
      entry.name = name
    }),
  })

interface PriceFieldOptions extends LabelOptions {
  price: number | ''
  placeholder?: string
  invalid?: boolean
  onInput: (price: number | '') => void
}

/**
 * The draft holds whole units and the field holds cents: 19.99 becomes 1999. Rounding is needed
 * because 19.99 * 100 falls just short of 1999 in floating point. An empty price is null in the
 * field and an empty string in the draft, which keeps it apart from 0. Without the right to see
 * prices there is no input at all.
 */
export const priceField = ({ price, onInput, ...options }: PriceFieldOptions): TemplateResult =>
  mayNotSeePrices()
    ? html`<p class="fld"><span class=${options.hiddenLabel ? 'sr-only' : 'fld-label'}>${options.label}</span>${NO_AMOUNT}</p>`
    : unlimitedMoneyField({
        ...options,
        cents: price === '' ? null : Math.round(price * 100),
        onInput: (cents) => onInput(cents === null ? '' : cents / 100),
      })

/** A price in the line of its entry. */
export const priceText = (price: number | '') => (price === '' ? 'No price' : fmt(price))

export const offline = (isOnline: boolean) => (isOnline ? nothing : badge('Not online'))

const DURATIONS = [30, 45, 60, 90, 120, 150, 180, 210, 240, 300, 360, 420, 480]

interface DurationFieldOptions {
  id: string
  label: string
  hiddenLabel?: boolean
  minutes: number | null
  /** What no choice means. */
  none: string
  onPick: (minutes: number | null) => void
}

export function durationField({ minutes, none, onPick, ...options }: DurationFieldOptions): TemplateResult {
  // A length that is not on the list, such as 75, is added at its end. Otherwise the field would
  // have no option for the value it holds.
  const choices = minutes === null || DURATIONS.includes(minutes) ? DURATIONS : [...DURATIONS, minutes]
  return TovrenaEditSheet.field({
    ...options,
    value: minutes ?? '',
    options: [['', none], ...choices.map((each) => [String(each), formatDuration(each)] as const)],
    // The empty choice becomes 0 as a number and then null, so a duration of 0 can't be picked.
    onInput: (value) => onPick(Number(value) || null),
  })
}

/** Asks before it deletes, although nothing is lost before the save. */
export function deleteMenu(
  name: string,
  label: string,
  { title = `Delete “${name}”?`, onDelete }: { title?: string; onDelete: () => void },
): TemplateResult {
  // The deletion runs only after a yes. The name in the question is the one from the last drawing
  // of the menu.
  const ask = async () => {
    const message = 'This happens when you save the catalog.'
    if (await TovrenaEditSheet.confirm({ title, message, confirmLabel: label, danger: true })) onDelete()
  }
  return menuButton({
    className: 'btn-icon',
    content: icon('more'),
    label: `More actions for ${name}`,
    items: [{ label, icon: 'trash', danger: true, onPick: ask }],
  })
}
