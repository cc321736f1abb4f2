import './full-page.css'
import { html, nothing, render } from 'lit-html'
import { rememberOpener } from '../ui/focus.ts'
import { icon } from '../ui/icons.ts'
import { pushLayer, topLayer } from '../ui/layers.ts'
import { onChange } from './store.ts'

export interface FullPageContent {
  title: unknown
  /** Buttons beside the title. */
  actions?: unknown
  /** Stays below the title while the rest scrolls. */
  bar?: unknown
  body: unknown
  /** Stays at the bottom: what to do next. */
  foot?: unknown
}

export interface FullPage {
  /** What scrolls. */
  readonly body: HTMLElement
  redraw(): void
  close(): void
  focusClose(): void
}

interface FullPageOptions {
  className: string
  closeLabel: string
  /** The way back stands first, as people know it from their phone. */
  back?: boolean
  /** Called again whenever the working set changed. */
  draw: () => FullPageContent
  onClose: () => void
}

/** One record on a page of its own: all of a phone's screen, a large dialog where there is more room. */
export function openFullPage({ className, closeLabel, back, draw, onClose }: FullPageOptions): FullPage {
  const returnFocus = rememberOpener()
  const root = document.createElement('div')
  root.className = `fp ${className}`
  document.body.append(root)
  const removeLayer = pushLayer({ box: root, onEscape: close, onBack: close })
  const stopDrawing = onChange(redraw)
  redraw()
  const find = (selector: string) => root.querySelector<HTMLElement>(selector)!
  return { body: find('.fp-body'), redraw, close, focusClose: () => find('.fp-close').focus({ preventScroll: true }) }

  function close(): void {
    const wasOnTop = topLayer()?.box === root
    stopDrawing()
    removeLayer()
    root.remove()
    // What opened above this page keeps the focus.
    if (wasOnTop) returnFocus()
    onClose()
  }

  function redraw(): void {
    const { title, actions, bar, body, foot } = draw()
    const closeButton = html`<button type="button" class="btn btn-icon fp-close" aria-label=${closeLabel} @click=${close}>
      ${icon(back ? 'back' : 'x')}
    </button>`
    render(
      html`<div class="fp-scrim" @click=${close}></div>
        <section class="fp-page" role="dialog" aria-modal="true" aria-labelledby="${className}-title">
          <div class="fp-head ${back ? 'fp-head-back' : ''}">
            ${back ? closeButton : nothing}
            <h2 class="fp-title" id="${className}-title">${title}</h2>
            ${actions ?? nothing} ${back ? nothing : closeButton}
            ${bar ? html`<div class="fp-bar">${bar}</div>` : nothing}
          </div>
          <div class="fp-body">${body}</div>
          ${foot ? html`<div class="fp-foot">${foot}</div>` : nothing}
        </section>`,
      root,
    )
  }
}
