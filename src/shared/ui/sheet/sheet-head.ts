import { html, nothing, type TemplateResult } from 'lit-html'
import { icon } from '../page/icons.ts'

export interface SheetHeadOptions {
  title?: string
  /** Names the dialog: its `aria-labelledby`. */
  titleId: string
  close: (reason: 'close' | 'pull') => void
  /** A button left of the title, such as the way back. */
  lead?: unknown
}

/** What every sheet begins with. On phones the sheet can be pulled down by it. */
export function sheetHead({ title, titleId, close, lead }: SheetHeadOptions): TemplateResult {
  return html`<div class="es-head" @pointerdown=${pullToClose(() => close('pull'))}>
    <div class="sheet-grip es-grab"></div>
    <div class="es-lead">${lead ?? nothing}</div>
    <h2 class="es-title" id=${titleId} tabindex="-1">${title ?? nothing}</h2>
    <button type="button" class="btn btn-icon es-close" aria-label="Close" @click=${() => close('close')}>
      ${icon('x')}
    </button>
  </div>`
}

/** Far enough to mean it, in pixels; a quick flick needs less. */
const FAR = 120
const FLICK = { way: 30, speed: 0.5 }

/** Pressing starts to pull the sheet. Given to whatever carries the grip of a sheet at the bottom edge. */
export const pullToClose = (close: () => void) => (start: PointerEvent) => {
  const head = start.currentTarget as HTMLElement
  const panel = head.closest<HTMLElement>('[role="dialog"]')
  const isDialog = !head.querySelector('.sheet-grip')?.getClientRects().length
  if (!panel || isDialog || !start.isPrimary || (start.target as Element).closest('button, input')) return
  const letGo = new AbortController()
  const { signal } = letGo
  let way = 0
  head.setPointerCapture(start.pointerId)
  panel.style.transition = 'none'
  const move = (event: PointerEvent) => {
    way = Math.max(0, event.clientY - start.clientY)
    panel.style.translate = `0 ${way}px`
  }
  const end = (event: PointerEvent) => {
    letGo.abort()
    panel.style.transition = 'translate var(--move) var(--ease)'
    panel.style.translate = ''
    const speed = way / (event.timeStamp - start.timeStamp)
    if (event.type === 'pointerup' && (way > FAR || (way > FLICK.way && speed > FLICK.speed))) close()
  }
  head.addEventListener('pointermove', move, { signal })
  head.addEventListener('pointerup', end, { signal })
  head.addEventListener('pointercancel', end, { signal })
}
