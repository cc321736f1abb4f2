/*
 * Opens and closes the calendar's two popovers and keeps at most one of them open. The open panel
 * is held together with a stop function that ends its listeners and its layer, so closing undoes
 * all that opening set up. Drawings ask isPanelOpen, which is why both ways redraw after changing
 * it.
 */
import { pushLayer } from '../../shared/ui/layers/layers.ts'
import { placeBeside } from '../../shared/ui/layers/menu.ts'
import { renderCalendarViews } from './redraw.ts'

/** The mini month and the filters open beside their buttons, one at a time. */

const PANELS = {
  month: { box: 'mini-calendar-panel', button: 'cal-month-btn' },
  filters: { box: 'cal-filter-panel', button: 'cal-filter-btn' },
} as const
type Panel = keyof typeof PANELS

let open: { panel: Panel; stop: () => void } | null = null

export const isPanelOpen = (panel: Panel) => open?.panel === panel

export function togglePanel(panel: Panel): void {
  if (isPanelOpen(panel)) closePanel()
  else openPanel(panel)
}

export function closePanel(returnFocus = false): void {
  if (!open) return
  const { panel, stop } = open
  // Cleared before anything else runs, so that the redraw sees the panel as closed and a second
  // close on the way returns at once.
  open = null
  stop()
  renderCalendarViews()
  if (returnFocus) document.getElementById(PANELS[panel].button)?.focus({ preventScroll: true })
}

function openPanel(panel: Panel): void {
  closePanel()
  const listening = new AbortController()
  // Stands in until pushLayer returns the real one; stop reads the variable when it is called and
  // so gets the later value.
  let removeLayer = () => {}
  open = {
    panel,
    stop: () => {
      listening.abort()
      removeLayer()
    },
  }
  // Has to come before the focus below, because the mini month puts its days into the box only
  // when drawn as open.
  renderCalendarViews()

  const box = document.getElementById(PANELS[panel].box)!
  const button = document.getElementById(PANELS[panel].button)!
  const close = () => closePanel(true)
  // On small screens the filters are a sheet over the page.
  const passing = panel === 'month' || !document.documentElement.classList.contains('shell-on')
  if (panel === 'filters') keepBeside(box, passing ? button : null, listening.signal)
  removeLayer = pushLayer({ box, onEscape: close, passing, tabStops: true, ...(!passing && { onBack: close }) })
  const onClick = (event: Event) => {
    const path = event.composedPath()
    // The click that opened the panel can still bubble up to this listener; its path holds the
    // button, so it closes nothing.
    if (!path.includes(box) && !path.includes(button)) closePanel()
  }
  document.addEventListener('click', onClick, { signal: listening.signal })
  box.querySelector<HTMLElement>('input, [aria-pressed="true"]')?.focus({ preventScroll: true })
}

function keepBeside(box: HTMLElement, button: HTMLElement | null, signal: AbortSignal): void {
  box.removeAttribute('style')
  if (!button) return
  const place = (event?: Event) => {
    // Scrolling inside the box does not move its button, so the place need not be worked out
    // again.
    if (event?.target instanceof Node && box.contains(event.target)) return
    placeBeside(box, button)
  }
  place()
  window.addEventListener('scroll', place, { capture: true, signal })
  window.addEventListener('resize', place, { signal })
}
