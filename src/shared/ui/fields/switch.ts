import './switch.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'

export interface SwitchOptions {
  id: string
  /** Id of the text that names the switch. */
  labelledBy?: string
  /** Its name where no single text says it. */
  label?: string
  describedBy?: string
  checked?: boolean
  disabled?: boolean
  onChange?: (on: boolean) => void
}

/** An on-off switch. It flips itself and then sends a `change` event that bubbles, like a checkbox. */
export function switchButton(options: SwitchOptions): TemplateResult {
  return html`<button
    type="button"
    role="switch"
    id=${options.id}
    class="pf-switch"
    aria-checked=${live(String(Boolean(options.checked)))}
    aria-labelledby=${options.labelledBy ?? nothing}
    aria-label=${options.label ?? nothing}
    aria-describedby=${options.describedBy ?? nothing}
    ?disabled=${options.disabled}
    @click=${flip}
    @change=${(event: Event) => options.onChange?.(isOn(event.currentTarget as Element))}
  >
    <span class="pf-switch-track"></span>
  </button>`
}

function isOn(element: Element | null | undefined): boolean {
  return element?.getAttribute('aria-checked') === 'true'
}

function flip(event: Event): void {
  const button = event.currentTarget as HTMLElement
  button.setAttribute('aria-checked', String(!isOn(button)))
  button.dispatchEvent(new Event('change', { bubbles: true }))
}

export interface SwitchRowOptions {
  id: string
  label: string
  checked?: boolean
  disabled?: boolean
  help?: string
  onChange?: (on: boolean) => void
}

/** A label with its switch; a tap anywhere in the row flips it. */
export function switchRow({ id, label, help, ...state }: SwitchRowOptions): TemplateResult {
  return html`<div class="es-switch-row ${state.disabled ? 'is-disabled' : ''}" data-es-switch=${id} @click=${flipByRow}>
    <span class="es-switch-text">
      <span id="${id}-label">${label}</span>
      ${help ? html`<span class="fld-help" id="${id}-help">${help}</span>` : nothing}
    </span>
    ${switchButton({ id, labelledBy: `${id}-label`, describedBy: help ? `${id}-help` : undefined, ...state })}
  </div>`
}

function flipByRow(event: Event): void {
  if ((event.target as Element).closest('a, button, input, select, textarea')) return
  ;(event.currentTarget as Element).querySelector<HTMLElement>('[role="switch"]')?.click()
}
