import './part-missing.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { type NoticeOptions, noticeBar } from '../ui/layers/notice.ts'
import { placeholderRows } from '../ui/lists/placeholder.ts'
import { pageHead } from '../ui/page/page-head.ts'
import { changed, dataState, onChange } from './store.ts'

/**
 * The days around today are there first, all other jobs and the customers follow. Whatever adds up, searches or lists
 * more than those days says so meanwhile, and offers another try when they did not come.
 */

/** Faster than this, nobody needs to know that anything was on its way. */
const QUIET_MS = 500

let timer: ReturnType<typeof setTimeout> | undefined
let isSlow = false
let load: () => unknown = () => undefined

onChange(() => {
  if (isPartMissing() && dataState.all === 'loading') {
    timer ??= setTimeout(() => {
      isSlow = true
      changed()
    }, QUIET_MS)
    return
  }
  clearTimeout(timer)
  timer = undefined
  isSlow = false
})

/** The page says how all jobs and customers are asked for again. */
export function provideReload(again: () => unknown): void {
  load = again
}

export const isPartMissing = () => dataState.now === 'ready' && dataState.all !== 'ready'

/** For work that every further part would undo. */
export const whenAllIsThere = () =>
  new Promise<void>((resolve) => {
    const look = () => {
      if (dataState.all !== 'ready') return
      stop()
      resolve()
    }
    const stop = onChange(look)
    look()
  })

/** One line about `things`, such as "jobs"; nothing when they are all there or will be in a moment. */
export function missingNotice(things: string): TemplateResult | typeof nothing {
  const notice = isPartMissing() && noticeAbout(things)
  return notice ? html`<div class="missing-notice" role="status">${noticeBar(notice)}</div>` : nothing
}

function noticeAbout(things: string): NoticeOptions | false {
  if (dataState.all === 'failed') {
    const action = { label: 'Try again', onPress: load }
    return { tone: 'warn', text: `Not all ${things} could be loaded.`, action }
  }
  return isSlow && { text: `Still loading ${things}…` }
}

/** Stands for a figure that counts everything. */
export function onceAllIsThere<Figure>(figure: Figure): Figure | string {
  if (!isPartMissing()) return figure
  return dataState.all === 'failed' ? '—' : '…'
}

/** In place of a page that makes no sense with a part of the business. */
export function waitForAll(title: string): TemplateResult {
  const isLoading = dataState.all === 'loading'
  return html`${pageHead({ title })}
    <div class="wait-for-all">
      ${isLoading ? nothing : missingNotice('jobs and customers')}
      ${isLoading && isSlow ? placeholderRows('Loading all jobs and customers…') : nothing}
    </div>`
}
