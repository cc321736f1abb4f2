import './full-page.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { pushLayer, topLayer } from '../ui/layers/layers.ts'
import { keepFocus, rememberOpener } from '../ui/layers/opener.ts'
import { icon } from '../ui/page/icons.ts'
import { onChange } from './store.ts'

export interface FullPageContent {
  /** A heading with the page's `titleId`, buttons beside it and, in an `fp-below`, what else stays while the rest scrolls. */
  head: unknown
  body: unknown
  foot?: unknown
}

interface FullPageOptions {
  className: string
  titleId: string
  closeLabel: string
  /** The way back stands first, as people know it from their phone. */
  back?: boolean
  /** Its buttons come after what is filled in. */
  isForm?: boolean
  /** Called again whenever the working set changed. */
  draw: () => FullPageContent
  /** Answers true when Escape closed something on the page instead. */
  onEscape?: () => boolean
  /** Takes the place of closing, however people leave: for pages that have to save first. */
  onLeave?: () => unknown
  onClose: () => void
}

export interface FullPage {
  readonly root: HTMLElement
  redraw(): void
  /** Shows a record from its beginning: the first one, or another on the same page. */
  begin(): void
  close(): void
}

/** One record on a page of its own: all of a phone's screen, a large dialog where there is more room. Draws with `begin`. */
export function openFullPage(options: FullPageOptions): FullPage {
  const { className, titleId, closeLabel, back, isForm, draw, onEscape, onLeave = close, onClose } = options
  const returnFocus = rememberOpener()
  const root = document.createElement('div')
  root.className = `fp ${className}`
  document.body.append(root)
  const leave = () => {
    if (!onEscape?.()) onLeave()
  }
  const removeLayer = pushLayer({ box: root, onEscape: leave, onBack: leave, onLeave })
  const stopDrawing = onChange(redraw)
  return { root, redraw, begin, close }

  function close(): void {
    const wasOnTop = topLayer()?.box === root
    stopDrawing()
    removeLayer()
    root.remove()
    // What opened above this page keeps the focus.
    if (wasOnTop) returnFocus()
    onClose()
  }

  function begin(): void {
    redraw()
    root.querySelector('.fp-body')!.scrollTop = 0
    root.querySelector<HTMLElement>('.fp-close')!.focus({ preventScroll: true })
  }

  function redraw(): void {
    keepFocus(() => render(content(draw()), root))
  }

  function content({ head, body, foot }: FullPageContent): TemplateResult {
    // What people mostly come for: it stands below all else, and is the keyboard's next stop.
    const bar = foot ? html`<div class="fp-foot">${foot}</div>` : nothing
    return html`<div class="fp-scrim" @click=${onLeave}></div>
        <section class="fp-page" role="dialog" aria-modal="true" aria-labelledby=${titleId}>
          <div class="fp-head ${back ? 'fp-head-back' : ''}">
            ${head}
            <button type="button" class="btn btn-icon fp-close" aria-label=${closeLabel} @click=${onLeave}>
              ${icon(back ? 'back' : 'x')}
            </button>
          </div>
          ${isForm ? nothing : bar}
          <div class="fp-body">${body}</div>
          ${isForm ? bar : nothing}
        </section>`
  }
}
