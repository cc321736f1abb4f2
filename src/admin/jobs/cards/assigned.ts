/*
 * Shows who works a job in a picker that lives outside the template, and stores each choice at
 * once. One picker is kept at a time: a redraw reuses its element, and only another job or a
 * detached element makes a new one. A choice goes from the picker through assign to the job, and
 * changes made elsewhere come back at the next redraw.
 */
import { html, type TemplateResult } from 'lit-html'
import { peopleOn, teamChoices } from '../../../shared/business/job-view.ts'
import { assignJob } from '../../../shared/business/jobs.ts'
import { canDo } from '../../../shared/business/person.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { failureText } from '../../../shared/platform/rows.ts'
import { type ListChange, listChange } from '../../../shared/rules/values/followers.ts'
import * as TovrenaAssignPicker from '../../../shared/ui/fields/assign-picker.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'

/** Who works the job. The picker outlives redraws, so that its list stays open while people are chosen. */
let shown: { job: JobRecord; box: HTMLElement; picker: TovrenaAssignPicker.AssignPickerHandle<string> } | null = null

export function assignedPeople(job: JobRecord): TemplateResult {
  if (shown?.job !== job || !shown.box.isConnected) shown = mount(job)
  else if (shown.picker.get().join() !== peopleOn(job).join()) shown.picker.set(peopleOn(job))
  return html`${shown.box}`
}

function mount(job: JobRecord) {
  const box = document.createElement('div')
  const picker = TovrenaAssignPicker.mount(box, {
    idp: 'modal-assign',
    ...teamChoices(),
    selected: peopleOn(job),
    disabled: !canDo('jobs', 'update'),
    onChange: (people, before) => assign(job, people, listChange(before, people)),
  })
  return { job, box, picker }
}

/**
 * Gets the full list and the difference from the one before. A failure ends here as a message and
 * false, so the picker gets an answer instead of a rejected promise.
 */
async function assign(job: JobRecord, people: string[], change: ListChange): Promise<boolean> {
  try {
    await assignJob(job, people, change)
    showToast(`Job #${job.jobNumber} assignment synced.`, 'success')
    return true
  } catch (error) {
    showToast(failureText(`The people of job #${job.jobNumber} were not changed.`, error), 'error')
    return false
  }
}
