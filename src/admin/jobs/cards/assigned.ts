import { html, type TemplateResult } from 'lit-html'
import { InTurn } from '../../../shared/platform/in-turn.ts'
import { changedRows, messageOf } from '../../../shared/platform/rows.ts'
import * as TovrenaAssignPicker from '../../../shared/ui/assign-picker.ts'
import { showToast } from '../../../shared/ui/toast.ts'
import { db } from '../../core/backend.ts'
import { canDo } from '../../core/person.ts'
import { assignable } from '../../core/records/employee.ts'
import { employeeIds, type JobRecord } from '../../core/records/job.ts'
import { activeEmployees, changed, EMPLOYEES } from '../../core/store.ts'

/** Who works the job. The picker outlives redraws, so that its list stays open while people are chosen. */
let shown: { job: JobRecord; box: HTMLElement; picker: TovrenaAssignPicker.AssignPickerHandle<string> } | null = null

export function assignedPeople(job: JobRecord): TemplateResult {
  if (shown?.job !== job || !shown.box.isConnected) shown = mount(job)
  else if (shown.picker.get().join() !== job.assignedUuids.join()) shown.picker.set(job.assignedUuids)
  return html`${shown.box}`
}

function mount(job: JobRecord) {
  const box = document.createElement('div')
  const picker = TovrenaAssignPicker.mount(box, {
    idp: 'modal-assign',
    people: activeEmployees().map(assignable),
    others: EMPLOYEES.filter(({ active }) => !active).map((person) => ({
      ...assignable(person),
      role: 'No longer active',
    })),
    selected: job.assignedUuids,
    disabled: !job.supabaseId || !canDo('jobs', 'update'),
    onChange: (people) => assign(job, people),
  })
  return { job, box, picker }
}

const writes = new InTurn<JobRecord>()
/** Whom the database has while choices are being written. */
const stored = new WeakMap<JobRecord, string[]>()

function assign(job: JobRecord, people: string[]): void {
  if (!writes.isBusy(job)) stored.set(job, job.assignedUuids)
  show(job, people)
  void writes.run(job, () => write(job, people))
}

async function write(job: JobRecord, people: string[]): Promise<void> {
  const isLast = () => job.assignedUuids.join() === people.join()
  // Further people were picked meanwhile; their write holds this choice too.
  if (!isLast()) return
  const columns = { assigned_to: people[0] ?? null, assigned_employee_ids: people }
  try {
    await changedRows(db.from('jobs').update(columns).eq('id', job.supabaseId!).select('id'))
    stored.set(job, people)
    showToast(`Job #${job.jobNumber} assignment synced.`, 'success')
  } catch (error) {
    showToast(`The people of job #${job.jobNumber} were not changed. ${messageOf(error)}`, 'error')
    if (isLast()) show(job, stored.get(job) ?? [])
  }
}

function show(job: JobRecord, people: string[]): void {
  job.assignedUuids = people
  job.assignedEmployeeIds = people.map((id) => employeeIds.of(id))
  changed()
}
