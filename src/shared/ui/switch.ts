import './switch.css'
import { html, type TemplateResult } from 'lit-html'

export interface SwitchOptions {
  id: string
  /** Id of the text that names the switch. */
  labelledBy: string
  on: boolean
  disabled?: boolean
  onPress: () => void
}

/** An on-off switch for settings that hold at once. */
export function switchButton({ id, labelledBy, on, disabled = false, onPress }: SwitchOptions): TemplateResult {
  return html`<button
    type="button"
    role="switch"
    id=${id}
    class="pf-switch"
    aria-checked=${String(on)}
    aria-labelledby=${labelledBy}
    ?disabled=${disabled}
    @click=${onPress}
  >
    <span class="pf-switch-track"></span>
  </button>`
}
