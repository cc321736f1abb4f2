import { readEventsAgain } from '../shared/business/answers.ts'
import { isMine } from '../shared/business/jobs.ts'
import { openItem, openJobInAddress } from '../shared/business/open-item.ts'
import { findJob, records } from '../shared/business/store.ts'
import type { NoticeItem } from '../shared/platform/push-notice.ts'
import { dataReady, eventIsMine, hold, loadJob } from './load.ts'

const GONE = { job: 'You are no longer on this job.', event: 'This event is no longer on your calendar.' }

/** Opens what a tapped notice is about. It may lie outside the days that are here. */
export async function openPushItem(item: NoticeItem): Promise<boolean> {
  await dataReady
  // A reload of the week must not take the job away before its page is there to hold it.
  const letGo = hold(item.id)
  return openItem(item, { find, gone: GONE }).finally(letGo)
}

const openLinked = () => openJobInAddress((id) => openPushItem({ entity: 'job', id }))

export function followLinks(): void {
  void openLinked()
  window.addEventListener('hashchange', openLinked)
}

async function find({ entity, id }: NoticeItem): Promise<boolean> {
  if (entity === 'job') return isMine(findJob(id) ?? (await loadJob(id)))
  if (!records.events.get(id)) await readEventsAgain([id], ({ row }) => eventIsMine(row))
  return records.events.get(id) !== undefined
}
