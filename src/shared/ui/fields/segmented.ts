import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { moveAlong } from '../layers/focus.ts'
import { type IconName, icon } from '../page/icons.ts'

export interface Segment<V extends string> {
  value: V
  label: string
  /** A second line, such as an amount. */
  sub?: string
  icon?: IconName
  /** Stands above the label. */
  picture?: TemplateResult
  /** The class of a colour dot before the label. */
  dot?: string
  disabled?: boolean
}

export interface SegmentedOptions<V extends string> {
  id?: string
  /** What people hear as the name of the whole choice. */
  label: string
  segments: readonly Segment<V>[]
  value: V | null | undefined
  /** For choices that are laid out in another way than in one row. */
  className?: string
  onPick?: (value: V) => void
}

/** One choice out of a few, all in sight. Marks the pick itself, so a form need not be drawn anew for it. */
export function segmented<V extends string>(options: SegmentedOptions<V>): TemplateResult {
  const { segments, value } = options
  const reached = segments.find((segment) => segment.value === value) ?? segments.find((segment) => !segment.disabled)
  const pick = (event: Event) => choose(event.currentTarget as HTMLElement, options)
  return html`<div
    class="seg ${options.className ?? ''}"
    role="radiogroup"
    id=${options.id || nothing}
    aria-label=${options.label}
    @keydown=${(event: KeyboardEvent) => moveAlong(event)?.click()}
  >
    ${segments.map(
      (segment) =>
        html`<button
          type="button"
          role="radio"
          data-value=${segment.value}
          aria-checked=${live(String(segment.value === value))}
          tabindex=${live(segment === reached ? '0' : '-1')}
          ?disabled=${segment.disabled}
          @click=${pick}
        >
          ${segment.picture ?? nothing}${segment.icon ? icon(segment.icon, 'sm') : nothing}${segment.dot ? html`<i class=${segment.dot}></i>` : nothing}${segment.label}
          ${segment.sub ? html`<small>${segment.sub}</small>` : nothing}
        </button>`,
    )}
  </div>`
}

function choose<V extends string>(button: HTMLElement, options: SegmentedOptions<V>): void {
  if (button.ariaChecked === 'true') return
  for (const other of button.parentElement!.querySelectorAll<HTMLElement>('[role="radio"]')) {
    other.ariaChecked = String(other === button)
    other.tabIndex = other === button ? 0 : -1
  }
  options.onPick?.(button.dataset.value as V)
}
