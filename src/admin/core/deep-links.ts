import { readEventsAgain } from '../../shared/business/answers.ts'
import { loadJob } from '../../shared/business/jobs.ts'
import { openItem, openJobInAddress } from '../../shared/business/open-item.ts'
import { dataState, records } from '../../shared/business/store.ts'
import type { NoticeItem } from '../../shared/platform/push-notice.ts'
import { loadAllData } from './loader.ts'

/** Jobs and events that an address or a tapped notice names by their database id. */

const DATABASE_ID = /^[\da-f-]{36}$/i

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

const items = {
  gone: {
    job: 'That job is not in this business, or it was deleted.',
    event: 'That event is no longer on the calendar.',
  },
  async find({ entity, id }: NoticeItem): Promise<boolean> {
    const isJob = entity === 'job'
    const isHere = () => (isJob ? records.jobs : records.events).get(id) !== undefined
    if (!isHere() && DATABASE_ID.test(id)) await (isJob ? loadJob(id) : readEventsAgain([id]))
    return isHere()
  },
}

const openJobBySupabaseId = (id: string, section?: 'pay') => openItem({ entity: 'job', id }, items, section)

async function openJobFromHash(): Promise<void> {
  if (dataState.now === 'ready') await openJobInAddress(openJobBySupabaseId)
}

window.addEventListener('hashchange', () => void openJobFromHash())

export async function openAdminPushItem(item: NoticeItem): Promise<void> {
  await adminDataReady
  await openItem(item, items)
}
