import './link-field.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { copyText } from '../../platform/clipboard.ts'
import { canShare, share } from '../../platform/share.ts'
import { showToast } from '../layers/toast.ts'

export interface LinkFieldOptions {
  id: string
  label: string
  link: string
  /** What the person reads once it is copied. */
  copied: string
  /** What goes with the link to the device's other apps. */
  shareAs?: { title: string; text: string }
}

/** A link to hand on in any way. */
export function linkField({ id, label, link, copied, shareAs }: LinkFieldOptions): TemplateResult {
  return html`<div class="fld link-field">
    <label for=${id}>${label}</label>
    <div class="flow link-field-line">
      <input id=${id} readonly .value=${link} @focus=${selectAll} />
      <button type="button" class="btn" @click=${() => copyLink(id, copied)}>Copy Link</button>
      ${
        canShare && shareAs
          ? html`<button type="button" class="btn" @click=${() => share({ ...shareAs, url: link }).catch(console.warn)}>
              Share
            </button>`
          : nothing
      }
    </div>
  </div>`
}

const selectAll = (event: Event) => (event.currentTarget as HTMLInputElement).select()

async function copyLink(id: string, copied: string): Promise<void> {
  const field = document.getElementById(id) as HTMLInputElement | null
  if (!field) return
  field.select()
  // The old way still works in web views that refuse the new one.
  const isCopied = (await copyText(field.value)) || document.execCommand('copy')
  showToast(isCopied ? copied : 'Select the link and copy it', 'success')
}
