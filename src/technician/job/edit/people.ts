/*
 * Lists the active employees who match a search and gives the job to the one who is picked. A pick
 * is sent at once through `sheet.run`, so there is no save button. Changes in the store redraw the
 * list and keep `people` up to date, from which the assignment takes its list changes.
 */
import { html } from 'lit-html'
import { assignable, jobPeopleNames } from '../../../shared/business/job-view.ts'
import { assignJob, JobIsGone, loadJob, refreshJob } from '../../../shared/business/jobs.ts'
import { type EmployeeRecord, employeeFullName } from '../../../shared/business/records/employee.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { activeEmployees, onChange } from '../../../shared/business/store.ts'
import { failureText } from '../../../shared/platform/rows.ts'
import { ListChanges } from '../../../shared/rules/values/followers.ts'
import { fold } from '../../../shared/rules/values/text.ts'
import { searchField } from '../../../shared/ui/fields/search-field.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { avatar } from '../../../shared/ui/lists/avatar.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { changeLines } from './lines.ts'

/**
 * Only `JobIsGone` counts as gone. After any other error the answer is false, and the assignment
 * is attempted.
 */
const isGone = (id: string) =>
  loadJob(id).then(
    () => false,
    (error) => error instanceof JobIsGone,
  )

/** Gives a job to one person, in place of those whom the sheet shows. */
export function openPeopleSheet(job: JobRecord): void {
  const people = new ListChanges(job.assignedEmployeeIds)
  let search = ''
  let sentTo = ''

  const assign = async (person: EmployeeRecord) => {
    const [name, before] = [employeeFullName(person), jobPeopleNames(job).join(', ') || 'none']
    const [line] = changeLines(job, [`Assigned: ${before} → ${name}`])
    // True for a second try with the same person. If the job is gone by then, the first try is
    // taken to have worked, and the success message follows without another call.
    const wasSent = sentTo === person.id
    // Set before the call, so that it is remembered even if the call throws.
    sentTo = person.id
    try {
      // What was given away without an answer can't be seen any more.
      if (!wasSent || !(await isGone(job.id))) await assignJob(job, [person.id], people.of([person.id]), line)
    } catch (error) {
      // Thrown on, so that the success toast below isn't reached.
      throw new Error(failureText('Not reassigned.', error))
    }
    showToast(`Assigned to ${name}`, 'success')
  }

  const sheet = TovrenaEditSheet.open({
    title: 'Reassign Technician',
    // Nothing waits to be saved, as each pick is sent right away.
    isDirty: () => false,
    body: () => {
      // Both sides go through `fold`, so that name and search text are compared in the same form.
      const found = activeEmployees().filter((person) => fold(employeeFullName(person)).includes(fold(search)))
      return html`
        ${searchField({
          label: 'Search employees',
          placeholder: 'Search employees...',
          value: search,
          onInput: (text) => {
            search = text
            sheet.redraw()
          },
        })}
        <div id="reassign-list">
          ${
            found.length
              ? rows(
                  found.map((person) => {
                    const isOn = job.assignedEmployeeIds.includes(person.id)
                    return row({
                      lead: avatar(assignable(person)),
                      title: `${employeeFullName(person)}${isOn ? ' ✓' : ''}`,
                      sub: person.role,
                      current: isOn,
                      onPick: () => void sheet.run(() => assign(person), 'saved'),
                    })
                  }),
                )
              : html`<p class="row-sub">No employees found.</p>`
          }
        </div>
      `
    },
    foot: () => html`<button type="button" class="btn btn-block" @click=${() => sheet.close('cancel')}>Cancel</button>`,
    onClose: onChange(() => {
      // Runs at each change in the store, not on closing: `onClose` gets what `onChange` returns.
      people.take([], job.assignedEmployeeIds)
      sheet.redraw()
    }),
  })
  // Comes after opening, so the sheet first shows the people already known.
  refreshJob(job.id)
}
