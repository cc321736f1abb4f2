import type { NoticeItem } from '../platform/push-notice.ts'
import { closeLayers } from '../ui/layers/layers.ts'
import { showToast } from '../ui/layers/toast.ts'
import { JobIsGone } from './jobs.ts'
import { screens } from './screens.ts'
import { unseen } from './unseen.ts'

/**
 * What a tapped notice or an address leads to opens in front. What was open is closed before, as its own way out does it:
 * it would lie over the new page, or go on with another job than the one it was begun for.
 */

interface Items {
  /** Reads it when it is not on the page yet. Answers whether the person may see it. */
  find(item: NoticeItem): Promise<boolean>
  gone: Record<NoticeItem['entity'], string>
}

/** Answers whether it opened: people may want to stay with a form that they filled in. */
export async function openItem(item: NoticeItem, { find, gone }: Items, section?: 'pay'): Promise<boolean> {
  const { entity, id } = item
  const isThere = await find(item).catch((error) => {
    if (error instanceof JobIsGone) return false
    console.error('[push] could not open', entity, id, error)
    return null
  })
  if (!isThere) {
    const isGone = isThere === false
    showToast(
      isGone ? unseen(`${entity}s`) || gone[entity] : 'Could not open it. Check your connection and try again.',
      'error',
    )
    return false
  }
  if (!(await closeLayers())) return false
  await (entity === 'job' ? screens.openJob?.(id, section) : screens.openEvent?.(id))
  return true
}

/** Opens the job of an address that ends in `#job=<id>`; the address then goes on without it. */
export async function openJobInAddress(open: (id: string) => Promise<boolean>): Promise<void> {
  const id = /^#job=([a-z\d-]+)$/i.exec(location.hash)?.[1]
  if (id && (await open(id))) history.replaceState(history.state, '', location.pathname + location.search)
}

export async function openConversation(thread: string): Promise<void> {
  if (await closeLayers()) screens.openMessageCenter?.(thread)
}
