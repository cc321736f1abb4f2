/*
 * Draws the chip that narrows the calendar to one person's jobs and opens its menu of choices.
 * Picking an entry stores its value in the shared state and then redraws the calendar, which
 * builds the chip anew with the new name.
 */
import { html, type TemplateResult } from 'lit-html'
import { employeeFullName } from '../../shared/business/records/employee.ts'
import { activeEmployees } from '../../shared/business/store.ts'
import { toggleMenu } from '../../shared/ui/layers/menu.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { renderCalendarViews } from './redraw.ts'
import { chooseAssigned, state } from './state.ts'

/** Keeps the jobs of one person, or those that nobody has yet. */
export function assignedChip(): TemplateResult {
  // The two fixed values stand in the same list as the employee ids, so one stored string covers
  // all cases.
  const choices = [
    { value: 'all', name: 'All' },
    { value: 'unassigned', name: 'Unassigned' },
    ...activeEmployees().map((person) => ({ value: person.id, name: employeeFullName(person) })),
  ]
  // A stored value that matches no entry shows as the first one, "All", so there is a name to
  // display in any case.
  const current = choices.find(({ value }) => value === state.calAssigned) ?? choices[0]!
  const open = ({ currentTarget }: Event) =>
    toggleMenu(
      currentTarget as HTMLElement,
      choices.map((choice) => ({
        label: choice.name,
        checked: choice === current,
        // The choice is stored first because the redraw reads it from the state.
        onPick: () => {
          chooseAssigned(choice.value)
          renderCalendarViews()
        },
      })),
      'Assigned',
    )
  return html`<button
    type="button"
    id="cal-assigned-btn"
    class="chip"
    aria-pressed=${String(current.value !== 'all')}
    aria-haspopup="menu"
    aria-expanded="false"
    @click=${open}
  >
    ${icon('team', 'sm')}
    <span class="cal-assigned"><span>Assigned: </span><span id="cal-assigned-label">${current.name}</span></span>${icon('chev', 'sm')}
  </button>`
}
