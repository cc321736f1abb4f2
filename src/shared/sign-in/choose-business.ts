import { html, type TemplateResult } from 'lit-html'
import { type Business, choose } from '../shell/business-switch.ts'

/**
 * Which of their businesses the person wants to open, where that cannot be known or the named one is none of theirs.
 * Which one opens without asking: `businessToOpen` in src/shared/sign-in/businesses.ts.
 */
export class BusinessChoice {
  private readonly chooser: HTMLElement

  constructor(
    private readonly lead: string,
    list: Business[],
    onPick: (business: Business) => void,
  ) {
    this.chooser = choose(list, { onPick })
  }

  draw(otherAccount: TemplateResult): TemplateResult {
    return html`<h1 id="si-choose" tabindex="-1">Choose a business</h1>
      <p class="muted small si-lead">${this.lead}</p>
      <div class="si-businesses">${this.chooser}</div>
      ${otherAccount}`
  }

  /** Once it is drawn. */
  focus(): void {
    document.getElementById('si-choose')?.focus()
  }
}
