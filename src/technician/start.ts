/*
 * Signs a person in and brings up the app around them. Once sign-in has a person it calls `enter`,
 * which sets who is here, draws the shell and opens a view; `start` then loads the week and sets
 * the feeds and timers going. The only state kept here is the minute that `tick` last handled, and
 * its call of `changed` redraws the frame through the subscription made in `enter`.
 */
import { takeCatalog } from '../shared/business/answers.ts'
import { db } from '../shared/business/backend.ts'
import { follow } from '../shared/business/followed-records.ts'
import { rememberMyPlace } from '../shared/business/kept-work.ts'
import { enterAs, leave } from '../shared/business/person.ts'
import { readCatalog } from '../shared/business/reads.ts'
import type { EmployeeRecord } from '../shared/business/records/employee.ts'
import { changed, onChange } from '../shared/business/store.ts'
import { whenDayBegins } from '../shared/business/today.ts'
import { followMessages } from '../shared/messages/index.ts'
import { ownSettings } from '../shared/platform/config.ts'
import * as TovrenaShell from '../shared/shell/shell.ts'
import { AppSignIn } from '../shared/sign-in/app-sign-in.ts'
import { fetchAhead, inBackground } from '../shared/ui/layers/on-demand.ts'
import { clock } from './clock.ts'
import { followDays } from './feed.ts'
import { finishWork } from './finish.ts'
import { drawFrame, initShell, startNotices } from './frame.ts'
import { askEarly, findPerson, loadWeek } from './load.ts'
import { followLinks } from './open-item.ts'
import { sendUnsent, unsentWrites } from './unsent.ts'
import { viewBefore, views } from './views.ts'

/** From the page's load to the person's day. */

const signIn = new AppSignIn({
  host: document.getElementById('login-screen')!,
  db,
  app: { name: 'Team', id: 'team', home: '/technician/' },
  expect: askEarly,
  findPerson,
  finish: finishWork,
  enter,
})

export function initApp(): void {
  leave()
  void signIn.start()
}

function enter(person: EmployeeRecord): void {
  enterAs(person)
  rememberMyPlace(ownSettings()?.name)
  document.getElementById('app')!.hidden = false
  initShell()
  onChange(drawFrame)
  void views.open(viewBefore() ?? 'today')
  void start()
}

async function start(): Promise<void> {
  // Begun here but awaited further down, so the clock, the feed and the timers don't wait for the
  // week to arrive.
  const week = loadWeek()
  void clock.load()
  follow({ kinds: ['shifts'], readAgain: () => clock.load() })
  followDays()
  setInterval(tick, TICK_MS)
  whenDayBegins(loadWeek)
  // Sent first and read afterwards, so that the week can come back with what was waiting here.
  window.addEventListener('online', () => void sendUnsent().then(loadWeek))
  await week
  followLinks()
  followMessages(TovrenaShell.setMessageDot)
  // At the next job there may be no network.
  void fetchAhead()
  void startNotices()
  await takeCatalog(readCatalog())
  await inBackground(() => import('./globals.ts'))()
}

const TICK_MS = 1000
let minute = 0

/** Once a minute the clocks are drawn, and what waits is tried again: a weak signal comes back without a word. */
function tick(): void {
  // Whole minutes since 1970: 119,999 ms gives 1 and 120,000 ms gives 2. As `minute` starts at 0,
  // the first tick counts as a new minute too.
  const now = Math.floor(Date.now() / 60_000)
  if (now === minute) return
  minute = now
  changed()
  if (unsentWrites().length) void sendUnsent()
}
