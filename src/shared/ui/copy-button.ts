import { html, type TemplateResult } from 'lit-html'
import { copyText } from '../platform/clipboard.ts'
import { icon } from './icons.ts'
import { showToast } from './toast.ts'

/** Copies a text; `what` names it to those who hear the page. */
export function copyButton(text: string, what: string): TemplateResult {
  const copy = async () => {
    if (await copyText(text)) showToast('Copied', 'success')
    else showToast('Could not copy', 'error')
  }
  return html`<button type="button" class="btn btn-icon" aria-label="Copy ${what}" @click=${copy}>${icon('copy')}</button>`
}
