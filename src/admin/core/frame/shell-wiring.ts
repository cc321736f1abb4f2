/*
 * Connects the shell for phones and tablets with the console by passing it menus, callbacks and
 * live values in one call. The business switch and the push notices are started along with it. It
 * must run after the person has entered and the side menu has been drawn.
 */
import { BUSINESS_ID, db } from '../../../shared/business/backend.ts'
import { mayLeave } from '../../../shared/business/leaving.ts'
import { openConversation } from '../../../shared/business/open-item.ts'
import { screens } from '../../../shared/business/screens.ts'
import { whenConfigured } from '../../../shared/platform/config.ts'
import { pause } from '../../../shared/platform/pause.ts'
import { APP_VERSION } from '../../../shared/platform/settings.ts'
import * as TovrenaBusinessSwitch from '../../../shared/shell/business-switch.ts'
import { shellIdentity } from '../../../shared/shell/identity.ts'
import * as TovrenaShell from '../../../shared/shell/shell.ts'
import { inBackground } from '../../../shared/ui/layers/on-demand.ts'
import { openAdminPushItem } from '../deep-links.ts'
import { doLogout } from '../log-out.ts'
import { ownStatus } from '../own-status.ts'
import { alertCount, initShellBellRefresh } from '../slots/alerts.ts'
import { myAddActions, runFabAction } from './add-actions.ts'
import { businessInfoOpener, canGoTo, FOOT, goToView, MANAGE, SECTIONS } from './navigation.ts'
import { search } from './search.ts'

/**
 * Shared by the shell and the side menu, so both switches ask the same question before the person
 * leaves.
 */
const businessSwitch = { db, currentId: BUSINESS_ID, mayLeave: () => mayLeave('switch') }
const push = inBackground(() => import('../../../shared/platform/push.ts'))

/** Hands the phone and tablet shell everything that it shows of the console. */
export function initShell(): void {
  // The add actions, the opener of the business card and the choice whether there is a search are
  // settled once, at this call. Access to a view is different: canGoTo is passed as a function and
  // can be asked again.
  TovrenaShell.init({
    sections: SECTIONS,
    manage: MANAGE,
    foot: FOOT,
    addActions: myAddActions(),
    canAccess: canGoTo,
    go: goToView,
    onAdd: (action) => void runFabAction(action),
    onLogout: () => void doLogout(),
    onBusiness: businessInfoOpener(),
    search: screens.openJob || screens.openCustomer ? search : undefined,
    bell: { count: alertCount, renderInto: initShellBellRefresh },
    clock: ownStatus.clock,
    messageCenter: screens.openMessageCenter && {
      // Looks the opener up again at each opening instead of keeping the one that was found here.
      onOpen: () => screens.openMessageCenter?.(),
      count: ownStatus.unreadMessages,
    },
    businessSwitch,
    identity: shellIdentity(),
    version: APP_VERSION,
  })
  // Hands the identity over a second time, since the first may have been read before the
  // configuration was there.
  whenConfigured(() => TovrenaShell.setIdentity(shellIdentity()))
  void TovrenaBusinessSwitch.mount(document.getElementById('side-bizswitch'), businessSwitch)
  void startNotices()
}

async function startNotices(): Promise<void> {
  await pause()
  // If the module is not to be had, push gives nothing and the notices are skipped without an
  // error.
  await (await push())?.init({
    db,
    app: 'admin',
    onOpen: (conversation) => void openConversation(conversation),
    onOpenItem: (item) => void openAdminPushItem(item),
  })
}
