import { html, type TemplateResult } from 'lit-html'
import { copyText } from '../../platform/clipboard.ts'
import { icon } from '../page/icons.ts'
import { showToast } from './toast.ts'

/** Copies a text; `what` names it to those who hear the page, in lists with what it is `of`. `done` is said after it. */
export function copyButton(text: string, what: string, done?: string, of = ''): TemplateResult {
  return html`<button type="button" class="btn btn-icon" aria-label=${`Copy ${what} ${of}`.trim()} @click=${() => copyAndTell(text, what, done)}>
    ${icon('copy')}
  </button>`
}

export async function copyAndTell(text: string, what: string, done = 'Copied'): Promise<void> {
  if (await copyText(text)) showToast(done, 'success')
  else showToast(`Copy the ${what}: ${text}`)
}
