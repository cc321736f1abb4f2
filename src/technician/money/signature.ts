/*
 * Keeps the customer's signature and tells whether one is still missing. The signature field sets
 * png and the tick box sets isAway; both then call onChange, so that the owner can read problem
 * again. The preference is read at each use, and without it nothing is drawn or demanded.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { signatureField } from '../../shared/ui/fields/signature-field.ts'
import { tickBox } from '../../shared/ui/fields/tick-box.ts'

/** The customer's signature, which many businesses want before any money moves. */
export class Signature {
  png: string | null = null
  private isAway = false

  constructor(private readonly onChange: () => void) {}

  /** What still has to happen before money is taken. */
  get problem(): string {
    // One of the two is enough: a drawn signature or the ticked box.
    const isMissing = currentPrefs.pdf.require_signature && !this.isAway && !this.png
    return isMissing ? 'Ask the customer to sign above, or check "Customer not present".' : ''
  }

  draw(): TemplateResult | typeof nothing {
    if (!currentPrefs.pdf.require_signature) return nothing
    return html`<div>
      <div ?hidden=${this.isAway}>
        ${signatureField({
          id: 'cp-signature',
          label: 'Customer signature',
          onChange: (png) => {
            this.png = png
            this.onChange()
          },
        })}
      </div>
      ${tickBox({ label: 'Customer not present', checked: this.isAway, onChange: (on) => this.setAway(on) })}
    </div>`
  }

  /** Nobody signs who is not there. */
  get signed(): string | null {
    // Ticking the box only holds the image back; png stays, so unticking brings it into use again.
    return this.isAway ? null : this.png
  }

  private setAway(isAway: boolean): void {
    this.isAway = isAway
    this.onChange()
  }
}
