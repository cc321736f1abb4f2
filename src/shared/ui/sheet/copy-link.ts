import { html } from 'lit-html'
import { copyText } from '../../platform/clipboard.ts'
import { showToast } from '../layers/toast.ts'
import { open } from './edit-sheet.ts'

/** Where the clipboard refuses, a link stands in a box to copy from: it is too long to be typed. */
export async function copyLink(link: string, done: string): Promise<void> {
  if (await copyText(link)) return showToast(done, 'success')
  const label = 'Copy this link:'
  const select = (event: Event) => (event.currentTarget as HTMLInputElement).select()
  const box = html`<input class="control" id="link-to-copy" aria-label=${label} readonly .value=${link} @focus=${select} />`
  open({ title: label, body: box, initialFocus: '#link-to-copy' }).setFooterHidden(true)
}
