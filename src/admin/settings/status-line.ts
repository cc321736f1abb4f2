import { html, type TemplateResult } from 'lit-html'
import { showToast } from '../../shared/ui/layers/toast.ts'

const SHOWN_MS = 4000
const NOTHING = { text: '', isError: false }

/** What became of the last press, for as long as people look for it. */
export class StatusLine {
  private told = NOTHING

  constructor(
    private readonly id: string,
    private readonly redraw: () => void,
  ) {}

  tell(text: string, isError = false): void {
    const told = { text, isError }
    this.told = told
    this.redraw()
    if (!text) return
    // Who went on before the answer came still has to hear of a failure.
    if (isError && !document.getElementById(this.id)) showToast(text, 'error')
    setTimeout(() => {
      if (this.told === told) this.tell('')
    }, SHOWN_MS)
  }

  clear(): void {
    this.told = NOTHING
  }

  draw(): TemplateResult {
    const { text, isError } = this.told
    return html`<p id=${this.id} class="status-line ${isError ? 'is-error' : ''}" role="status">${text}</p>`
  }
}
