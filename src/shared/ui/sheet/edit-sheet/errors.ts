import { focusables } from '../../layers/focus.ts'
import { showToast } from '../../layers/toast.ts'
import { isField } from './snapshot.ts'

/** A message for the id of every field that is wrong now. */
export type FieldErrors = Record<string, string> | null | undefined

const INVALID = '[aria-invalid="true"]'
let unnamed = 0

const UNREAD: Record<string, string> = {
  date: 'Enter a date that exists, with its year.',
  time: 'Enter a whole time.',
  'datetime-local': 'Enter a date that exists, and a time.',
  number: 'Enter a number.',
}

/** What the field itself can't read. For the form around it is empty: half a date would be stored as none. */
export function faultOf(control: Element): string {
  if (!(control instanceof HTMLInputElement)) return ''
  const { badInput, customError } = control.validity
  if (badInput) return UNREAD[control.type] ?? 'This can’t be read.'
  return customError ? control.validationMessage : ''
}

/** Also where no form around the field checks it. */
export const tellFault = (control: Element) => afterPress(() => setFieldError(control, faultOf(control)))

/** Shows the message under the control, or takes it away when there is none. */
export function setFieldError(control: Element | null | undefined, message: string | null | undefined): void {
  const block = control?.closest('.fld') ?? control?.parentElement
  if (!control || !block) return
  const line = block.querySelector('.fld-err') ?? (message ? addErrorLine(control, block) : null)
  if (line) {
    line.id ||= errorId(control)
    line.textContent = message ?? ''
    describe(control, line.id, Boolean(message))
  }
  if (message) control.setAttribute('aria-invalid', 'true')
  else control.removeAttribute('aria-invalid')
}

/** For fields that store each change: leaving one whose value was refused tries again, though nothing changed in it. */
export const ifRefused = (store: (event: Event) => unknown) => (event: Event) =>
  (event.target as HTMLElement).ariaInvalid === 'true' && store(event)

export function clearFieldErrors(container: Element | null | undefined): void {
  for (const control of container?.querySelectorAll(INVALID) ?? []) setFieldError(control, '')
}

/**
 * Shows what is wrong with a whole form and moves to the first wrong field. Answers whether all is right. `tell` gets what
 * is wrong with fields that aren't drawn now, or an empty text.
 */
export function showErrors(body: Element, found: FieldErrors, tell: (message: string) => void): boolean {
  const unread = [...body.querySelectorAll('input[id]')].map((input) => [input.id, faultOf(input)] as const)
  const errors = { ...found, ...Object.fromEntries(unread.filter(([, fault]) => fault)) }
  for (const control of body.querySelectorAll('[id]')) {
    if (isField(control) || messageFor(errors, control.id)) setFieldError(control, messageFor(errors, control.id))
  }
  const wrong = Object.keys(errors ?? {}).filter((id) => messageFor(errors, id))
  const unseen = wrong.filter((id) => !drawn(id))
  tell([...new Set(unseen.map((id) => messageFor(errors, id)))].join(' '))
  const [first] = wrong
    .flatMap((id) => drawn(id) ?? [])
    .sort((a, b) => (a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1))
  if (!first) return wrong.length === 0
  const control = isField(first) ? first : (focusables(first)[0] ?? first)
  control.focus()
  // With the message below it.
  control.closest('.fld')?.scrollIntoView({ block: 'nearest' })
  return false
}

/** The field, if people can see it: it may belong to another step of the form. */
function drawn(id: string): HTMLElement | null {
  const field = document.getElementById(id)
  return (field?.closest('.fld') ?? field)?.getClientRects().length ? field : null
}

/** Tells about a wrong field once the person has left it, and takes the message back as soon as it is right. */
export function validateWhileTyping(body: HTMLElement, validate: () => FieldErrors): void {
  const onLeave = ({ target }: Event) => {
    if (isField(target) && target.id) afterPress(() => check(target, validate))
  }
  const onEntry = ({ target }: Event) => {
    if (isField(target) && target.id && target.matches(INVALID)) check(target, validate)
  }
  body.addEventListener('focusout', onLeave)
  body.addEventListener('input', onEntry)
  body.addEventListener('change', onEntry)
}

/** After a form was drawn anew: one entry can put another one right. */
export function recheckErrors(body: Element, validate: () => FieldErrors): void {
  // Controls outside of such blocks show their errors themselves.
  for (const control of body.querySelectorAll(`.fld ${INVALID}`)) check(control, validate)
}

function check(control: Element, validate: () => FieldErrors): void {
  setFieldError(control, faultOf(control) || messageFor(validate(), control.id))
}

let pressing = false
document.addEventListener('mousedown', () => (pressing = true), true)
document.addEventListener('mouseup', () => (pressing = false), true)

/** A new message moves what stands below it: a button that is being pressed would slip away from under the pointer. */
function afterPress(work: () => void): void {
  if (pressing) document.addEventListener('mouseup', () => setTimeout(work), { capture: true, once: true })
  else work()
}

/** Browsers cut what is pasted to the length of the field, and say nothing. */
document.addEventListener('paste', ({ target, clipboardData }) => {
  if (!isField(target) || target instanceof HTMLSelectElement || target.maxLength < 0) return
  const { maxLength } = target
  const letters = (text: string) => text.replace(/\s/g, '')
  const pasted = letters(clipboardData?.getData('text') ?? '')
  setTimeout(() => {
    const isCut = target.value.length >= maxLength && !letters(target.value).includes(pasted)
    if (isCut) showToast(`Only ${maxLength} characters fit here. The rest was left out.`, 'error')
  })
})

function messageFor(errors: FieldErrors, id: string): string {
  return errors && Object.hasOwn(errors, id) ? (errors[id] ?? '') : ''
}

function errorId(control: Element): string {
  return control.id ? `${control.id}-err` : `es-err-${++unnamed}`
}

function addErrorLine(control: Element, block: Element): HTMLElement {
  const line = document.createElement('p')
  line.className = 'fld-err'
  line.id = errorId(control)
  line.role = 'alert'
  block.append(line)
  return line
}

function describe(control: Element, id: string, on: boolean): void {
  const ids = new Set((control.getAttribute('aria-describedby') ?? '').split(/\s+/).filter(Boolean))
  if (on) ids.add(id)
  else ids.delete(id)
  if (ids.size > 0) control.setAttribute('aria-describedby', [...ids].join(' '))
  else control.removeAttribute('aria-describedby')
}
