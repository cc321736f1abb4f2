/*
 * Draws the fields that automatic discounts and codes have in common: the value, the services and
 * the days. It keeps no state of its own; each field shows what the form holds and reports a new
 * value through change, which the caller has to store and redraw.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { packageNames } from '../../../shared/business/package-names.ts'
import { CATALOG_SERVICES } from '../../../shared/business/store.ts'
import { amountOrPercent } from '../../../shared/ui/fields/amount-or-percent.ts'
import { datePicker } from '../../../shared/ui/fields/date-time-fields.ts'
import { labelled } from '../../../shared/ui/fields/labelled.ts'
import { segmented } from '../../../shared/ui/fields/segmented.ts'
import { tickBox } from '../../../shared/ui/fields/tick-box.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import type { DiscountForm } from './form-state.ts'

/** What a discount takes off, from which services, and when. */
export function valueFields(form: DiscountForm, change: (changes: Partial<DiscountForm>) => void): TemplateResult {
  // The key serves both as the form's property and as the end of the id, so 'until' gives
  // dc-until, the id under which the error functions report a wrong end date.
  const day = (key: 'from' | 'until', label: string) =>
    labelled(
      { id: `dc-${key}`, label, optional: true },
      datePicker({ id: `dc-${key}`, value: form[key], onPick: (day) => change({ [key]: day }) }),
    )
  // Switching to all services hides the list but leaves serviceIds in the form, so the ticks are
  // back when the person returns to selected services. What is stored for all services is an empty
  // list, which valueColumns sees to.
  return html`${amountOrPercent({
    id: 'dc-value',
    label: 'Value',
    kinds: [
      { value: 'percent', label: 'Percent off' },
      { value: 'fixed', label: 'Amount off ($)' },
    ],
    given: form,
    onChange: change,
  })}
    <div class="fld">
      <span class="fld-label" aria-hidden="true">Applies to</span>
      ${segmented({
        label: 'Applies to',
        value: form.appliesTo,
        segments: [
          { value: 'all', label: 'All services' },
          { value: 'services', label: 'Selected services' },
        ],
        onPick: (appliesTo) => change({ appliesTo }),
      })}
      ${form.appliesTo === 'services' ? serviceList(form, change) : nothing}
    </div>
    ${TovrenaEditSheet.switchRow({
      id: 'dc-addons',
      label: 'Include add-ons',
      checked: form.includeAddons,
      onChange: (includeAddons) => change({ includeAddons }),
    })}
    <div class="dc-days">${day('from', 'Starts')} ${day('until', 'Ends')}</div>`
}

function serviceList(
  { serviceIds }: DiscountForm,
  change: (changes: Pick<DiscountForm, 'serviceIds'>) => void,
): TemplateResult {
  // Only active services are offered, yet a chosen one that is inactive by now stays chosen, since
  // a tick adds or removes just its own id. With s1 and an inactive s2 chosen, unticking s1 leaves
  // s2.
  const services = CATALOG_SERVICES.filter((service) => service.is_active)
  if (!services.length) return html`<p class="fld-help">No services yet. They are made under Products & Services.</p>`
  // The id dc-services is also the key of the error for a missing choice, so the two have to
  // change together. In the labels, a service without a vehicle type shows its name alone, with no
  // dot after it.
  return html`<div class="fld">
    <div class="dc-services" id="dc-services" role="group" aria-label="Services">
      ${services.map(({ id, package: name, vehicle_type }) =>
        tickBox({
          label: [packageNames()({ serviceId: id, package: name }), vehicle_type].filter(Boolean).join(' · '),
          checked: serviceIds.includes(id),
          onChange: (on) =>
            change({ serviceIds: on ? [...serviceIds, id] : serviceIds.filter((other) => other !== id) }),
        }),
      )}
    </div>
    <p class="fld-err" id="dc-services-err" role="alert"></p>
  </div>`
}
