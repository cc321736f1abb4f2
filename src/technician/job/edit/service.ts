/*
 * Lets somebody pick a service, a vehicle type and add-ons from the fixed catalog, and saves the
 * pick as the job's line items. The pick is one ServiceChoice held while the sheet is open: the
 * controls replace it through choose, which redraws the sheet, and lines and total are worked out
 * from it anew. Saving first settles whether a price set by hand stays, then writes the lines, and
 * takes the old price away last.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { telling } from '../../../shared/business/activity-log.ts'
import { db } from '../../../shared/business/backend.ts'
import { changeStoredJob, loadJob, writeJob } from '../../../shared/business/jobs.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { CATALOG_ADDONS, CATALOG_SERVICES } from '../../../shared/business/store.ts'
import { staysByHand } from '../../../shared/money/set-by-hand.ts'
import { firstLineId } from '../../../shared/rules/jobs/job-items.ts'
import { segmented } from '../../../shared/ui/fields/segmented.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { formatCurrency } from '../../format.ts'
import { ADDONS_EXTERIOR, ADDONS_INTERIOR, JOB_CATALOG, machineWaxPrice } from '../../legacy-catalog.ts'
import { rights } from '../../rights.ts'
import { changeLines } from './lines.ts'
import {
  catalogRow,
  choiceLines,
  choiceOf,
  choiceTotal,
  packageOf,
  type ServiceChoice,
  serviceName,
  WAX,
  withVehicle,
} from './service-choice.ts'

const HAS_LINES = 'Somebody gave this job line items meanwhile. Open “Edit Service” again to change them.'
const NO_AGREED_PRICE = { price_override: null, price_override_reason: null }

type Lines = Pick<JobRecord['items'][number], 'id' | 'name' | 'unit_price'>[]

/**
 * Same number of lines, and for each wanted one a stored line with the same id, name and unit
 * price. The order does not matter, and quantities are not compared.
 */
const hasLines = ({ items }: JobRecord, wanted: Lines) =>
  items.length === wanted.length &&
  wanted.every((line) =>
    items.some(({ id, name, unit_price }) => id === line.id && name === line.name && unit_price === line.unit_price),
  )

/** Gives a job from before lines existed another service; it has lines from then on. */
export function openServiceSheet(job: JobRecord): void {
  const showsPrices = rights().viewFinancials
  /** The price that was set by hand for the old service. One that somebody sets meanwhile stays. */
  const agreed = job.priceOverride
  // Who may not see prices is never asked about the agreed one, so for them it counts as kept from
  // the start.
  let isKept = agreed !== null && !showsPrices
  let choice = choiceOf(job)
  // The lines as text are the measure of a change. They follow the order of the catalog, so
  // ticking an add-on and unticking it again counts as no change.
  const opened = JSON.stringify(choiceLines(choice, null))
  const isChanged = () => JSON.stringify(choiceLines(choice, null)) !== opened
  let wasTried = false
  // A vehicle that the newly picked package does not list gives way to the first one there, so the
  // choice has to pass through withVehicle before it is drawn.
  const choose = (change: Partial<ServiceChoice>) => {
    choice = withVehicle({ ...choice, ...change })
    sheet.redraw()
  }
  const price = (amount: number) => (showsPrices ? formatCurrency(amount) : '')

  const addonGroup = (title: string, addons: readonly { name: string; price: number; price_varies?: boolean }[]) =>
    html`<section class="es-part" aria-label=${title}>
      <h3 class="card-title">${title}</h3>
      ${addons.map((addon) => tick(addon.name, `${addon.name}${addon.price_varies ? '+' : ''}`, addon.price))}
    </section>`
  // Each run of characters other than letters becomes one hyphen in the id: “Machine Wax” gives
  // es-machine-wax. Names that differ only in digits would share an id.
  const tick = (name: string, label: string, amount: number): TemplateResult =>
    TovrenaEditSheet.switchRow({
      id: `es-${name.toLowerCase().replace(/[^a-z]+/g, '-')}`,
      label,
      help: price(amount) || undefined,
      checked: choice.addons.has(name),
      onChange: (on) => {
        const addons = new Set(choice.addons)
        if (on) addons.add(name)
        else addons.delete(name)
        choose({ addons })
      },
    })

  const totalRow = () => {
    const total = formatCurrency(choiceTotal(choice))
    if (!agreed) return row({ label: 'New Total', title: total })
    return row({
      label: 'Total set by hand',
      title: formatCurrency(agreed.overridePrice),
      sub: `The services come to ${total}`,
    })
  }

  const sheet = TovrenaEditSheet.open({
    title: 'Edit Service',
    isDirty: isChanged,
    body: () => html`
      ${segmented({
        label: 'Category',
        value: choice.category,
        segments: (['full', 'interior', 'exterior'] as const).map((value) => ({
          value,
          label: JOB_CATALOG[value].label,
        })),
        onPick: (category) => choose({ category }),
      })}
      ${
        choice.category === 'full'
          ? TovrenaEditSheet.field({
              id: 'es-package',
              label: 'Package',
              value: packageOf(choice)?.key,
              options: JOB_CATALOG.full.packages.map(({ key, label }) => [key, label] as const),
              onInput: (key) => choose({ package: key }),
            })
          : nothing
      }
      ${TovrenaEditSheet.field({
        id: 'es-vehicletype',
        label: 'Vehicle Type',
        value: choice.vehicle,
        options: (packageOf(choice)?.vehicles ?? []).map(
          (size) => [size.label, [size.label, price(size.price)].filter(Boolean).join(' — ')] as const,
        ),
        onInput: (vehicle) => choose({ vehicle }),
      })}
      ${addonGroup('Interior Add-Ons', ADDONS_INTERIOR)}
      ${addonGroup(WAX, [{ name: WAX, price: machineWaxPrice(choice.vehicle) }])}
      ${addonGroup('Exterior Add-Ons', ADDONS_EXTERIOR)}
      ${showsPrices ? rows(totalRow()) : nothing}
    `,
    // Asks only while the answer still matters: a price was set by hand, the lines changed and no
    // write was tried. The answer stays in isKept for onSave.
    beforeSave: async () => {
      if (agreed && !isKept && !wasTried && isChanged()) {
        isKept = await staysByHand(agreed.overridePrice, choiceTotal(choice))
      }
    },
    onSave: async () => {
      const { service, vehicleType, total } = job
      // After a first try this way out is closed, even if the choice is back where it began,
      // because that try may have stored its lines.
      if (!wasTried && !isChanged()) return
      // Lines that are there already may be those of a try whose answer got lost.
      if (!wasTried && (await loadJob(job.id)).items.length) throw new Error(HAS_LINES)
      // Set after the check and before the write: if loading fails, the next save checks again,
      // while a write that fails can be repeated without its own lines stopping it.
      wasTried = true
      const lines = choiceLines(choice, job.vehicleIds[0] ?? null)
      const catalog = { services: CATALOG_SERVICES, addons: CATALOG_ADDONS }
      // The id comes from the job and the position, 0 being the service, so that hasLines can find
      // these lines again in the stored job. It stands last so that nothing spread before it
      // replaces it.
      const p_items = lines.map((line, at) => ({
        ...line,
        ...catalogRow(choice, line, catalog),
        id: firstLineId(job.id, at),
      }))
      const newTotal = choiceTotal(choice)
      const told = changeLines(job, [
        service !== serviceName(choice) && `Service: ${service} → ${serviceName(choice)}`,
        vehicleType !== choice.vehicle && `Vehicle type: ${vehicleType || 'none'} → ${choice.vehicle}`,
        !isKept && newTotal !== total && `Total: ${formatCurrency(total)} → ${formatCurrency(newTotal)}`,
      ])
      await writeJob(
        job.id,
        async () => {
          await telling(db.rpc('job_save_items', { p_job: job.id, p_items }), ...told).throwOnError()
          return true
        },
        (now) => (now && hasLines(now, p_items)) || undefined,
      )
      // Runs once the lines are written. If 200 was agreed and the stored job now says 250, isSame
      // fails and the columns are left alone.
      if (agreed && !isKept) {
        const isSame = ({ priceOverride }: JobRecord) => priceOverride?.overridePrice === agreed.overridePrice
        await changeStoredJob(job.id, (stored) => (isSame(stored) ? { columns: NO_AGREED_PRICE } : null))
      }
    },
  })
}
