import './sections.css'
import { html, type TemplateResult } from 'lit-html'

export interface Section {
  id: string
  label: string
  content: unknown
}

/** A long page with its sections at hand: beside it where there is room, else in a line that stays at the top. */
export function sections(label: string, entries: readonly Section[]): TemplateResult {
  return html`<div class="secs">
    <div class="secs-page">
      <nav class="secs-nav" aria-label=${label}>
        ${entries.map(
          ({ id, label }, at) =>
            html`<a href="#${id}" aria-current=${at === 0 ? 'true' : 'false'} @click=${go}>${label}</a>`,
        )}
      </nav>
      <div class="secs-body">
        ${entries.map(({ id, label, content }) => html`<section id=${id} aria-label=${label} tabindex="-1">${content}</section>`)}
      </div>
    </div>
  </div>`
}

/** Not by the address: that belongs to the views and to the Back button. */
function go(event: Event): void {
  event.preventDefault()
  const link = event.currentTarget as HTMLAnchorElement
  const section = sectionOf(link)
  section?.scrollIntoView({ block: 'start' })
  section?.focus({ preventScroll: true })
  mark(link)
  // A short section near the end can't come to the top; it stays marked all the same.
  hasJumped = true
}

const sectionOf = (link: HTMLAnchorElement) => document.getElementById(link.getAttribute('href')!.slice(1))

let hasJumped = false
let isWaiting = false

// One listener serves every such page, whatever scrolls it.
document.addEventListener('scroll', followScroll, { capture: true, passive: true })

function followScroll(): void {
  if (isWaiting) return
  isWaiting = true
  requestAnimationFrame(() => {
    isWaiting = false
    if (!hasJumped) for (const body of document.querySelectorAll('.secs-body')) markPlace(body)
    hasJumped = false
  })
}

/** The reader's eye moves down the window as the page moves up, so that the first and the last section get their turn. */
function markPlace(body: Element): void {
  const { top, height } = body.getBoundingClientRect()
  const view = window.innerHeight
  const progress = Math.min(1, Math.max(0, -top / Math.max(1, height - view)))
  const links = [...(body.previousElementSibling?.querySelectorAll('a') ?? [])]
  const read = links.findLast((link) => (sectionOf(link)?.getBoundingClientRect().top ?? view) < progress * view)
  const current = read ?? links[0]
  if (current && current.ariaCurrent !== 'true') mark(current)
}

function mark(current: HTMLAnchorElement): void {
  const nav = current.parentElement!
  for (const link of nav.querySelectorAll('a')) link.ariaCurrent = String(link === current)
  nav.scrollTo({ left: current.offsetLeft - (nav.clientWidth - current.offsetWidth) / 2 })
}
