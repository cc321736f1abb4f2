/*
 * Puts a button and a list of rows beside a native select, which keeps the options and the choice.
 * What people see is derived from the select: sync copies its text, name, disabled state and error
 * attributes to the button and draws the rows again, after value writes, change events and
 * observed mutations. A pick goes the other way, through the select and its change event. One
 * module variable says which dropdown is open, so opening one closes another. Keyboard focus stays
 * on the button, which points to the highlighted row by its id.
 */
import './dropdown.css'
import { html, render } from 'lit-html'
import { icon } from './icons.ts'
import { pushLayer } from './layers.ts'

/**
 * Draws a native select in the product's look. The select stays in the page as the one source of truth: code may go on
 * reading and writing its value, listening for its changes and replacing its options.
 */
export function createDropdown(select: HTMLSelectElement | null | undefined): void {
  if (!select || select.dataset.cddEnhanced) return
  select.dataset.cddEnhanced = '1'
  new Dropdown(select)
}

/** Job status selects are left alone: they open the status picker. */
export function enhanceAllDropdowns(root: ParentNode = document): void {
  for (const select of root.querySelectorAll<HTMLSelectElement>('select:not(.status-select)')) createDropdown(select)
}

/**
 * The prototype's own accessor, which the property defined on an enhanced select hides. That
 * getter and setter must go through it, or they would call themselves without end. The optional
 * chaining lets the module load where HTMLSelectElement does not exist.
 */
const nativeValue = Object.getOwnPropertyDescriptor(globalThis.HTMLSelectElement?.prototype ?? {}, 'value')

let count = 0
let openDropdown: Dropdown | null = null

class Dropdown {
  private readonly id = `cdd-${++count}`
  private readonly wrapper = document.createElement('div')
  private readonly trigger: HTMLButtonElement
  private readonly panel: HTMLElement
  private highlight = -1
  private removeLayer: (() => void) | null = null

  constructor(private readonly select: HTMLSelectElement) {
    this.wrapper.className = 'cdd'
    render(this.frame(), this.wrapper)
    this.trigger = this.wrapper.querySelector('button')!
    this.panel = this.wrapper.querySelector<HTMLElement>('.cdd-panel')!
    select.tabIndex = -1
    select.ariaHidden = 'true'
    select.after(this.wrapper)
    this.watchSelect()
    this.sync()
  }

  private watchSelect(): void {
    const { select } = this
    const sync = () => this.sync()
    // Setting a select's value from script fires no change event and changes no attribute, so the
    // listener and the observer below would miss it. An own property catches the write, passes it
    // to the native setter and syncs at once.
    Object.defineProperty(select, 'value', {
      configurable: true,
      get: () => nativeValue?.get?.call(select),
      set: (value: string) => {
        nativeValue?.set?.call(select, value)
        this.sync()
      },
    })
    select.addEventListener('change', sync)
    // A label, or code that moves to a wrong field, means the control that people see.
    select.addEventListener('focus', () => this.trigger.focus())
    // Observing the subtree also catches new option texts and options that become disabled. The
    // callback runs once the changing code has finished. The wrapper is a sibling of the select,
    // so what sync writes does not set the observer off again.
    new MutationObserver(sync).observe(select, {
      childList: true,
      characterData: true,
      subtree: true,
      attributeFilter: ['disabled', 'aria-invalid', 'aria-describedby'],
    })
  }

  private sync(): void {
    const { select, trigger } = this
    const text = select.selectedOptions[0]?.text ?? ''
    const name = select.ariaLabel || select.labels?.[0]?.textContent?.trim()
    trigger.querySelector('.cdd-value')!.textContent = text
    trigger.ariaLabel = name ? `${name}: ${text}` : null
    trigger.disabled = select.disabled
    for (const attribute of ['aria-invalid', 'aria-describedby']) {
      const value = select.getAttribute(attribute)
      if (value === null) trigger.removeAttribute(attribute)
      else trigger.setAttribute(attribute, value)
    }
    // Drops a highlight that the arrows had moved; -1 when nothing is selected.
    this.highlight = select.selectedIndex
    this.drawRows()
  }

  private drawRows(): void {
    render(
      [...this.select.options].map((option, index) => {
        const states = [
          option.selected && 'cdd-selected',
          option.disabled && 'cdd-disabled',
          index === this.highlight && 'cdd-highlight',
        ]
        return html`<div
          role="option"
          id="${this.id}-${index}"
          class="cdd-option ${states.filter(Boolean).join(' ')}"
          aria-selected=${option.selected}
          aria-disabled=${option.disabled}
          @click=${() => this.choose(index)}
        >
          <span>${option.text}</span><span class="cdd-check" aria-hidden="true">✓</span>
        </div>`
      }),
      this.panel,
    )
    if (!this.isOpen) return
    const row = this.panel.children[this.highlight]
    if (row) this.trigger.setAttribute('aria-activedescendant', row.id)
    row?.scrollIntoView({ block: 'nearest' })
  }

  private get isOpen(): boolean {
    return openDropdown === this
  }

  private open(): void {
    openDropdown?.close()
    // Must be set before drawRows, which names the active row to the button only while isOpen
    // holds.
    openDropdown = this
    this.wrapper.classList.add('open')
    this.trigger.ariaExpanded = 'true'
    this.removeLayer = pushLayer({ box: this.wrapper, onEscape: () => this.close(), passing: true })
    // Capturing sees a click even where a handler further down stops it, as press does on another
    // dropdown's button.
    document.addEventListener('click', this.closeFromOutside, true)
    this.panel.scrollIntoView({ block: 'nearest' })
    this.drawRows()
  }

  private close(): void {
    if (!this.isOpen) return
    openDropdown = null
    this.wrapper.classList.remove('open')
    this.trigger.ariaExpanded = 'false'
    this.trigger.removeAttribute('aria-activedescendant')
    this.removeLayer?.()
    document.removeEventListener('click', this.closeFromOutside, true)
  }

  private readonly closeFromOutside = (event: Event) => {
    if (!this.wrapper.contains(event.target as Node)) this.close()
  }

  /**
   * An index of -1 finds no option, and a disabled row leaves the list open. Setting selectedIndex
   * bypasses the value property, so the change event triggers the sync. The last sync picks up
   * whatever a change handler altered in the select.
   */
  private choose(index: number): void {
    const option = this.select.options[index]
    if (!option || option.disabled) return
    this.select.selectedIndex = index
    this.select.dispatchEvent(new Event('change', { bubbles: true }))
    this.close()
    this.sync()
  }

  private press(event: Event): void {
    event.stopPropagation()
    if (this.isOpen) this.close()
    else this.open()
  }

  private onKey(event: KeyboardEvent): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      event.preventDefault()
      if (this.isOpen) this.moveHighlight(step)
      else this.open()
    } else if (this.isOpen && (event.key === 'Enter' || event.key === ' ')) {
      // Enter would otherwise click the button as well, and press would open the list that choose
      // has just closed.
      event.preventDefault()
      this.choose(this.highlight)
    }
  }

  /**
   * Wraps around and skips disabled options. With 4 options, down from 3 gives (3 + 1 + 4) % 4 =
   * 0. With no highlight, up starts from 0 and reaches 3, the last; starting from -1 would give 2.
   * If every option is disabled, the loop ends after one round and the highlight stays.
   */
  private moveHighlight(step: number): void {
    const { options } = this.select
    const { length } = options
    let at = this.highlight < 0 && step < 0 ? 0 : this.highlight
    for (let tries = 0; tries < length; tries++) {
      at = (at + step + length) % length
      if (options[at]?.disabled) continue
      this.highlight = at
      break
    }
    this.drawRows()
  }

  private frame() {
    return html`<button
        type="button"
        class="cdd-trigger control"
        aria-haspopup="listbox"
        aria-expanded="false"
        aria-controls="${this.id}-list"
        @click=${(event: Event) => this.press(event)}
        @keydown=${(event: KeyboardEvent) => this.onKey(event)}
      >
        <span class="cdd-value"></span><span class="cdd-arrow">${icon('chev', 'sm')}</span>
      </button>
      <div class="cdd-panel" role="listbox" id="${this.id}-list"></div>`
  }
}
