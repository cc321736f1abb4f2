/**
 * Boils the controls in a container down to one string of their states in document order, and
 * tells native form fields from other elements.
 */
const CONTROLS = 'input, select, textarea, [role="switch"], [aria-checked], [aria-pressed]'

/** Everything that was filled in, as one text: two that differ mean that the form changed. */
export function snapshot(container: Element | null | undefined): string {
  return [...(container?.querySelectorAll(CONTROLS) ?? [])].map(stateOf).join('\u0001')
}

function stateOf(control: Element): string {
  // Checkboxes and radios go first, because their value stays the same whether they are ticked or
  // not.
  if (control instanceof HTMLInputElement && /^(checkbox|radio)$/.test(control.type)) return control.checked ? '1' : '0'
  if (isField(control)) return control.value
  return control.getAttribute('aria-checked') ?? control.getAttribute('aria-pressed') ?? ''
}

export type FieldControl = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

export function isField(element: unknown): element is FieldControl {
  return (
    element instanceof HTMLInputElement ||
    element instanceof HTMLSelectElement ||
    element instanceof HTMLTextAreaElement
  )
}
