import { isMine, JobIsGone } from '../shared/business/jobs.ts'
import { findJob, records } from '../shared/business/store.ts'
import { readEventsAgain } from '../shared/business/taking.ts'
import type { NoticeItem } from '../shared/platform/push-notice.ts'
import * as TovrenaShell from '../shared/shell/shell.ts'
import { showToast } from '../shared/ui/toast.ts'
import { dataReady, eventIsMine, hold, loadJob } from './load.ts'
import { screens } from './screens.ts'

/** Opens what a tapped notice is about. It may lie outside the days that are here. */
export async function openPushItem({ entity, id }: NoticeItem): Promise<void> {
  await dataReady
  // A reload of the week must not take the job away before its page is there to hold it.
  const letGo = hold(id)
  try {
    const isHere = await (entity === 'job' ? findJobAnywhere(id) : findEventAnywhere(id))
    if (!isHere) {
      const gone = entity === 'job' ? 'You are no longer on this job.' : 'This event is no longer on your calendar.'
      return showToast(gone, 'error')
    }
    TovrenaShell.closeAll(true)
    await (entity === 'job' ? screens.openJob : screens.openEvent)?.(id)
  } catch (error) {
    console.error('[push] could not open', entity, id, error)
    showToast('Could not open it. Check your connection and try again.', 'error')
  } finally {
    letGo()
  }
}

async function findJobAnywhere(id: string): Promise<boolean> {
  try {
    return isMine(findJob(id) ?? (await loadJob(id)))
  } catch (error) {
    if (error instanceof JobIsGone) return false
    throw error
  }
}

async function findEventAnywhere(id: string): Promise<boolean> {
  if (!records.events.get(id)) await readEventsAgain([id], ({ row }) => eventIsMine(row))
  return records.events.get(id) !== undefined
}
