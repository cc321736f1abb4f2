/*
 * Draws the desktop frame around the views, always as a whole, from the current state of the other
 * modules. Importing it does the wiring: changes of the store, the person's own status, the
 * configuration, the theme and the view all lead to drawFrame. Signals that arrive while the
 * dashboard is hidden draw nothing, and showDashboard makes up for them with a full draw. The
 * elements looked up by id at load must already stand in the page.
 */
import './frame.css'
import { nothing, render, type TemplateResult } from 'lit-html'
import { loadState } from '../../../shared/business/load-state.ts'
import { mayNotSeePrices } from '../../../shared/business/money.ts'
import { provideReload } from '../../../shared/business/part-missing.ts'
import { dataState, onChange } from '../../../shared/business/store.ts'
import { shellIdentity } from '../../../shared/shell/identity.ts'
import * as TovrenaShell from '../../../shared/shell/shell.ts'
import { focusables } from '../../../shared/ui/layers/focus.ts'
import { mountOfflineNotice } from '../../../shared/ui/layers/notice.ts'
import { keepFocus } from '../../../shared/ui/layers/opener.ts'
import { tabs } from '../../../shared/ui/lists/tabs.ts'
import { loadDashboard } from '../deep-links.ts'
import { ownStatus, whenOwnStatusChanges } from '../own-status.ts'
import { switchAlerts } from '../slots/alerts.ts'
import { VIEW_TITLES } from '../view-titles.ts'
import { activeView, isOpenable, rememberView, switchView, TEAM_VIEWS, whenSwitched } from '../views.ts'
import { entryOf } from './navigation.ts'
import { sideMenu } from './side-menu.ts'
import { topBar } from './top-bar.ts'

/** What stands around the views on wide screens; below 1,024 pixels the shell takes its place. */

const at = (id: string) => document.getElementById(id)!

export function showDashboard(): void {
  // Must come before drawFrame, which returns at once while the dashboard is hidden.
  at('dashboard').hidden = false
  document.body.classList.toggle('perm-no-pricing', mayNotSeePrices())
  drawFrame()
}

function drawFrame(): void {
  if (at('dashboard').hidden) return
  document.title = `${VIEW_TITLES[activeView()]} | ${shellIdentity().businessName || 'Tovrena'}`
  render(topBar(), at('top-bar'))
  render(sideMenu(ownStatus), at('side-menu'))
  render(teamTabs(), at('emp-tabs'))
  render(loadState(loadDashboard), at('load-state'))
  // One value goes to both, so alerts and views appear together, and only once the data state is
  // 'ready'. Until then the load state drawn above has the place to itself.
  at('alerts').hidden = at('views').hidden = dataState.now !== 'ready'
}

mountOfflineNotice(at('offline'))
onChange(drawFrame)
whenOwnStatusChanges(() => keepFocus(drawFrame))
provideReload(loadDashboard)
document.addEventListener('appConfigLoaded', drawFrame)
document.addEventListener('tovrena:theme', drawFrame)
whenSwitched((view) => {
  rememberView(view)
  // The shell knows menu entries, not every view: timesheets, for example, has no entry of its own
  // and is marked as 'employees'.
  TovrenaShell.setView(entryOf(view))
  drawFrame()
  switchAlerts()
  window.scrollTo(0, 0)
})

// A link's own way to its target would stand in the history as a page of its own.
at('skip-link').addEventListener('click', (event) => {
  event.preventDefault()
  at('content').focus()
})
at('skip-to-list').addEventListener('click', (event) => {
  event.preventDefault()
  // Picks the first focusable element within the stepped groups of the views, in page order. If
  // there is none, the focus goes to the content as a whole.
  const [first] = [...at('views').querySelectorAll('.stepped')].flatMap(focusables)
  ;(first ?? at('content')).focus()
})

function teamTabs(): TemplateResult | typeof nothing {
  const open = TEAM_VIEWS.filter(isOpenable)
  // Tabs need a choice to offer, so somebody who may open a single team view sees none.
  if (!TEAM_VIEWS.includes(activeView()) || open.length < 2) return nothing
  return tabs({
    label: 'Employees',
    tabs: open.map((view) => ({ value: view, label: view === 'employees' ? 'Team' : VIEW_TITLES[view] })),
    value: activeView(),
    panel: 'views',
    onPick: switchView,
  })
}
