import type { TemplateResult } from 'lit-html'
import { deviceStore } from '../../../shared/platform/device-store.ts'
import { filters } from '../../../shared/ui/lists/filters.ts'
import { redraw } from '../views.ts'
import type { ListChoice } from './list-choice.ts'

interface ListFilterOptions<V extends string> {
  /** What people hear as the name of the chips. */
  label: string
  values: readonly V[]
  nameOf?: (value: V) => string
  /** The key under which the choice stays on the device. Without one it begins with "All" at each start. */
  storedAs?: string
}

/** Which of its rows a list shows: all, or those of one status. Each chip says how many it would leave. */
export class ListFilter<V extends string> {
  private chosen: string | null = null

  constructor(
    private readonly list: Pick<ListChoice<object>, 'toTop'>,
    private readonly options: ListFilterOptions<V>,
  ) {}

  get now(): V | 'all' {
    const { values, storedAs } = this.options
    const chosen = storedAs ? deviceStore.get(storedAs) : this.chosen
    return values.find((value) => value === chosen) ?? 'all'
  }

  set now(value: V | 'all') {
    const { storedAs } = this.options
    if (storedAs) deviceStore.set(storedAs, value)
    else this.chosen = value
  }

  chips(count: (value: V | 'all') => number | string | undefined): TemplateResult {
    const { label, values, nameOf = String } = this.options
    return filters<V | 'all'>({
      label,
      value: this.now,
      onPick: (value) => {
        this.now = value
        this.list.toTop()
        redraw()
      },
      filters: [
        { value: 'all', label: 'All', count: count('all') },
        ...values.map((value) => ({ value, label: nameOf(value), count: count(value) })),
      ],
    })
  }
}
