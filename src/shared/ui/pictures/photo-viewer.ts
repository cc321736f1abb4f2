/*
 * Builds one full-screen dialog and keeps it in step with a horizontally scrolling strip of
 * photos. Scrolling is the source of truth: buttons and arrow keys only scroll the strip, and its
 * scroll event then updates the current index and redraws counter, buttons and hidden states.
 * Closing takes away the layer and the element before focus goes back to the opener.
 */
import './photo-viewer.css'
import { html, nothing, render } from 'lit-html'
import { pushLayer } from '../layers/layers.ts'
import { rememberOpener } from '../layers/opener.ts'
import { icon } from '../page/icons.ts'
import { type Photo, photoName } from './photo-grid.ts'

/** Shows photos over the whole screen, one at a time: swiped, by the arrow keys or by the buttons. */
export function openPhotoViewer(photos: readonly Photo[], start = 0): void {
  const returnFocus = rememberOpener()
  const root = document.createElement('div')
  root.className = 'pv'
  root.role = 'dialog'
  root.ariaModal = 'true'
  root.ariaLabel = 'Photos'
  root.tabIndex = -1
  let at = start

  // Escape, back and the button all end here; once the root is detached, a further call does
  // nothing.
  const close = () => {
    if (!root.isConnected) return
    removeLayer()
    root.remove()
    returnFocus()
  }
  /** Without an animation, which would swallow quick presses. */
  const show = (index: number) => {
    const strip = root.querySelector('.pv-photos')!
    strip.scrollTo({ left: index * strip.clientWidth, behavior: 'instant' })
  }
  // Leaves `at` alone, since `follow` sets it after the scroll. At either end the lookup finds no
  // photo, so nothing moves.
  const step = (by: number) => {
    if (photos[at + by]) show(at + by)
  }
  // Rounds to the nearest photo: 790 scrolled in a strip 400 wide gives 1.975, so index 2. A strip
  // without width keeps the old index instead of dividing by zero. Redrawing waits until the index
  // changes, as scroll events come in quick succession.
  const follow = ({ currentTarget }: Event) => {
    const { scrollLeft, clientWidth } = currentTarget as Element
    const shown = clientWidth ? Math.round(scrollLeft / clientWidth) : at
    if (shown === at) return
    at = shown
    draw()
  }
  const stepButton = (by: number, name: string, className: string) => html`<button
    type="button"
    class="btn btn-icon pv-step ${className}"
    aria-label=${name}
    aria-disabled=${String(!photos[at + by])}
    @click=${() => step(by)}
  >
    ${icon(by < 0 ? 'chevl' : 'chevr')}
  </button>`
  const draw = () =>
    render(
      html`<header class="apart pv-head">
          <p role="status">${photos.length > 1 ? `${at + 1} of ${photos.length}` : nothing}</p>
          <button type="button" class="btn btn-icon" aria-label="Close photo" @click=${close}>${icon('x')}</button>
        </header>
        <ul class="pv-photos" role="list" aria-label="Photos" tabindex="0" @scroll=${follow}>
          ${photos.map(
            (photo, index) => html`<li aria-hidden=${String(index !== at)}>
              ${photo.url ? html`<img src=${photo.url} alt=${photoName(photo, index)} />` : nothing}
            </li>`,
          )}
        </ul>
        ${
          photos.length > 1
            ? [stepButton(-1, 'Previous photo', 'pv-prev'), stepButton(1, 'Next photo', 'pv-next')]
            : nothing
        }`,
      root,
    )

  root.addEventListener('keydown', (event) => {
    const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (!by) return
    // Keeps the browser from also scrolling the focused strip by itself.
    event.preventDefault()
    step(by)
  })
  draw()
  document.body.append(root)
  const removeLayer = pushLayer({ box: root, onEscape: close, onBack: close })
  // Needs the strip drawn and in the page: a detached one has no width to multiply by.
  show(start)
  root.focus({ preventScroll: true })
}
