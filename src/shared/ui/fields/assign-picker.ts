/*
 * Lets people put team members on a list and take them off, inside an element that the page
 * provides. The selection is an array of ids; each change replaces it and draws the whole element
 * anew from it. A press shows its result first and then tells the page through onChange, while the
 * wish is remembered until the page has answered. One module variable holds the open picker, so
 * opening one closes another, and draw shows the menu for that picker alone.
 */
import './assign-picker.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { pushLayer } from '../layers/layers.ts'
import { type AvatarOptions, avatar } from '../lists/avatar.ts'
import { removes } from '../lists/removes.ts'
import { icon } from '../page/icons.ts'

/** Database ids are texts, local ids numbers; both are compared as text. */
export type PersonId = string | number

export interface Person<Id extends PersonId = PersonId> extends AvatarOptions {
  id: Id
  name: string
  role?: string | null
}

export interface AssignPickerOptions<Id extends PersonId = PersonId> {
  /** Prefix of the ids that the picker's elements get. */
  idp?: string
  /** Who can be chosen. */
  people: readonly Person<Id>[]
  /** Who may still stand among the chosen, but is no longer offered. */
  others?: readonly Person<Id>[]
  /** May hold people that the page does not know. They are not shown, and never taken off either. */
  selected?: readonly Id[] | null
  /**
   * `before` is what was chosen until then: others may choose people meanwhile, too. Answers false where the choice may not
   * be stored.
   */
  onChange?: (ids: Id[], before: Id[]) => unknown
  disabled?: boolean
  emptyLabel?: string
  moreLabel?: string
}

export interface AssignPickerHandle<Id extends PersonId = PersonId> {
  set(ids?: readonly Id[] | null): void
  get(): Id[]
}

/**
 * Held weakly, so an element that leaves the page can be collected together with its picker.
 */
const mounted = new WeakMap<Element, { close(): void }>()
let openPicker: { close(): void } | null = null

/** Makes the element a picker of one or several people; an earlier picker there is replaced. */
export function mount<Id extends PersonId>(
  element: HTMLElement,
  options: AssignPickerOptions<Id>,
): AssignPickerHandle<Id> {
  // If the earlier picker is open, this takes away its layer and its document listener, which
  // would otherwise outlive it. A closed one ignores the call.
  mounted.get(element)?.close()
  const picker = new AssignPicker(element, options)
  mounted.set(element, picker)
  return picker
}

/**
 * Makes 7 and "7" the same person.
 */
const same = (a: PersonId, b: PersonId) => String(a) === String(b)

class AssignPicker<Id extends PersonId> implements AssignPickerHandle<Id> {
  /**
   * Replaced and never changed in place: choose hands the earlier array to onChange as what was
   * chosen before.
   */
  private selection: Id[]
  private readonly idp: string
  private removeLayer: (() => void) | null = null
  /**
   * Whom somebody added or took off while nobody knows yet that it is stored. Pressed again in the same list, the same is
   * wanted still, whatever the list shows by then.
   */
  private readonly wanted = new Map<Id, boolean>()

  constructor(
    private readonly element: HTMLElement,
    private readonly options: AssignPickerOptions<Id>,
  ) {
    // Pickers on the same page need different prefixes, or the ids of their elements repeat.
    this.idp = options.idp ?? 'ap'
    this.selection = [...(options.selected ?? [])]
    element.classList.add('ap', 'stack-2')
    this.draw()
  }

  /**
   * Redraws without calling onChange, so the page can bring in stored data without having it sent
   * back. Null or nothing empties the selection.
   */
  set(ids?: readonly Id[] | null): void {
    this.selection = [...(ids ?? [])]
    this.draw()
  }

  get(): Id[] {
    return [...this.selection]
  }

  /**
   * The picker stops being the open one before it draws, which is what removes the menu.
   * Forgetting the wishes makes the next opening go by what the list shows. Focus returns for
   * Escape and Done; after a click outside it stays with whatever was clicked.
   */
  close(returnFocus = false): void {
    if (openPicker !== this) return
    openPicker = null
    this.wanted.clear()
    this.removeLayer?.()
    document.removeEventListener('click', this.closeFromOutside, true)
    this.draw()
    if (returnFocus) this.find(`#${this.idp}-trigger`)?.focus()
  }

  private open(): void {
    openPicker?.close()
    openPicker = this
    const onEscape = () => this.close(true)
    this.removeLayer = pushLayer({ box: this.element, onEscape, passing: true, tabStops: true })
    document.addEventListener('click', this.closeFromOutside, true)
    // The options exist only after this draw, so focusing and scrolling have to follow it.
    this.draw()
    this.find('[role="option"]')?.focus()
    this.find('.ap-menu')?.scrollIntoView({ block: 'nearest' })
  }

  /**
   * Runs while capturing, before the pressed button's own handler. That handler may redraw and
   * take the button out of the element, and the press would then look like one from outside.
   */
  private readonly closeFromOutside = (event: Event) => {
    if (!this.element.contains(event.target as Node)) this.close()
  }

  private isChosen(id: Id): boolean {
    return this.selection.some((other) => same(other, id))
  }

  /**
   * With 1 and 2 chosen, adding 3 calls onChange with [1, 2, 3] and [1, 2]. The page is told even
   * if the selection already matches the wish, for instance because set brought it in meanwhile;
   * the check then keeps an id from being added twice.
   */
  private async choose(id: Id, isWanted: boolean): Promise<void> {
    const before = this.selection
    if (isWanted !== this.isChosen(id)) {
      this.selection = isWanted ? [...before, id] : before.filter((other) => !same(other, id))
    }
    this.draw()
    this.wanted.set(id, isWanted)
    // Any answer but false counts as stored, also none at all. After false or a rejected promise
    // the wish stays, so the next press on that person in the open list repeats it instead of
    // reversing it.
    if ((await this.options.onChange?.(this.get(), before)) !== false) this.wanted.delete(id)
  }

  private remove(id: Id): void {
    // Runs up to its first await at once, so the row is already redrawn when the focus moves.
    void this.choose(id, false)
    // The button that had the focus is gone, and the next one would remove somebody else.
    this.find(`#${this.idp}-trigger`)?.focus()
  }

  private onKey(event: KeyboardEvent): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    const rows = [...this.element.querySelectorAll<HTMLElement>('[role="option"]')]
    if (!step || !rows.length) return
    event.preventDefault()
    const at = rows.indexOf(document.activeElement as HTMLElement)
    // With 3 rows, down from the last gives 3 % 3 = 0. Up from the first gives -1, which at()
    // reads as the last. While the trigger has the focus, the index is -1: down reaches row 0, and
    // up needs the special case, since (-1 - 1) % 3 is -2 and would land on the middle row.
    const next = at < 0 && step < 0 ? -1 : (at + step) % rows.length
    rows.at(next)?.focus()
  }

  private find(selector: string): HTMLElement | null {
    return this.element.querySelector<HTMLElement>(selector)
  }

  private draw(): void {
    const { people, others = [], disabled } = this.options
    const known = [...people, ...others]
    // Keeps the order of the selection and drops ids that nobody known has. With 4 and 9 selected
    // and only 4 known, one row appears, yet get still returns both.
    const chosen = this.selection.flatMap((id) => known.find((person) => same(person.id, id)) ?? [])
    render(
      html`
        ${chosen.map((person) => this.chosenRow(person))}
        ${disabled && !chosen.length ? html`<p class="muted">Nobody assigned</p>` : nothing}
        ${disabled ? nothing : this.trigger(chosen.length > 0)}
        ${!disabled && openPicker === this ? this.list() : nothing}
      `,
      this.element,
    )
  }

  private chosenRow(person: Person<Id>): TemplateResult {
    return html`<div class="ap-chosen">
      ${avatar(person)}
      ${nameAndRole(person)}
      ${
        this.options.disabled
          ? nothing
          : html`<button
            type="button"
            class="btn btn-icon ap-remove"
            aria-label="Remove ${person.name}"
            @click=${removes(person.name, () => this.remove(person.id))}
          >
            ${icon('x')}
          </button>`
      }
    </div>`
  }

  private trigger(hasChosen: boolean): TemplateResult {
    const { emptyLabel = 'Choose who works this job', moreLabel = 'Assign another' } = this.options
    const isOpen = openPicker === this
    return html`<button
      type="button"
      id="${this.idp}-trigger"
      class="ap-trigger ${hasChosen ? 'ap-more' : ''}"
      aria-haspopup="listbox"
      aria-expanded=${isOpen}
      @click=${() => (isOpen ? this.close() : this.open())}
      @keydown=${(event: KeyboardEvent) => isOpen && this.onKey(event)}
    >
      <span>${hasChosen ? moreLabel : emptyLabel}</span>${icon('chev', 'sm')}
    </button>`
  }

  /**
   * Offers people but not others: somebody from others who is removed cannot be chosen again here.
   * An option turns its present state around unless a wish for that person is still pending.
   * Options are out of the tab order, so the arrow keys move between them.
   */
  private list(): TemplateResult {
    const { people } = this.options
    return html`<div class="ap-menu" @keydown=${(event: KeyboardEvent) => this.onKey(event)}>
      <div class="ap-list" id="${this.idp}-menu" role="listbox" aria-multiselectable="true" aria-label="Team">
        ${people.map(
          (person) =>
            html`<button
              type="button"
              role="option"
              class="ap-option"
              tabindex="-1"
              aria-selected=${this.isChosen(person.id)}
              @click=${() => this.choose(person.id, this.wanted.get(person.id) ?? !this.isChosen(person.id))}
            >
              <span class="ap-check" aria-hidden="true">${this.isChosen(person.id) ? icon('check', 'sm') : nothing}</span>
              ${nameAndRole(person)}
            </button>`,
        )}
        ${people.length ? nothing : html`<p class="muted ap-nobody">No active team members yet. Add them in Team.</p>`}
      </div>
      <div class="ap-foot">
        <button type="button" class="btn btn-text" id="${this.idp}-done" @click=${() => this.close(true)}>Done</button>
      </div>
    </div>`
  }
}

const nameAndRole = ({ name, role }: Person) =>
  html`<span class="ap-name"><b>${name}</b>${role ? html`<small class="muted small">${role}</small>` : nothing}</span>`
