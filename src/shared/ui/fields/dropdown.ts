import './dropdown.css'
import { html, render, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { pushLayer } from '../layers/layers.ts'
import { placeBeside } from '../layers/menu.ts'
import { icon } from '../page/icons.ts'

/**
 * Draws a native select in the product's look. The select stays in the page as the one source of truth: code may go on
 * reading and writing its value, listening for its changes and replacing its options.
 */
export function createDropdown(select: HTMLSelectElement | null | undefined): void {
  if (select && !known.has(select)) known.set(select, new Dropdown(select))
}

/** Job status selects are left alone: they open the status picker. */
export function enhanceAllDropdowns(root: ParentNode = document): void {
  for (const select of root.querySelectorAll<HTMLSelectElement>('select:not(.status-select)')) createDropdown(select)
}

/** For selects in templates: `<select ${asDropdown()}>`. It follows every redraw. */
export const asDropdown = () =>
  ref((element) => {
    const select = element as HTMLSelectElement | undefined
    createDropdown(select)
    // The options are drawn after this.
    if (select) queueMicrotask(() => known.get(select)?.sync())
  })

const known = new WeakMap<HTMLSelectElement, Dropdown>()
const nativeValue = Object.getOwnPropertyDescriptor(globalThis.HTMLSelectElement?.prototype ?? {}, 'value')

const MOST_HEIGHT = 260
/** Letters typed in one go lead to the option that begins with all of them. */
const TYPING_MS = 800
const PAGE = 6

/** The keyboard stays on the trigger, also in Safari, where a press on a button would take it to the sheet around. */
const keepFocus = (event: Event) => event.preventDefault()

let count = 0
let openDropdown: Dropdown | null = null

class Dropdown {
  private readonly id = `cdd-${++count}`
  private readonly wrapper = document.createElement('div')
  private readonly trigger: HTMLButtonElement
  private readonly panel: HTMLElement
  private highlight = -1
  /** The value of the highlighted option: others may come or go above it. */
  private highlighted: string | undefined
  private name = ''
  private label: HTMLLabelElement | undefined
  private typed = { text: '', at: 0 }
  private close = () => {}

  constructor(private readonly select: HTMLSelectElement) {
    select.dataset.cddEnhanced = '1'
    this.wrapper.className = 'cdd'
    render(this.frame(), this.wrapper)
    this.trigger = this.wrapper.querySelector('button')!
    this.panel = this.wrapper.querySelector<HTMLElement>('.cdd-panel')!
    // Above the edges of sheets, where browsers can.
    if ('popover' in this.panel) this.panel.popover = 'manual'
    select.tabIndex = -1
    select.ariaHidden = 'true'
    select.after(this.wrapper)
    this.watchSelect()
    this.sync()
  }

  private watchSelect(): void {
    const { select } = this
    const sync = () => this.sync()
    Object.defineProperty(select, 'value', {
      configurable: true,
      get: () => nativeValue?.get?.call(select),
      set: (value: string) => {
        nativeValue?.set?.call(select, value)
        this.sync()
      },
    })
    select.addEventListener('change', sync)
    // Code that moves to a wrong field means the control that people see, and who leaves that leaves the select.
    select.focus = (options) => this.trigger.focus(options)
    this.trigger.addEventListener('focusout', (event) => {
      event.stopPropagation()
      select.dispatchEvent(new FocusEvent('focusout', { bubbles: true, relatedTarget: event.relatedTarget }))
    })
    new MutationObserver(sync).observe(select, {
      childList: true,
      characterData: true,
      subtree: true,
      attributeFilter: ['disabled', 'aria-invalid', 'aria-describedby', 'aria-label'],
    })
  }

  sync(): void {
    const { select, trigger } = this
    const text = select.selectedOptions[0]?.text ?? ''
    const value = trigger.querySelector('.cdd-value')!
    if (value.textContent !== text) value.textContent = text
    this.takeLabel()
    trigger.disabled = select.disabled
    for (const attribute of ['aria-invalid', 'aria-describedby']) {
      const value = select.getAttribute(attribute)
      if (value === null) trigger.removeAttribute(attribute)
      else trigger.setAttribute(attribute, value)
    }
    if (select.disabled) this.close()
    if (this.isOpen) {
      this.keepPlace()
      this.drawRows()
    } else this.highlight = select.selectedIndex
  }

  /** Whoever is choosing stays where they are while the page is drawn anew. */
  private keepPlace(): void {
    const { options, selectedIndex } = this.select
    if (options[this.highlight]?.value === this.highlighted) return
    const at = [...options].findIndex(({ value }) => value === this.highlighted)
    this.highlight = at < 0 ? selectedIndex : at
  }

  /** The label names, and a press on it leads to, what people see. */
  private takeLabel(): void {
    const { select, trigger } = this
    // A name that a caller gives the select, also later, belongs to what people see.
    this.name = select.ariaLabel ?? this.name
    select.removeAttribute('aria-label')
    if (this.name) trigger.ariaLabel = `${this.name}: ${select.selectedOptions[0]?.text ?? ''}`
    if (this.label?.isConnected && this.label.htmlFor === trigger.id) return
    for (const label of this.findLabels()) {
      this.label = label
      label.htmlFor = trigger.id
      label.addEventListener('click', (event) => {
        event.preventDefault()
        trigger.focus()
      })
    }
  }

  /** `select.labels` would search the whole page, which takes minutes where a form has a thousand lists. */
  private findLabels(): Iterable<HTMLLabelElement> {
    const { select } = this
    const around = select.closest<HTMLLabelElement>('label:not([for])')
    if (around || !select.id) return around ? [around] : []
    for (let box = select.parentElement; box; box = box.parentElement) {
      const found = box.querySelectorAll<HTMLLabelElement>(`label[for="${CSS.escape(select.id)}"]`)
      if (found.length) return found
    }
    return []
  }

  private drawRows(): void {
    const { select } = this
    const rowOf = (option: HTMLOptionElement) => this.row(option)
    render(
      [...select.children].map((child) =>
        child instanceof HTMLOptGroupElement
          ? html`<div role="group" aria-label=${child.label}>
              <div class="cdd-group" aria-hidden="true">${child.label}</div>
              ${[...child.querySelectorAll('option')].map(rowOf)}
            </div>`
          : rowOf(child as HTMLOptionElement),
      ),
      this.panel,
    )
    this.showHighlight()
  }

  private row(option: HTMLOptionElement): TemplateResult {
    const { index, selected, disabled } = option
    const states = [selected && 'cdd-selected', disabled && 'cdd-disabled']
    return html`<div
      role="option"
      id="${this.id}-${index}"
      class="cdd-option ${states.filter(Boolean).join(' ')}"
      aria-selected=${selected}
      aria-disabled=${disabled}
      @click=${() => this.choose(index)}
    >
      <span>${option.text}</span><span class="cdd-check" aria-hidden="true">✓</span>
    </div>`
  }

  private showHighlight(): void {
    this.highlighted = this.select.options[this.highlight]?.value
    this.panel.querySelector('.cdd-highlight')?.classList.remove('cdd-highlight')
    const row = document.getElementById(`${this.id}-${this.highlight}`)
    if (!row) return this.trigger.removeAttribute('aria-activedescendant')
    row.classList.add('cdd-highlight')
    this.trigger.setAttribute('aria-activedescendant', row.id)
    const { offsetTop: top, offsetHeight: height } = row
    const { panel } = this
    // `scrollIntoView` would move the page behind, too.
    if (top < panel.scrollTop) panel.scrollTop = top
    else if (top + height > panel.scrollTop + panel.clientHeight) panel.scrollTop = top + height - panel.clientHeight
  }

  private get isOpen(): boolean {
    return openDropdown === this
  }

  private open(): void {
    openDropdown?.close()
    openDropdown = this
    const { panel, trigger, wrapper } = this
    wrapper.classList.add('open')
    trigger.ariaExpanded = 'true'
    const removeLayer = pushLayer({
      box: wrapper,
      onEscape: () => this.close(),
      onTab: () => this.leave(),
      passing: true,
    })
    const outside = new AbortController()
    // The list goes with its field: scrolled away or no longer in the page.
    const sight = new IntersectionObserver(([seen]) => {
      if (!seen!.isIntersecting) this.close()
    })
    this.close = () => {
      this.close = () => {}
      openDropdown = null
      this.highlight = this.select.selectedIndex
      outside.abort()
      sight.disconnect()
      removeLayer()
      panel.hidePopover?.()
      wrapper.classList.remove('open')
      trigger.ariaExpanded = 'false'
      trigger.removeAttribute('aria-activedescendant')
    }
    panel.showPopover?.()
    this.drawRows()
    this.place()
    this.showHighlight()
    sight.observe(trigger)
    const { signal } = outside
    const leave = ({ target }: Event) => {
      if (!wrapper.contains(target as Node)) this.close()
    }
    const follow = ({ target }: Event) => {
      if (target !== panel) this.place()
    }
    document.addEventListener('pointerdown', leave, { capture: true, signal })
    document.addEventListener('focusin', leave, { capture: true, signal })
    window.addEventListener('scroll', follow, { capture: true, signal })
    window.addEventListener('resize', follow, { signal })
  }

  private place(): void {
    const { panel, trigger } = this
    panel.style.minWidth = `${trigger.offsetWidth}px`
    placeBeside(panel, trigger, MOST_HEIGHT)
  }

  private choose(index: number): void {
    const option = this.select.options[index]
    if (!option || option.disabled) return
    this.close()
    this.select.selectedIndex = index
    this.select.dispatchEvent(new Event('change', { bubbles: true }))
    this.sync()
  }

  /** Whoever moves on with Tab has chosen, as in the browser's own lists. */
  private leave(): void {
    if (this.highlight >= 0 && this.highlight !== this.select.selectedIndex) this.choose(this.highlight)
    this.close()
  }

  private press(event: Event): void {
    event.stopPropagation()
    // Safari leaves the keyboard where it was when a button is pressed.
    this.trigger.focus()
    if (this.isOpen) this.close()
    else this.open()
  }

  private onKey(event: KeyboardEvent): void {
    const { key } = event
    const { length } = this.select.options
    const move = { ArrowDown: 1, ArrowUp: -1, PageDown: PAGE, PageUp: -PAGE, Home: -length, End: length }[key]
    const isLetter = key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey
    const isChosen = key === 'Enter' || (key === ' ' && !this.isTyping())
    if (move !== undefined) {
      if (!this.isOpen) this.open()
      else if (Math.abs(move) === 1) this.step(move)
      else this.jump(move)
    } else if (isChosen && this.isOpen) this.choose(this.highlight)
    else if (isLetter && !isChosen) this.type(key)
    else return
    event.preventDefault()
  }

  /** One up or down, from the last option to the first and back, past what can't be chosen. */
  private step(by: number): void {
    const { options } = this.select
    const { length } = options
    let at = this.highlight < 0 && by < 0 ? 0 : this.highlight
    for (let tries = 0; tries < length; tries++) {
      at = (at + by + length) % length
      if (options[at]?.disabled) continue
      this.highlight = at
      break
    }
    this.showHighlight()
  }

  private jump(by: number): void {
    const enabled = [...this.select.options].filter(({ disabled }) => !disabled).map(({ index }) => index)
    const at = enabled.indexOf(this.highlight) + by
    this.highlight = enabled[Math.max(0, Math.min(enabled.length - 1, at))] ?? this.highlight
    this.showHighlight()
  }

  private isTyping(): boolean {
    return this.typed.text !== '' && performance.now() - this.typed.at < TYPING_MS
  }

  private type(letter: string): void {
    const text = (this.isTyping() ? this.typed.text : '') + letter.toLowerCase()
    this.typed = { text, at: performance.now() }
    const options = [...this.select.options]
    const find = (start: string, from: number) =>
      [...options.slice(from), ...options.slice(0, from)].find(
        (option) => !option.disabled && option.text.trim().toLowerCase().startsWith(start),
      )
    const isRepeated = [...text].every((other) => other === text[0])
    // The same letter again leads to the next option that begins with it, unless one begins with both, as 11:00 does.
    const found =
      (text.length > 1 ? find(text, Math.max(0, this.highlight)) : undefined) ??
      (isRepeated ? find(text[0]!, this.highlight + 1) : undefined)
    if (!this.isOpen) this.open()
    if (found) this.highlight = found.index
    this.showHighlight()
  }

  private frame(): TemplateResult {
    return html`<button
        type="button"
        id=${this.id}
        class="cdd-trigger control"
        role="combobox"
        aria-haspopup="listbox"
        aria-expanded="false"
        aria-controls="${this.id}-list"
        @mousedown=${keepFocus}
        @click=${(event: Event) => this.press(event)}
        @keydown=${(event: KeyboardEvent) => this.onKey(event)}
      >
        <span class="cdd-value"></span><span class="cdd-arrow">${icon('chev', 'sm')}</span>
      </button>
      <div
        class="cdd-panel"
        role="listbox"
        id="${this.id}-list"
        @mousedown=${keepFocus}
      ></div>`
  }
}
