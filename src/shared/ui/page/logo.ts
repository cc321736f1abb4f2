import { html, type TemplateResult } from 'lit-html'

/** The product's own mark and name. */
export function logo(): TemplateResult {
  return html`<span class="logo" role="img" aria-label="Tovrena"
    ><img src="/brand/icon.svg" alt="" width="32" height="32" /><span aria-hidden="true">Tovrena</span></span
  >`
}
