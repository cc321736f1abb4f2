import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { ref } from 'lit-html/directives/ref.js'
import { datePicker, hidesExample } from '../../fields/date-time-fields.ts'
import { asDropdown } from '../../fields/dropdown.ts'
import type { FieldControl } from './snapshot.ts'

type Choice = string | readonly [value: string, label: string]

export interface FieldOptions {
  id: string
  label: string
  /** For fields that explain themselves to the eye. */
  hiddenLabel?: boolean
  value?: string | number | null
  /** The kind of input; a text input when left out. */
  type?: string
  optional?: boolean
  help?: string
  /** Further attributes of the control; false leaves one out. */
  attrs?: Record<string, string | number | boolean>
  tag?: 'input' | 'select' | 'textarea'
  /** Choices of a select, each with its text or as one text for both. */
  options?: readonly Choice[]
  /** What a stored value is called that isn't among the options. Left out when it can be read itself. */
  storedLabel?: string | undefined
  /** Called with the present value at every change of it. */
  onInput?: (value: string) => void
}

type TextKey<Form> = { [Key in keyof Form]: Form[Key] extends string | null ? Key : never }[keyof Form] & string

/** Ties fields to the texts of a form: `const text = typedInto(form, 'sh')`, `field({ ...text('name'), label: 'Name' })`. */
export const typedInto =
  <Form extends object>(form: Form, prefix: string) =>
  <Key extends TextKey<Form>>(key: Key) => ({
    id: `${prefix}-${key}`,
    value: form[key] as string | null,
    onInput: (value: string) => {
      form[key] = value as Form[Key]
    },
  })

/** One labelled control with room for help and an error. */
export function field(options: FieldOptions): TemplateResult {
  const { id, help } = options
  return html`<div class="fld">
    <label for=${id} class=${options.hiddenLabel ? 'sr-only' : nothing}>${options.label}${options.optional ? html`<span class="es-opt"> (optional)</span>` : nothing}</label>
    ${controlOf(options)}
    ${help ? html`<p class="fld-help" id="${id}-help">${help}</p>` : nothing}
    <p class="fld-err" id="${id}-err" role="alert"></p>
  </div>`
}

function controlOf(options: FieldOptions): TemplateResult {
  const { id, attrs = {}, options: choices } = options
  const value = String(options.value ?? '')
  const help = options.help ? `${id}-help` : nothing
  const more = ref((element) => element && setAttributes(element, attrs))
  const tell = (event: Event) => options.onInput?.((event.currentTarget as FieldControl).value)

  if (options.tag === 'select' || choices) {
    return html`<select id=${id} aria-describedby=${help} @change=${tell} ${more} ${asDropdown()}>
      ${withStored(choices ?? [], value, options.storedLabel).map(
        // Browsers keep the place in the list, also when an entry above goes with the choice.
        ([key, text]) => html`<option value=${key} .selected=${key === value && live(true)}>${text}</option>`,
      )}
    </select>`
  }
  if (options.tag === 'textarea') {
    return html`<textarea id=${id} aria-describedby=${help} .value=${value} @input=${tell} ${more}></textarea>`
  }
  // Browsers write dates in their own order.
  if (options.type === 'date') {
    return datePicker({ id, value, describedBy: options.help && `${id}-help`, onPick: options.onInput })
  }
  // What is typed here is seldom about whoever holds the device, and a browser would offer them their own name.
  return html`<input
    id=${id}
    type=${options.type || 'text'}
    autocomplete="off"
    aria-describedby=${help}
    .value=${value}
    @input=${tell}
    ${more}
    ${options.type === 'time' ? hidesExample() : nothing}
  />`
}

/** Without its own entry the list would show the first one as if that were stored. */
function withStored(choices: readonly Choice[], value: string, label = `${value} (not in the list)`) {
  const entries = choices.map((choice) => (typeof choice === 'string' ? ([choice, choice] as const) : choice))
  return !value || entries.some(([key]) => key === value) ? entries : [...entries, [value, label] as const]
}

function setAttributes(element: Element, attrs: Record<string, string | number | boolean>): void {
  for (const [name, value] of Object.entries(attrs)) {
    if (typeof value === 'boolean') element.toggleAttribute(name, value)
    else element.setAttribute(name, String(value))
  }
}
