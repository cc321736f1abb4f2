/*
 * Wraps chart content as focusable marks and shows one shared tooltip for whichever mark is
 * pointed at or focused. The texts are stored on the element by mark and read back by showTip, so
 * the event handlers need no chart data. Moving focus with the arrow keys brings up the next tip
 * through the focus events that follow.
 */
import { html, render, type TemplateResult } from 'lit-html'
import { fmtText, isHidden, mayNotSeePrices } from '../../shared/business/money.ts'

/**
 * The marks of a chart: each tells its value to those who point at it, reach it with the keyboard or hear it. Tab goes
 * to a chart's first mark, the arrow keys from there along the others.
 */

interface Mark {
  label: string
  value: number
  isMoney: boolean
  index: number
  className: string
}

const TIP_GAP = 6

export function mark({ label, value, isMoney, index, className }: Mark, content: TemplateResult): TemplateResult {
  const text = isMoney ? fmtText(value) : String(value)
  return html`<div
    class="an-mark ${className}"
    role="img"
    tabindex=${index === 0 ? 0 : -1}
    aria-label="${label}: ${text}"
    data-label=${label}
    data-value=${text}
    ?data-money=${isMoney}
  >
    ${content}
  </div>`
}

/**
 * Made for one listener on a common container: pointerover and focusin bubble, so marks drawn
 * later need no listeners of their own.
 */
export function markEvents(event: Event): void {
  const found = (event.target as Element).closest<HTMLElement>('.an-mark')
  if (!found) return
  if (event instanceof KeyboardEvent) onKey(event, found)
  else if (event.type === 'pointerover' || event.type === 'focusin') showTip(found)
  else hideTip()
}

function onKey(event: KeyboardEvent, from: HTMLElement): void {
  if (event.key === 'Escape') return hideTip()
  // Going by the parent keeps the arrow keys within one chart.
  const marks = [...from.parentElement!.querySelectorAll<HTMLElement>('.an-mark')]
  const at = marks.indexOf(from)
  const next = {
    ArrowRight: at + 1,
    ArrowDown: at + 1,
    ArrowLeft: at - 1,
    ArrowUp: at - 1,
    Home: 0,
    End: marks.length - 1,
  }[event.key]
  // Other keys, Tab among them, keep their normal effect; the handled ones would otherwise scroll
  // the page.
  if (next === undefined) return
  event.preventDefault()
  // Past either end there is no mark, so focus stays where it is.
  marks[next]?.focus()
}

const tipElement = () => document.getElementById('an-tip')

export function hideTip(): void {
  tipElement()?.toggleAttribute('hidden', true)
}

function showTip(over: HTMLElement): void {
  const tip = tipElement()
  const { label, value, money } = over.dataset
  // The data-money attribute carries no value, so its presence is what counts. Amounts get no tip
  // while prices are hidden or barred.
  if (!tip || (money !== undefined && (isHidden() || mayNotSeePrices()))) return
  render(html`<strong>${value}</strong><span>${label}</span>`, tip)
  // Filled and unhidden before it is measured, as a hidden element has a width and height of 0.
  tip.hidden = false
  const view = tip.parentElement!.getBoundingClientRect()
  const at = over.getBoundingClientRect()
  const middle = at.left + at.width / 2 - view.left - tip.offsetWidth / 2
  // Positions are relative to the tip's parent. In a parent 300 wide, a tip 80 wide stays between
  // 0 and 220, so a middle of -20 becomes 0.
  tip.style.left = `${Math.max(0, Math.min(middle, view.width - tip.offsetWidth))}px`
  tip.style.top = `${at.top - view.top - tip.offsetHeight - TIP_GAP}px`
}
