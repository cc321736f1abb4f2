import { html, type TemplateResult } from 'lit-html'
import { type SegmentedOptions, segmented } from '../../shared/ui/fields/segmented.ts'
import { switchRow } from '../../shared/ui/fields/switch.ts'
import { rows } from '../../shared/ui/lists/row.ts'
import type { Form } from '../core/slots/panes.ts'

/** One choice out of a few with its name above it, in line with the other fields. */
export function choice<V extends string>(options: SegmentedOptions<V>): TemplateResult {
  return html`<div class="fld"><span class="fld-label" aria-hidden="true">${options.label}</span>${segmented(options)}</div>`
}

type SwitchKey<D> = { [Key in keyof D]-?: D[Key] extends boolean ? Key : never }[keyof D] & string

/** A list of switches, each for one key of the draft. */
export function switches<D extends object>(
  { draft, set }: Form<D>,
  prefix: string,
  labels: readonly (readonly [key: SwitchKey<D>, label: string])[],
): TemplateResult {
  return rows(
    labels.map(([key, label]) =>
      switchRow({
        id: `${prefix}-${key}`,
        label,
        checked: draft[key] as boolean,
        onChange: (on) => set({ [key]: on } as unknown as Partial<D>),
      }),
    ),
  )
}

/** The chosen ones stay in the order of all. */
export const toggled = <V>(all: readonly V[], chosen: readonly V[], value: V): V[] =>
  all.filter((each) => chosen.includes(each) !== (each === value))
