/*
 * Settles which of a customer's vehicles a job is about, and resolves with their ids, or null to
 * leave things as they are. A customer without vehicles goes straight to adding one; otherwise a
 * sheet of checkboxes opens. Ticks live in a set of their own, and the given state is only read,
 * so the caller has to apply the answer. Unticking a vehicle that has lines asks for confirmation
 * before saving.
 */
import './job-builder.css'
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { screens } from '../business/screens.ts'
import { onChange } from '../business/store.ts'
import { vehicleLabel } from '../rules/jobs/job-items.ts'
import { typeToday } from '../rules/vehicles/priced-type.ts'
import { markOf } from '../rules/vehicles/told-apart.ts'
import { row, rows } from '../ui/lists/row.ts'
import { icon } from '../ui/page/icons.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'
import { type LinesState, vehiclesOf } from './lines.ts'

/** Lets the person choose which of the customer's vehicles the job is about; null when nothing is to change. */
export async function pickVehicles(state: LinesState): Promise<string[] | null> {
  // With nothing to tick the list is skipped. What was added then goes behind the vehicles already
  // in the state, and adding none gives null.
  if (vehiclesOf(state).length) return choose(state)
  const added = await addVehicles(state)
  return added.length ? [...state.vehicles, ...added] : null
}

async function addVehicles({ customerId }: LinesState): Promise<string[]> {
  // Without a customer, without a vehicle screen, or when that screen gives nothing back, the
  // result is an empty list.
  const saved = customerId ? await screens.openVehicle?.({ customerId, another: 'Save and add another vehicle' }) : []
  return (saved ?? []).map(({ id }) => id)
}

function choose(state: LinesState): Promise<string[] | null> {
  // A copy, so that closing without saving leaves the state's vehicles untouched.
  const ticked = new Set(state.vehicles)
  // True if a line belongs to a vehicle that was chosen before and is now unticked. With vehicles
  // a and b and a line for b only, unticking b asks first and unticking a doesn't. Lines without a
  // vehicle don't count.
  const loses = () => state.items.some(({ vehicle_id: id }) => id && state.vehicles.includes(id) && !ticked.has(id))
  return new Promise((resolve) => {
    let chosen: string[] | null = null
    const toggle = (id: string) => {
      // `delete` answers whether the id was in the set, so one call both unticks and tells when to
      // tick instead.
      if (!ticked.delete(id)) ticked.add(id)
      sheet.redraw()
    }
    const add = async () => {
      const added = await addVehicles(state)
      for (const id of added) ticked.add(id)
      // Who adds a vehicle here means this job.
      if (added.length) await sheet.submit()
    }
    const sheet = TovrenaEditSheet.open({
      title: 'Select vehicles',
      saveLabel: 'Done',
      isDirty: () => false,
      // A click changes the checkbox before the redraw. `live` compares with the box as it is in
      // the page, not with the value drawn last, so box and set stay in step.
      body: () => html`
        ${rows(
          vehiclesOf(state).map((vehicle) => {
            const { id, vehicle_type, color } = vehicle
            const tick = html`<input type="checkbox" .checked=${live(ticked.has(id))} @change=${() => toggle(id)} />`
            const sub = [typeToday(vehicle_type), color, markOf(vehicle)].filter(Boolean).join(' · ')
            return html`<label class="jb-choice">${row({ lead: tick, title: vehicleLabel(vehicle), sub })}</label>`
          }),
        )}
        ${
          screens.openVehicle
            ? html`<button type="button" class="btn btn-text jb-add" @click=${add}>${icon('plus', 'sm')} Add vehicle</button>`
            : nothing
        }
      `,
      beforeSave: async () => !loses() || confirmLoss(),
      onSave: () => {
        // A line's vehicle may have left the customer's list; nobody unticked it.
        chosen = [...state.vehicles, ...vehiclesOf(state).map(({ id }) => id)].filter((id) => ticked.has(id))
      },
      onClose: () => {
        stop()
        resolve(chosen)
      },
    })
    const stop = onChange(() => sheet.redraw())
  })
}

const confirmLoss = () =>
  TovrenaEditSheet.confirm({
    title: 'Remove the services of the vehicles you unticked?',
    confirmLabel: 'Remove',
    cancelLabel: 'Keep',
    danger: true,
  })
