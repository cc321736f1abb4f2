import './document-preview.css'
import { html, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'

export interface DocumentPreviewOptions {
  id: string
  /** What people hear: "Invoice 1042". */
  title: string
  /** The whole document as markup, with its data escaped. */
  markup: string
  /** Documents for paper keep their layout and get smaller; others flow to the width there is. */
  paper?: boolean
  /** What the page does to the document, in which no script runs. */
  onLoad?: (document: ParentNode) => void
}

const LETTER_WIDTH = 816

/**
 * A document that leaves the page, as its reader will see it. No script runs in it; the page itself may still measure
 * and print it, and its links open elsewhere.
 */
export function documentPreview({ id, title, markup, paper = false, onLoad }: DocumentPreviewOptions): TemplateResult {
  return html`<div class="doc" ${ref(watch)}>
    <iframe
      id=${id}
      title=${title}
      sandbox="allow-same-origin allow-modals allow-popups allow-popups-to-escape-sandbox"
      data-width=${paper ? LETTER_WIDTH : ''}
      .srcdoc=${markup}
      @load=${(event: Event) => prepare(event.currentTarget as HTMLIFrameElement, onLoad)}
    ></iframe>
    <div class="doc-print"></div>
  </div>`
}

/** Opens the device's print dialog, which also saves as PDF, with the document alone. */
export function printPreview(id: string): void {
  const frame = document.getElementById(id) as HTMLIFrameElement | null
  frame?.contentWindow?.focus()
  frame?.contentWindow?.print()
}

const widths = new ResizeObserver((entries) => {
  for (const { target } of entries) layOut(target.querySelector('iframe'))
})

function watch(box?: Element): void {
  if (box) widths.observe(box)
}

function prepare(frame: HTMLIFrameElement, onLoad?: DocumentPreviewOptions['onLoad']): void {
  const page = frame.contentDocument
  if (!page) return
  const base = page.createElement('base')
  base.target = '_blank'
  page.head.append(base)
  // Keys pressed in a frame stay in it, and whoever clicked on the document couldn't close the sheet around it.
  page.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') frame.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  })
  copyForPrint(frame, page, onLoad)
  onLoad?.(page)
  lengths.observe(page.body)
}

/** The frame runs no scripts; what leaves it must not bring any. */
function withoutScripts(part: Node): Node {
  const whole = document.implementation.createHTMLDocument().createElement('div')
  whole.append(part.cloneNode(true))
  for (const element of whole.querySelectorAll('*')) {
    if (element.matches('script, iframe, object, embed')) element.remove()
    for (const { name } of [...element.attributes]) if (name.startsWith('on')) element.removeAttribute(name)
  }
  return whole.firstChild ?? document.createTextNode('')
}

/** Whoever prints the page around the document gets the document alone. A frame would be cut where the paper ends. */
function copyForPrint(frame: HTMLIFrameElement, page: Document, onLoad: DocumentPreviewOptions['onLoad']): void {
  const copy = document.createElement('div')
  const root = copy.attachShadow({ mode: 'closed' })
  const parts = [...page.querySelectorAll('style'), ...page.body.childNodes]
  root.append(...parts.map((part) => document.importNode(withoutScripts(part), true)))
  onLoad?.(root)
  frame.nextElementSibling?.replaceChildren(copy)
}

const CLICK_MS = 300

/**
 * Safari tells nobody of keys in a frame without scripts. Whoever clicked on a document therefore goes on in the page
 * around it; whoever marks text may want to copy it.
 */
window.addEventListener('blur', () => {
  const frame = document.activeElement
  if (!(frame instanceof HTMLIFrameElement) || !frame.matches('.doc > :hover')) return
  setTimeout(() => {
    if (frame.contentDocument?.getSelection()?.isCollapsed !== false) window.focus()
  }, CLICK_MS)
})

/** Documents get longer when something in them is opened. */
const lengths = new ResizeObserver((entries) => {
  for (const { target } of entries) {
    const frame = target.ownerDocument.defaultView?.frameElement as HTMLIFrameElement | null | undefined
    if (!frame) continue
    frame.dataset.laidOut = ''
    layOut(frame)
  }
})

/** As high as the document, so that only the page around it scrolls. */
function layOut(frame: HTMLIFrameElement | null): void {
  const page = frame?.contentDocument?.documentElement
  const room = frame?.parentElement?.clientWidth
  // Its own new height is no reason to measure again.
  if (!page || !room || frame.dataset.laidOut === String(room)) return
  frame.dataset.laidOut = String(room)
  const width = Number(frame.dataset.width) || room
  const scale = Math.min(1, room / width)
  frame.style.width = `${width}px`
  // A frame that is higher than its document would keep its height.
  frame.style.height = '0'
  const height = page.scrollHeight
  frame.style.height = `${height}px`
  frame.style.transform = `scale(${scale})`
  frame.parentElement!.style.height = `${Math.ceil(height * scale)}px`
}
