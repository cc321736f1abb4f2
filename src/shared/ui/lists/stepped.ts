import './stepped.css'
import { ref } from 'lit-html/directives/ref.js'

/**
 * However long a list is, the Tab key passes it with one entry: the arrow keys lead to the others. Buttons that belong to
 * an entry still follow each other with Tab.
 */

const ENTRY = 'article, li, tr, .row-split'
const CONTROL = 'button:enabled, a[href]'
/** Where people are, or what they chose: they come to it first. */
const MARKED = '[aria-current]:not([aria-current="false"]), [aria-pressed="true"]'

/**
 * For lists: `<div ${stepped('Jobs')}>`. Those who see and those who hear the page are told of the keys. Where several
 * entries stand side by side in every row, as the days of a month do, up and down lead to the next row.
 */
export const stepped = (label?: string, columns = 1) =>
  ref((list) => {
    if (!list) return
    list.classList.add('stepped')
    list.setAttribute('aria-description', 'The arrow keys lead through this list.')
    if (label) {
      list.role = 'group'
      list.ariaLabel = label
    }
    follow(list, columns)
  })

/** For a row of buttons, or for several rows, where people expect these keys. */
export const oneStop = (columns = 1) => ref((row) => row && follow(row, columns))

/** The entry that Tab leads to. */
const current = new WeakMap<Element, Element>()
const passedOver = new WeakSet<Element>()

function follow(list: Element, columns: number): void {
  if (!current.has(list)) {
    current.set(list, list)
    list.addEventListener('keydown', (event) => step(event as KeyboardEvent, columns))
    list.addEventListener('focusin', ({ target }) => {
      current.set(list, entryOf(target as Element, list))
      settle(list)
    })
  }
  // The entries are drawn after this.
  queueMicrotask(() => settle(list))
}

const controlsOf = (list: Element) => [...list.querySelectorAll<HTMLElement>(CONTROL)]

function entryOf(control: Element, list: Element): Element {
  const entry = control.closest(ENTRY)
  return entry && entry !== list && list.contains(entry) ? entry : control
}

function settle(list: Element): void {
  const controls = controlsOf(list)
  const entries = controls.map((control) => entryOf(control, list))
  const before = current.get(list)!
  const marked = controls.findIndex((control) => control.matches(MARKED))
  const now = entries.includes(before) ? before : entries[Math.max(0, marked)]
  for (const [at, control] of controls.entries()) {
    if (entries[at] === now) {
      if (passedOver.delete(control)) control.removeAttribute('tabindex')
    } else if (!control.hasAttribute('tabindex')) {
      passedOver.add(control)
      control.tabIndex = -1
    }
  }
}

function step(event: KeyboardEvent, columns: number): void {
  const { key, defaultPrevented, altKey, ctrlKey, metaKey, shiftKey } = event
  const list = event.currentTarget as Element
  const from = event.target as HTMLElement
  // Fields and choices in an entry have their own use for these keys.
  if (defaultPrevented || altKey || ctrlKey || metaKey || shiftKey || !from.matches(CONTROL) || from.role) return
  const controls = controlsOf(list).filter((control) => control.getClientRects().length > 0)
  const entries = [...new Set(controls.map((control) => entryOf(control, list)))]
  const inEntry = (entry: Element | undefined) => controls.filter((control) => entryOf(control, list) === entry)
  const entry = entryOf(from, list)
  const at = entries.indexOf(entry)
  const to = {
    ArrowDown: at + columns,
    ArrowRight: at + 1,
    ArrowUp: at - columns,
    ArrowLeft: at - 1,
    Home: 0,
    End: entries.length - 1,
  }[key]
  if (to === undefined) return
  event.preventDefault()
  const there = inEntry(entries[to])
  // From one status to the next, where all entries have one.
  const next = there[inEntry(entry).indexOf(from)] ?? there[0]
  next?.focus()
}
