import { html, nothing, type TemplateResult } from 'lit-html'
import { type IconName, icon } from '../page/icons.ts'

export interface RowOptions {
  id?: string
  /** What stands first: an icon's name, an avatar, a seal, a picture. */
  lead?: IconName | TemplateResult
  /** Says above the title what it is: "Mobile", "Gate code". */
  label?: string
  title: unknown
  sub?: unknown
  /** An amount, a badge, a value. */
  end?: unknown
  /** The whole row leads there. */
  href?: string
  newTab?: boolean
  /** The whole row is a button and leads on. */
  onOpen?: (event: Event) => void
  /** The whole row is a button and takes this entry. */
  onPick?: (event: Event) => void
  /** Buttons of their own at the end. */
  actions?: unknown
  /** Says to those who hear the page what buttons like "Edit" are about. */
  group?: string
  /** The entry that is open or in force. */
  current?: boolean
  disabled?: boolean
}

/** The one line that lists, cards and settings are made of: a link, a contact, a label with its value, an entry. */
export function row(options: RowOptions): TemplateResult {
  const { id, actions, current, label, group } = options
  if (!actions) return pressable(options, `row ${label ? 'row-fact' : ''}`, id)
  return html`<div
    class="row row-split ${label ? 'row-fact' : ''}"
    id=${id ?? nothing}
    role=${group ? 'group' : nothing}
    aria-label=${group ?? nothing}
    aria-current=${current ? 'true' : nothing}
  >
    ${pressable({ ...options, current: false }, 'row-open')}<span class="row-actions">${actions}</span>
  </div>`
}

/** One framed list. Inside a card it takes the card's frame. */
export function rows(entries: unknown, label?: string): TemplateResult {
  return html`<div class="lists-grid" role=${label ? 'group' : nothing} aria-label=${label ?? nothing}>${entries}</div>`
}

function pressable(options: RowOptions, className: string, id?: string): TemplateResult {
  const { href, newTab, onOpen, onPick = onOpen, current, disabled } = options
  const mark = current ? 'true' : nothing
  if (href) {
    return html`<a
      class=${className}
      id=${id ?? nothing}
      href=${href}
      target=${newTab ? '_blank' : nothing}
      rel=${newTab ? 'noopener' : nothing}
      aria-current=${mark}
      >${content(options)}</a
    >`
  }
  if (onPick) {
    return html`<button
      type="button"
      class=${className}
      id=${id ?? nothing}
      aria-current=${mark}
      ?disabled=${disabled}
      @click=${onPick}
    >
      ${content(options)}
    </button>`
  }
  return html`<div class=${className} id=${id ?? nothing} aria-current=${mark}>${content(options)}</div>`
}

function content({ lead, label, title, sub, end, href, onOpen, actions }: RowOptions): TemplateResult {
  const leads = (href || onOpen) && !actions
  // The blanks between the parts are heard, not seen.
  return html`${typeof lead === 'string' ? icon(lead) : lead}
    <span class="row-main">
      ${label ? html`<span class="row-label">${label}</span> ` : nothing}<span class="row-title">${title}</span>
      ${sub ? html`<span class="row-sub">${sub}</span>` : nothing}
    </span>
    ${
      end === undefined && !leads
        ? nothing
        : html`<span class="row-tail">
            ${end === undefined ? nothing : html`<span class="row-end">${end}</span>`} ${leads ? icon('chevr', 'sm') : nothing}
          </span>`
    }`
}
