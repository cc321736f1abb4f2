import { html, type TemplateResult } from 'lit-html'
import { copyText } from '../platform/clipboard.ts'
import { open } from './edit-sheet.ts'
import { icon } from './icons.ts'
import { showToast } from './toast.ts'

/** Copies a text; `what` names it to those who hear the page, `done` is said after it. */
export function copyButton(text: string, what: string, done?: string): TemplateResult {
  return html`<button type="button" class="btn btn-icon" aria-label="Copy ${what}" @click=${() => copyAndTell(text, what, done)}>
    ${icon('copy')}
  </button>`
}

export async function copyAndTell(text: string, what: string, done = 'Copied'): Promise<void> {
  if (await copyText(text)) showToast(done, 'success')
  else showToast(`Copy the ${what}: ${text}`)
}

/** Where the clipboard refuses, a link stands in a box to copy from: it is too long to be typed. */
export async function copyLink(link: string, done: string): Promise<void> {
  if (await copyText(link)) return showToast(done, 'success')
  const label = 'Copy this link:'
  const select = (event: Event) => (event.currentTarget as HTMLInputElement).select()
  const box = html`<input class="control" id="link-to-copy" aria-label=${label} readonly .value=${link} @focus=${select} />`
  open({ title: label, body: box, initialFocus: '#link-to-copy' }).setFooterHidden(true)
}
