import { JobIsGone, loadJob } from '../../shared/business/jobs.ts'
import { screens } from '../../shared/business/screens.ts'
import { dataState, records } from '../../shared/business/store.ts'
import { readEventsAgain } from '../../shared/business/taking.ts'
import type { NoticeItem } from '../../shared/platform/push-notice.ts'
import * as TovrenaShell from '../../shared/shell/shell.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { loadAllData } from './loader.ts'

/** Jobs and events that an address or a tapped notice names by their database id. */

const NO_JOB = 'That job is not in this business, or it was deleted.'
const DATABASE_ID = /^[\da-f-]{36}$/i
const NO_EVENT = 'That event is no longer on the calendar.'

let tellReady: () => void
/** Settled once the first load has ended, well or not. */
export const adminDataReady = new Promise<void>((resolve) => {
  tellReady = resolve
})

/** Loads the business and then opens what the address names; asked for again when the first load failed. */
export async function loadDashboard(): Promise<void> {
  await loadAllData()
  void openJobFromHash()
  tellReady()
}

/** Opens a job or an event; one that is not on the page yet is read first. Answers whether it opened. */
async function openItem({ entity, id }: NoticeItem, section?: 'pay'): Promise<boolean> {
  const isJob = entity === 'job'
  const isHere = () => (isJob ? records.jobs : records.events).get(id) !== undefined
  try {
    if (!isHere() && DATABASE_ID.test(id)) await (isJob ? loadJob(id) : readEventsAgain([id]))
  } catch (error) {
    if (!(error instanceof JobIsGone)) {
      console.error('[Console] could not open', entity, id, error)
      showToast('Could not open it. Check your connection and try again.', 'error')
      return false
    }
  }
  if (!isHere()) {
    showToast(isJob ? NO_JOB : NO_EVENT, 'error')
    return false
  }
  TovrenaShell.closeAll(true)
  if (isJob) screens.openJob?.(id, section)
  else screens.openEvent?.(id)
  return true
}

export const openJobBySupabaseId = (id: string, section?: 'pay') => openItem({ entity: 'job', id }, section)

/** Opens the job of an address that ends in `#job=<id>`; the address then goes on without it. */
export async function openJobFromHash(): Promise<void> {
  const id = /^#job=([a-z\d-]+)$/i.exec(location.hash)?.[1]
  if (!id || dataState.now !== 'ready') return
  if (await openJobBySupabaseId(id)) history.replaceState(history.state, '', location.pathname + location.search)
}

window.addEventListener('hashchange', () => void openJobFromHash())

export async function openAdminPushItem(item: NoticeItem): Promise<void> {
  await adminDataReady
  await openItem(item)
}
