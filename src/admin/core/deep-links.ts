import type { NoticeItem } from '../../shared/platform/push-notice.ts'
import * as TovrenaShell from '../../shared/shell/shell.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { BUSINESS_ID, db } from './backend.ts'
import { loadAllData } from './loader.ts'
import { screens } from './screens.ts'
import { dataState, EVENTS, findJobByDatabaseId } from './store.ts'

/** Jobs and events that an address or a tapped notice names by their database id. */

const NO_JOB = 'That job is not in this business, or it was deleted.'
const NO_EVENT = 'That event is no longer on the calendar.'

let tellReady: () => void
/** Settled once the first load has ended, well or not. */
export const adminDataReady = new Promise<void>((resolve) => {
  tellReady = resolve
})

/** Loads the business and then opens what the address names; asked for again when the first load failed. */
export async function loadDashboard(): Promise<void> {
  await loadAllData()
  openJobFromHash()
  tellReady()
}

export function openJobBySupabaseId(id: string, section?: 'pay'): boolean {
  const job = findJobByDatabaseId(id)
  if (!job) showToast(NO_JOB, 'error')
  if (!job || !screens.openJob) return false
  TovrenaShell.closeAll(true)
  screens.openJob(job.id, section)
  return true
}

/** Opens the job of an address that ends in `#job=<id>`; the address then goes on without it. */
export function openJobFromHash(): void {
  const id = /^#job=([a-z\d-]+)$/i.exec(location.hash)?.[1]
  if (!id || dataState.now !== 'ready') return
  if (openJobBySupabaseId(id)) history.replaceState(history.state, '', location.pathname + location.search)
}

window.addEventListener('hashchange', openJobFromHash)

export async function openAdminPushItem(item: NoticeItem): Promise<void> {
  await adminDataReady
  if (openItem(item)) return
  try {
    if (!(await existsInBusiness(item))) return showToast(item.entity === 'job' ? NO_JOB : NO_EVENT, 'error')
    // It was made after the page loaded.
    await loadAllData()
    if (!openItem(item)) throw new Error('It exists but was not loaded.')
  } catch (error) {
    console.error('[push] could not open', item, error)
    showToast('Could not open it. Check your connection and try again.', 'error')
  }
}

function openItem({ entity, id }: NoticeItem): boolean {
  const open = entity === 'job' ? screens.openJob : screens.openEvent
  const record = entity === 'job' ? findJobByDatabaseId(id) : EVENTS.find((event) => event.supabaseId === id)
  if (!record) return false
  TovrenaShell.closeAll(true)
  open?.(record.id)
  return true
}

async function existsInBusiness({ entity, id }: NoticeItem): Promise<boolean> {
  const { data, error } = await db
    .from(entity === 'job' ? 'jobs' : 'events')
    .select('id')
    .eq('id', id)
    .eq('business_id', BUSINESS_ID)
    .limit(1)
  if (error) throw error
  return data.length > 0
}
