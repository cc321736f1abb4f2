import './frame.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { BUSINESS_ID, db } from '../shared/business/backend.ts'
import { goesWithPage, myPlace } from '../shared/business/kept-work.ts'
import { mayLeave } from '../shared/business/leaving.ts'
import { loadState } from '../shared/business/load-state.ts'
import { openConversation } from '../shared/business/open-item.ts'
import { dataState } from '../shared/business/store.ts'
import { photosToSend } from '../shared/business/work-places.ts'
import { whenConfigured } from '../shared/platform/config.ts'
import { APP_VERSION } from '../shared/platform/settings.ts'
import { counted } from '../shared/rules/values/text.ts'
import { shellIdentity } from '../shared/shell/identity.ts'
import * as TovrenaShell from '../shared/shell/shell.ts'
import { mountOfflineNotice, noticeBar } from '../shared/ui/layers/notice.ts'
import { inBackground } from '../shared/ui/layers/on-demand.ts'
import { askBeforeUnload } from '../shared/ui/layers/typed.ts'
import { drawerClock } from './clock.ts'
import { STAY_OPEN } from './kept-text.ts'
import { loadWeek } from './load.ts'
import { doLogout } from './log-out.ts'
import { openPushItem } from './open-item.ts'
import { refusedNotices } from './refused.ts'
import { screens } from './screens.ts'
import { searchVisible } from './search.ts'
import { sendAll } from './send-all.ts'
import { keptWrites } from './unsent.ts'
import { canSeeView, MANAGE, rememberView, SECTIONS, type ViewName, views } from './views.ts'

/** What stands around the views. */

const at = (id: string) => document.getElementById(id)!

export function initShell(): void {
  TovrenaShell.init({
    sections: SECTIONS,
    manage: MANAGE,
    canAccess: (view) => canSeeView(view as ViewName),
    go: (view) => void views.open(view as ViewName),
    onLogout: () => void doLogout(),
    search: searchVisible,
    clock: drawerClock(),
    messageCenter: screens.openMessageCenter && { onOpen: () => screens.openMessageCenter?.(), count: 0 },
    businessSwitch: { db, currentId: BUSINESS_ID, mayLeave: () => mayLeave('switch', sendAll) },
    identity: shellIdentity(),
    version: APP_VERSION,
  })
  whenConfigured(() => TovrenaShell.setIdentity(shellIdentity()))
  views.whenSwitched((view) => {
    rememberView(view)
    TovrenaShell.setView(view)
    window.scrollTo(0, 0)
  })
  mountOfflineNotice(at('offline'))
  askBeforeUnload(goesWithPage)
  drawFrame()
}

export function drawFrame(): void {
  TovrenaShell.setClock(drawerClock())
  render([unsentNotice(), refusedNotices()], at('unsent'))
  render(loadState(loadWeek), at('load-state'))
  at('views').hidden = dataState.now !== 'ready'
}

/** With a good network everything is with the office by then, and nobody needs to hear of it. */
const USUAL_MS = 3000
let heldSince = 0
let looksAgain = 0

function unsentNotice(): TemplateResult | typeof nothing {
  if (goesWithPage()) return noticeBar({ tone: 'warn', text: STAY_OPEN })
  const [changes, photos] = [keptWrites(), photosToSend(myPlace())]
  if (!changes && !photos) {
    heldSince = 0
    return nothing
  }
  heldSince ||= Date.now()
  const wait = heldSince + USUAL_MS - Date.now()
  if (wait > 0 && navigator.onLine) {
    clearTimeout(looksAgain)
    looksAgain = window.setTimeout(drawFrame, wait)
    return nothing
  }
  const what = [changes && counted(changes, 'change'), photos && counted(photos, 'photo')].filter(Boolean).join(' and ')
  const [are, them] = changes + photos === 1 ? ['is', 'it'] : ['are', 'them']
  return html`${noticeBar({ text: `${what} ${are} kept on this phone until the office has ${them}.` })}`
}

const push = inBackground(() => import('../shared/platform/push.ts'))

/** Registers the phone for notices and opens what a tapped one is about. */
export async function startNotices(): Promise<void> {
  await (await push())?.init({
    db,
    app: 'technician',
    onOpen: (conversation) => void openConversation(conversation),
    onOpenItem: (item) => void openPushItem(item),
  })
}
