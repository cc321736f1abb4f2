import type { TemplateResult } from 'lit-html'
import { isPartMissing } from '../../../shared/business/part-missing.ts'
import { debounce } from '../../../shared/ui/fields/debounce.ts'
import { announce } from '../../../shared/ui/layers/announce.ts'
import { showMore } from '../../../shared/ui/lists/show-more.ts'
import { redraw } from '../views.ts'

/** What a list in memory is narrowed to, and how many of its rows are drawn. A changed list is read from its top. */
export class ListChoice<Choice extends object> {
  length: number
  private isSearched = false
  private readonly redrawSoon = debounce(() => {
    redraw()
    // Where nothing was found, the list says so itself.
    if (!isPartMissing()) this.isSearched = false
  }, 120)

  /** @param page How many rows are drawn at first, about a screen of them, and whenever somebody comes to their end. */
  constructor(
    private readonly page: number,
    readonly now: Choice,
  ) {
    this.length = page
  }

  readonly toTop = (): void => {
    this.length = this.page
  }

  readonly change = (choice: Partial<Choice>): void => {
    Object.assign(this.now, choice)
    this.toTop()
    redraw()
  }

  readonly search = (query: string): void => {
    Object.assign(this.now, { query })
    this.isSearched = true
    this.toTop()
    this.redrawSoon()
  }

  first<Row>(rows: readonly Row[]): Row[] {
    return rows.slice(0, this.length)
  }

  /** Stands under the first rows of `total`. */
  more(total: number, things: string): TemplateResult {
    // After the note that nothing was found is taken back.
    if (this.isSearched && !isPartMissing()) {
      this.isSearched = false
      setTimeout(() => announce(`Found: ${total}`))
    }
    const onMore = () => {
      this.length += this.page
      redraw()
    }
    return showMore({ shown: Math.min(total, this.length), total, things, byScrolling: true, onMore })
  }
}
