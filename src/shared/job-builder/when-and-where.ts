/*
 * Draws the fields that ask when and where a job is done. Both parts go by what `placeOf` answers:
 * it decides how the schedule form is drawn and whether a shop or an address is asked for. The
 * handlers only write to the shared form, and each is passed through the view's `apply`.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { activeShops } from '../business/store.ts'
import { scheduleForm } from '../schedule/schedule-form.ts'
import { field } from '../ui/edit-sheet.ts'
import { segmented } from '../ui/segmented.ts'
import type { FormView } from './new-job.ts'
import { placeOf } from './new-job-form.ts'

/**
 * Picking a quote hides the schedule form but does not clear `form.schedule` here.
 */
export function scheduleFields({ form, apply }: FormView): TemplateResult {
  return html`
    ${segmented({
      label: 'Kind',
      value: form.quote ? 'quote' : 'job',
      segments: [
        { value: 'job', label: 'Scheduled job' },
        { value: 'quote', label: 'Quote' },
      ],
      onPick: apply((kind) => {
        form.quote = kind === 'quote'
      }),
    })}
    ${
      form.quote
        ? html`<p class="fld-help">A quote has no day yet. Schedule it from its page once the customer agrees.</p>`
        : scheduleForm(form.schedule, 'nj', placeOf(form).kind === 'shop')
    }
  `
}

/**
 * The switch shows the kind from `placeOf` rather than `form.place`, so it and the field below
 * cannot disagree. Without an active shop there is nothing to switch, and it is left out.
 */
export function placeFields(view: FormView): TemplateResult {
  const { form, apply } = view
  const shops = activeShops()
  const { kind, shopId } = placeOf(form)
  return html`
    ${
      shops.length
        ? segmented({
            label: 'Where',
            value: kind,
            segments: [
              { value: 'field', label: 'On field' },
              { value: 'shop', label: 'Shop' },
            ],
            onPick: apply((place) => {
              form.place = place
            }),
          })
        : nothing
    }
    ${kind === 'shop' ? shopChoice(view, shopId) : addressField(view)}
  `
}

/**
 * With several shops an empty option comes first, so that a missing choice shows as one. A single
 * shop is the only option.
 */
function shopChoice({ form, apply }: FormView, shopId: string): TemplateResult {
  const shops = activeShops()
  return field({
    id: 'nj-shop',
    label: 'Shop',
    value: shopId,
    options: [
      ...(shops.length > 1 ? [['', 'Choose a shop'] as const] : []),
      ...shops.map(({ id, name }) => [id, name] as const),
    ],
    help: shops.find(({ id }) => id === shopId)?.address ?? undefined,
    onInput: apply((id) => {
      form.shopId = id
      // Naming a shop settles the place as well, even if nobody has touched the switch above.
      form.place = 'shop'
    }),
  })
}

function addressField({ form, apply }: FormView): TemplateResult {
  return field({
    id: 'nj-address',
    label: 'Service address',
    value: form.address,
    attrs: { placeholder: 'Street, city, state, ZIP', maxlength: 300, autocomplete: 'off' },
    onInput: apply((text) => {
      form.address = text
    }),
  })
}
