import { render } from 'lit-html'
import { type Follows, follow } from '../business/followed-records.ts'
import { isPartMissing, waitForAll, whenAllIsThere } from '../business/part-missing.ts'
import { beginDay, dataState, onChange } from '../business/store.ts'
import { whenDayBegins } from '../business/today.ts'
import { pause } from '../platform/pause.ts'
import { onDemand } from '../ui/layers/on-demand.ts'
import { keepFocus } from '../ui/layers/opener.ts'

export interface View {
  /** Draws the whole view into its section; called again whenever the working set changed. */
  draw(host: HTMLElement): void
  /** Called each time the person comes to the view, before it is drawn. */
  opened?(): void
  /** What the view reads past the store, which follows all that it holds. `null` says that it reads nothing else. */
  follows: Follows | null
  /** Called when the person goes to another view. */
  left?(host: HTMLElement): void
  /** Says nothing right before all jobs and customers are there: until then people read that they are on their way. */
  needsAll?: true
  /** Draws from memory alone: it stands ready before anybody comes to it. */
  drawsAhead?: true
}

interface ViewsOptions<Name extends string> {
  /** Every view with the name that menus and the window's title give it. */
  titles: Readonly<Record<Name, string>>
  first: NoInfer<Name>
  isOpenable: (name: NoInfer<Name>) => boolean
  /** What opens in place of a view that can't be opened. */
  insteadOf?: (name: NoInfer<Name>) => NoInfer<Name> | undefined
}

/** An app shows one view at a time. Views load when they are first opened and draw only while they are shown. */
export class Views<Name extends string> {
  private readonly loaders = new Map<Name, () => Promise<View | undefined>>()
  private readonly loaded = new Map<Name, View>()
  private onSwitch: (name: Name) => void = () => undefined
  private current: Name

  constructor(private readonly options: ViewsOptions<Name>) {
    this.current = options.first
    onChange(this.redraw)
    whenDayBegins(() => {
      beginDay()
      this.readAgain()
    })
  }

  /** How each view is loaded. */
  readonly provide = (loaders: Readonly<Record<Name, () => Promise<View>>>): void => {
    for (const name of Object.keys(loaders) as Name[]) {
      // A view that was fetched ahead opens at once, without an empty page in between.
      const keep = async () => {
        const view = await loaders[name]()
        this.loaded.set(name, view)
        this.follow(name, view)
        void this.drawAhead(name, view)
        return view
      }
      this.loaders.set(name, onDemand(keep))
    }
  }

  readonly active = (): Name => this.current

  /** The navigation marks its entries here. */
  readonly whenSwitched = (tell: (name: Name) => void): void => {
    this.onSwitch = tell
  }

  /** Goes to a view; one that the role may not open is ignored, whoever asks for it. */
  readonly open = async (name: Name): Promise<void> => {
    const target = this.options.isOpenable(name) ? name : this.options.insteadOf?.(name)
    if (!target || !this.options.isOpenable(target)) return
    if (target !== this.current) this.loaded.get(this.current)?.left?.(this.sectionOf(this.current))
    this.current = target
    for (const section of document.querySelectorAll<HTMLElement>('[data-view-section]')) {
      section.hidden = section.dataset.viewSection !== target
    }
    this.onSwitch(target)
    const view = this.loaded.get(target) ?? (await this.loaders.get(target)?.())
    if (!view || this.current !== target) return
    view.opened?.()
    this.redraw()
  }

  /** On a new day, and after work above the view: some networks let nothing through that the server tells by itself. */
  readonly readAgain = (): void => {
    void this.loaded.get(this.current)?.follows?.readAgain(new Set())
  }

  /** Draws what is on the screen. The views are hidden until the working set is there. */
  readonly redraw = (): void => {
    const view = this.loaded.get(this.current)
    if (!view || dataState.now !== 'ready') return
    // Rights may be taken while the view is open.
    if (!this.options.isOpenable(this.current) && this.options.isOpenable(this.options.first)) {
      void this.open(this.options.first)
      return
    }
    const section = this.sectionOf(this.current)
    if (view.needsAll && isPartMissing()) render(waitForAll(this.options.titles[this.current]), section)
    else keepFocus(() => view.draw(section))
  }

  /** A view that was left reads anew when somebody comes back to it. */
  private follow(name: Name, { follows }: View): void {
    if (!follows) return
    follow({ ...follows, readAgain: (ids) => name === this.current && follows.readAgain(ids) })
  }

  private async drawAhead(name: Name, view: View): Promise<void> {
    if (!view.drawsAhead || !this.options.isOpenable(name)) return
    await whenAllIsThere()
    await pause()
    if (name === this.current || dataState.now !== 'ready') return
    const section = this.sectionOf(name)
    view.draw(section)
    await pause()
    // Asking for a place makes the browser lay the view out now.
    section.firstElementChild?.getBoundingClientRect()
  }

  private sectionOf(name: Name): HTMLElement {
    const found = document.getElementById(`view-${name}`)
    if (found) return found
    const section = document.createElement('section')
    section.id = `view-${name}`
    section.className = 'view'
    section.dataset.viewSection = name
    section.hidden = name !== this.current
    document.getElementById('views')?.append(section)
    return section
  }
}
