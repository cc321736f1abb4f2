import type { JobRecord } from '../../shared/business/records/job.ts'
import { actions as vehicleSteps } from '../../shared/rules/jobs/dropoff.ts'
import { type JobStatus, normalizeStatus } from '../../shared/rules/jobs/job-status.ts'
import { balanceDue, totalPaid } from '../../shared/rules/money/job-balance.ts'
import type { techFlags } from '../../shared/rules/settings/permissions.ts'

type ActionJob = Pick<JobRecord, 'status' | 'locationType' | 'droppedOffAt' | 'pickedUpAt' | 'total' | 'payments'> & {
  /** Money for it was collected on this device. */
  tookMoney: boolean
}

type Rights = Pick<ReturnType<typeof techFlags>, 'editJobs' | 'allPaymentMethods' | 'refunds'>

interface Texts {
  /** Whom the job is done with has a phone and takes texts. */
  arrive: boolean
  /** The business can send them from a number of its own. */
  fromBusiness: boolean
}

/** What can be done with a job where it stands now, by the person's role. */
export function jobActions(job: ActionJob, rights: Rights, texts: Texts) {
  const status = normalizeStatus(job.status)
  const is = (...allowed: JobStatus[]) => allowed.some((each) => each === status)
  const { drop, pick, ready } = vehicleSteps(job, { hasPhone: texts.arrive && texts.fromBusiness })
  return {
    onMyWay: job.locationType === 'field' && texts.arrive,
    droppedOff: drop,
    pickedUp: pick,
    textReady: ready,
    schedule: rights.editJobs && is('Quote'),
    waitsForOffice: !rights.editJobs && is('Quote'),
    start: is('Confirmed'),
    complete: is('In Progress'),
    collect: rights.allPaymentMethods && is('In Progress', 'Completed') && balanceDue(job) > 0,
    cancel: rights.editJobs && is('Quote', 'Confirmed'),
    edit: rights.editJobs,
    requestAdjustment: !rights.editJobs,
    sendInvoice: rights.refunds,
    refund: rights.refunds && job.tookMoney && totalPaid(job) > 0,
  }
}
