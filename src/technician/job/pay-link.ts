import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { buildPayLink } from '../../shared/money/payable-invoice.ts'
import { copyText } from '../../shared/platform/clipboard.ts'
import { canShare, share } from '../../shared/platform/share.ts'
import { card } from '../../shared/ui/card.ts'
import { icon } from '../../shared/ui/icons.ts'
import { showToast } from '../../shared/ui/toast.ts'

/** The page on which the customer pays the job's newest invoice, once that was sent. */
export function payLinkCard(job: JobRecord): TemplateResult | typeof nothing {
  const link = buildPayLink(job)
  if (!link) return nothing
  return card(
    { id: 'dj-share-payment-section', title: 'Share Payment Link' },
    html`<div class="fld">
        <input
          id="dj-share-payment-input"
          aria-label="Payment link"
          readonly
          .value=${link}
          @focus=${(event: Event) => (event.currentTarget as HTMLInputElement).select()}
        />
      </div>
      <div class="dj-pair">
        <button type="button" class="btn" id="dj-share-payment-copy" @click=${() => copy(link)}>
          ${icon('copy')}Copy Link
        </button>
        ${
          canShare
            ? html`<button type="button" class="btn" id="dj-share-payment-share" @click=${() => share({ title: `Invoice #${job.jobNumber}`, text: 'Here is your payment link:', url: link })}>
                ${icon('send')}Share
              </button>`
            : nothing
        }
      </div>`,
  )
}

async function copy(link: string): Promise<void> {
  const field = document.getElementById('dj-share-payment-input') as HTMLInputElement
  field.select()
  // The old way still works in web views that refuse the new one.
  if ((await copyText(link)) || document.execCommand('copy')) showToast('Payment link copied', 'success')
  else showToast('Select the link and copy it')
}
