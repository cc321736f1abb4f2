import { html, type TemplateResult } from 'lit-html'

/** A mail address that breaks before the @ where it is longer than its line. */
export function mailAddress(email: string): TemplateResult {
  const [name, ...place] = email.split(/(?=@)/)
  return html`${name}<wbr />${place}`
}
