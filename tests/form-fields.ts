import type { ElementHandle, Locator } from '@playwright/test'

/** The fields of whatever form is open, found and filled in by themselves. */

export type Kind = 'text' | 'email' | 'tel' | 'amount' | 'number' | 'date' | 'time' | 'choice' | 'switch'

export interface Field {
  /** Its label, and the number of those that are called the same. */
  name: string
  /** The name that it had when the form opened: what is chosen may take others away, and the numbers with them. */
  mark: string
  kind: Kind
  value: string
  /** Of a list: the values to choose from. */
  choices: string[]
  longest: number
}

const MARK = 'data-field'

/** Those that somebody can fill in now. What is searched for or added as a tag is no field of its own. */
export const fieldsOf = (form: Locator): Promise<Field[]> =>
  form.evaluate((root, MARK) => {
    const isShown = (element: Element | null) => element?.getClientRects().length && !element.closest('[inert]')
    const kindOf = (control: Element): Kind | null => {
      if (control.matches('[role="switch"], [type="checkbox"]')) return 'switch'
      if (control.matches('select')) return 'choice'
      if (control.matches('textarea')) return 'text'
      if (control.matches('[role="combobox"], [placeholder^="Search"], [enterkeyhint]')) return null
      const { type, inputMode } = control as HTMLInputElement
      if (type === 'date' || type === 'time' || type === 'email' || type === 'tel') return type
      if (control.closest('.amt')) return 'amount'
      if (type === 'number' || inputMode === 'numeric') return 'number'
      return type === 'text' || type === 'url' ? 'text' : null
    }
    const textOf = (element?: Element | null) => element?.textContent?.replace(/\s+/g, ' ').trim() ?? ''
    const labelOf = (named: Element) =>
      named.getAttribute('aria-label') ||
      textOf(document.getElementById(named.getAttribute('aria-labelledby') ?? '')) ||
      textOf(root.querySelector(`label[for="${CSS.escape(named.id)}"]`)) ||
      textOf(named.closest('label') ?? named.closest('.fld')?.querySelector('label, .fld-label'))
    const isKnown = root.querySelector(`[${MARK}]`) !== null
    const counts = new Map<string, number>()
    return [...root.querySelectorAll('input, select, textarea, [role="switch"]')].flatMap((control) => {
      const field = control as HTMLInputElement & HTMLSelectElement
      const kind = kindOf(control)
      // Lists are drawn beside the select.
      const seen = kind === 'choice' ? control.nextElementSibling?.querySelector('button') : control
      if (!kind || !seen || !isShown(seen) || field.disabled || field.readOnly) return []
      // With a button of its own.
      if (root.contains(control.closest('form'))) return []
      const label = labelOf(seen).replace(kind === 'choice' ? /: .*/ : / \(optional\)$/, '')
      const count = (counts.get(label) ?? 0) + 1
      counts.set(label, count)
      const name = count > 1 ? `${label} (${count})` : label
      const mark = control.getAttribute(MARK) ?? (isKnown ? `${name}, new` : name)
      control.setAttribute(MARK, mark)
      const isOn = field.checked || control.getAttribute('aria-checked') === 'true'
      const value = kind === 'switch' ? String(isOn) : field.value
      const choices = kind === 'choice' ? [...field.options].map(({ value }) => value) : []
      return { name, mark, kind, value, choices, longest: field.maxLength > 0 ? field.maxLength : 1_000 }
    })
  }, MARK)

export interface Entry {
  field: Field
  value: string
}

/**
 * Dates such as 01/05/27 are typed key by key: browsers make something else of them than of a date that is picked. All else
 * is filled in at once, as each question to a page takes its time.
 */
export async function fillIn(form: Locator, entries: readonly Entry[]): Promise<void> {
  const isTyped = ({ field, value }: Entry) => field.kind === 'date' && value.includes('/')
  for (const { field, value } of entries.filter(isTyped)) {
    await form.locator(`[${MARK}=${JSON.stringify(field.mark)}]`).focus()
    await form.page().keyboard.type(value.replaceAll('/', ''))
  }
  const others = entries.filter((entry) => !isTyped(entry))
  const values = others.map(({ field: { mark, kind }, value }) => ({ mark, kind, value }))
  await form.evaluate(
    (root, { values, MARK }) => {
      for (const { mark, kind, value } of values) {
        const field = root.querySelector<HTMLInputElement>(`[${MARK}=${JSON.stringify(mark)}]`)
        if (!field) continue
        field.focus()
        if (kind === 'switch') {
          // One may have switched others with it.
          if (String(field.checked || field.ariaChecked === 'true') !== value) field.click()
        } else {
          field.value = value
          if (kind !== 'choice') field.dispatchEvent(new Event('input', { bubbles: true }))
          field.dispatchEvent(new Event('change', { bubbles: true }))
        }
      }
      ;(document.activeElement as HTMLElement).blur()
    },
    { values, MARK },
  )
}

export interface Outcome {
  state: 'saved' | 'refused' | 'waits'
  /** The fields that say what is wrong with them, and what. */
  wrong: { mark: string; message: string }[]
  /** All that the form says. */
  told: string
}

/** What became of a press on Save. Questions are answered with yes. */
export const outcomeOf = (form: ElementHandle<Element>): Promise<Outcome> =>
  form.evaluate((root, MARK): Outcome => {
    const textOf = (element?: Element | null) => element?.textContent?.replace(/\s+/g, ' ').trim() ?? ''
    const nothing = { wrong: [], told: '' }
    const question = [...document.querySelectorAll<HTMLElement>('[role="alertdialog"] .es-ask-yes')].at(-1)
    question?.click()
    if (question) return { state: 'waits', ...nothing }
    if (!root.isConnected || !root.getClientRects().length) return { state: 'saved', ...nothing }
    if (root.querySelector('[inert], [aria-busy="true"]')) return { state: 'waits', ...nothing }
    const told = [...root.querySelectorAll('[role="alert"], .status-line')].map(textOf).filter(Boolean).join(' ')
    if (/Saved\b.*✓/.test(told)) return { state: 'saved', ...nothing }
    // A list and its select say the same.
    const wrong = [...root.querySelectorAll('[aria-invalid="true"]:not(.cdd *)')].map((control) => ({
      mark: control.getAttribute(MARK) ?? control.id,
      message:
        (control.getAttribute('aria-describedby') ?? '')
          .split(' ')
          .map((id) => document.getElementById(id))
          .filter((line) => line?.matches('.fld-err'))
          .map(textOf)
          .join(' ') || textOf(control.closest('.fld')?.querySelector('.fld-err')),
    }))
    return wrong.length || told ? { state: 'refused', wrong, told } : { state: 'waits', ...nothing }
  }, MARK)
