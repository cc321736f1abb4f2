/*
 * Narrows a vehicle down to year, make and model through one list of buttons that changes with the
 * step. New lists reach the page through show: years come from the library at once, while makes,
 * models and search results pass through ask, which drops an answer when a newer question has
 * begun. Typing either filters the years or starts a delayed search. A chosen year and make stay
 * while the person types and go in front of the search text.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { latest } from '../platform/latest.ts'
import type { SearchHit, VehicleLibrary } from '../platform/vehicle-library.ts'
import { debounce } from '../ui/fields/debounce.ts'
import { searchField } from '../ui/fields/search-field.ts'
import { announceNothingFound } from '../ui/layers/announce.ts'
import { icon } from '../ui/page/icons.ts'
import type { Selection } from './state.ts'

interface FindOptions {
  library: VehicleLibrary
  redraw: () => void
  /**
   * Runs once a model is chosen; a make alone leads on to its models.
   */
  onPick: (sel: Selection) => void
  onTypeIt: () => void
  /**
   * Runs when reading makes, models or search results fails, unless something newer has replaced
   * that question.
   */
  onUnavailable: () => void
  /** Only on devices that can. */
  onScan?: () => void
}

interface Entry {
  name: string
  pick: () => void
}

const SEARCH_AFTER_MS = 220

/** Looks a car or motorcycle up in the library: year, make and model one after the other, or by one line of text. */
export class FindView {
  private text = ''
  private year = ''
  private make = ''
  private entries: Entry[] = []
  private isLoading = false
  /**
   * Shared by loads and searches, so that starting either one outdates whatever was asked before.
   */
  private readonly question = latest()
  private readonly searchSoon = debounce(() => this.search(), SEARCH_AFTER_MS)

  constructor(private readonly options: FindOptions) {
    // Calls redraw before the constructor has returned, so redraw can't count on the caller
    // already holding this instance.
    this.showYears()
  }

  /** Answers that are still on their way no longer count. */
  leave(): void {
    this.searchSoon.cancel()
    this.question()
  }

  view(): TemplateResult {
    const { onTypeIt, onScan } = this.options
    return html`
      ${searchField({
        id: 'vf-search',
        label: 'Search vehicles',
        placeholder: 'Search, e.g. 2022 tesla model 3',
        value: this.text,
        onInput: (text) => this.type(text),
      })}
      ${this.text.trim() ? nothing : this.steps()}
      <div class="vf-list ${this.isAtYears ? 'vf-years' : ''}" role="group" aria-label="Vehicles">
        ${this.entries.map(({ name, pick }) => html`<button type="button" @click=${() => this.go(pick)}>${name}</button>`)}
      </div>
      ${this.isLoading ? html`<p class="loading" role="status">Loading…</p>` : this.entries.length ? nothing : this.nothingFound()}
      <div class="stack-2 vf-instead">
        <button type="button" class="btn btn-text" id="vf-type-it" @click=${onTypeIt}>Not showing up? Type it in</button>
        ${onScan ? html`<button type="button" class="btn" @click=${onScan}>${icon('scan')} Scan VIN instead</button>` : nothing}
      </div>
    `
  }

  private get isAtYears(): boolean {
    // Up to four digits, or nothing, still count as a year being typed: "20" filters the years,
    // while "2022 t" is searched for.
    return !this.year && /^\d{0,4}$/.test(this.text.trim())
  }

  private steps(): TemplateResult {
    const current = this.year ? (this.make ? 'Model' : 'Make') : 'Year'
    const step = (name: string, goTo: () => void, isCurrent = false) => html`<button
      type="button"
      class="chip"
      aria-current=${isCurrent ? 'step' : nothing}
      @click=${() => this.go(goTo)}
    >
      ${name}
    </button>`
    return html`<div class="chips">
      ${this.year ? step(this.year, () => this.showYears()) : nothing}
      ${this.make ? step(this.make, () => this.showMakes(this.year)) : nothing}
      ${step(current, () => this.showStep(), true)}
    </div>`
  }

  /** The pressed button gives way to others: whoever uses the keyboard goes on from the step that they came to. */
  private go(pick: () => void): void {
    // The step is looked up right after this call, so redraw must have updated the page by the
    // time it returns.
    pick()
    document.querySelector<HTMLElement>('.vf-finding [aria-current="step"]')?.focus()
  }

  private nothingFound(): TemplateResult {
    // "tesla" without a chosen year gets the hint; "2022 tesla" doesn't, as it begins with a digit
    // already.
    const hint = this.year || /^\d/.test(this.text.trim()) ? '' : ' Begin with the year.'
    return html`<p class="vf-none" ${ref(announceNothingFound)}>${this.text.trim() ? `No matches.${hint}` : 'Nothing listed for this year.'}</p>`
  }

  private showStep(): void {
    if (this.make) this.showModels(this.year, this.make)
    else if (this.year) this.showMakes(this.year)
    else this.showYears()
  }

  private showYears(beginning = ''): void {
    Object.assign(this, { text: beginning, year: '', make: '' })
    // Years don't go through ask, so a late answer for makes or models has to be outdated here, or
    // it would replace them.
    this.leave()
    const years = this.options.library.years().map(String)
    this.show(
      years
        .filter((year) => year.startsWith(beginning.trim()))
        .map((name) => ({ name, pick: () => this.showMakes(name) })),
    )
  }

  private showMakes(year: string): void {
    Object.assign(this, { text: '', year, make: '' })
    const entry = (name: string) => ({ name, pick: () => this.showModels(year, name) })
    // The makes are read without the year, which is only carried along for the models.
    void this.load(async () => (await this.options.library.makes()).map(entry))
  }

  private showModels(year: string, make: string): void {
    Object.assign(this, { text: '', year, make })
    const entry = (model: string) => this.modelEntry({ year, make, model })
    void this.load(async () => (await this.options.library.models(year, make)).map(entry))
  }

  private modelEntry({ year, make, model = '' }: SearchHit): Entry {
    return { name: model, pick: () => this.options.onPick({ year, make, model, trim: '' }) }
  }

  private type(text: string): void {
    this.text = text
    // Each keystroke drops the waiting search, also when the text has been emptied or turned into
    // a year.
    this.searchSoon.cancel()
    if (this.isAtYears) this.showYears(text)
    else if (!text.trim()) this.showStep()
    else {
      this.searchSoon()
      this.options.redraw()
    }
  }

  private async search(): Promise<void> {
    // With 2022 and Tesla chosen, "model 3" is sent as "2022 Tesla model 3", but "2021 ford" goes
    // out as typed.
    const typed = this.text.trim()
    // Whoever has chosen a year already need not type it again.
    const text = /^(19|20)\d\d\b/.test(typed) ? typed : [this.year, this.make, typed].filter(Boolean).join(' ')
    const entry = (hit: SearchHit) =>
      hit.model ? this.modelEntry(hit) : { name: hit.make, pick: () => this.showModels(hit.year, hit.make) }
    await this.ask(async () => (await this.options.library.search(text)).map(entry))
  }

  private load(read: () => Promise<Entry[]>): Promise<void> {
    // A search still waiting would otherwise run later and outdate this load.
    this.searchSoon.cancel()
    this.isLoading = true
    this.entries = []
    this.options.redraw()
    return this.ask(read)
  }

  private async ask(read: () => Promise<Entry[]>): Promise<void> {
    const isCurrent = this.question()
    // Null stands for failure. An empty list is a valid answer and leads to the text for nothing
    // found.
    const entries = await read().catch(() => null)
    // Comes before both outcomes, so an outdated failure doesn't report the library as unavailable
    // either.
    if (!isCurrent()) return
    if (entries) this.show(entries)
    else this.options.onUnavailable()
  }

  private show(entries: Entry[]): void {
    this.entries = entries
    this.isLoading = false
    this.options.redraw()
  }
}
