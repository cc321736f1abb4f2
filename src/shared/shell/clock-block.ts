/*
 * Turns a ShellClock into the state text, the times and the buttons, and keeps no state of its
 * own. A press only calls onToggle or onLunch; the block changes when it is drawn again with new
 * values, as the shell's setClock does.
 */
import './clock-block.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { icon } from '../ui/page/icons.ts'
import type { ShellClock } from './options.ts'

/**
 * The person's time clock with the one next action. Busy buttons stay focusable and ignore the press: a disabled one
 * would drop the focus that has to be on the next action afterwards. `place` begins the ids.
 */
export function clockBlock(clock: ShellClock | undefined, place: string): TemplateResult | typeof nothing {
  if (!clock) return nothing
  if (clock.hidden) return html`<div id="${place}-clock" class="clock-block" hidden></div>`
  const { on, unknown = false, busy = false, lunch, onLunch } = clock
  // Lunch counts only while the person is clocked in and onLunch is given, so a leftover lunch.on
  // has no effect after clocking out.
  const atLunch = on && Boolean(lunch?.on) && Boolean(onLunch)
  // At lunch its own start is shown, or the start of work if lunch has no time; clocked out, no
  // time is shown.
  const since = atLunch && lunch?.since ? lunch.since : on ? clock.since : null
  const state = unknown ? 'Checking…' : atLunch ? 'On lunch' : on ? 'Clocked in' : 'Clocked out'
  // Both buttons stay in the markup and swap visibility. While the state is unknown and on is
  // false, neither shows.
  const toggle = (name: string, label: string, isNext: boolean) =>
    html`<button
      type="button"
      id="${place}-clock-${name}"
      class="btn"
      ?hidden=${!isNext}
      ?disabled=${!isNext}
      aria-disabled=${busy ? 'true' : nothing}
      @click=${() => !busy && clock.onToggle()}
    >
      ${label}
    </button>`
  // lunch.busy holds back the lunch button alone, busy holds back both.
  const lunchBusy = busy || Boolean(lunch?.busy)

  return html`<div id="${place}-clock" class="clock-block ${on ? 'clock-block-on' : ''} ${atLunch ? 'clock-block-lunch' : ''}">
    <div id="${place}-clock-state" class="clock-block-state">
      <small>${state}</small>
      ${since ? html`<span class="muted small num clock-block-since">Since ${since}</span>` : nothing}
    </div>
    ${clock.today ? html`<div class="muted small num clock-block-today">${icon('clock', 'sm')}<span>Today ${clock.today}</span></div>` : nothing}
    <div class="clock-block-actions">
      ${toggle('in', 'Clock-in', !on && !unknown)}${toggle('out', 'Clock-out', on)}
      ${
        on && onLunch
          ? html`<button
              type="button"
              id="${place}-lunch"
              class="btn"
              aria-disabled=${lunchBusy ? 'true' : nothing}
              @click=${() => !lunchBusy && onLunch()}
            >
              ${atLunch ? 'End lunch' : 'Start lunch'}
            </button>`
          : nothing
      }
    </div>
  </div>`
}
