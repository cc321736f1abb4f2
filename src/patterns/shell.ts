/*
 * Runs the shell with made-up data in one of two setups, chosen by the address. Options common to
 * both are in shared, and team and consoleLike spread it and add their own menus and clock. The
 * callbacks write a line to the log element, so what the shell asked for can be read on the page.
 * The page content is rendered first, since log needs that element; then the shell is started, and
 * after that its view, bell and message dot are set.
 */
import '../shared/ui/page/theme.css'
import { html, render } from 'lit-html'
import type { Db } from '../shared/platform/client.ts'
import * as TovrenaShell from '../shared/shell/shell.ts'
import { markShell } from '../shared/ui/page/theme-first.ts'

/** For developers and journeys: the shell as the console fills it, and with `?team` as the Team app does. */

type Options = TovrenaShell.ShellOptions

const asked = new URLSearchParams(location.search)
/**
 * Only the presence of the key counts, so ?team and ?team=0 both choose the Team setup.
 */
const isTeam = asked.has('team')
/**
 * The key may be repeated: ?without=jobs&without=payments closes both views. With no such key the
 * list is empty and canAccess allows every view.
 */
const closedToMe = asked.getAll('without')

/**
 * Adds to textContent, so markup in a title is written out as characters. It throws if the log
 * element isn't on the page yet.
 */
const log = (text: string) => {
  document.getElementById('log')!.textContent += `${text}\n`
}

/**
 * One business_id has to equal currentId in shared, here 'shine', for the current business to be
 * among those listed.
 */
const BUSINESSES = [
  { business_id: 'shine', name: 'Shine & Co Mobile Detailing', role: 'Owner' },
  { business_id: 'harbor', name: 'Harbor Boat Care', role: 'Manager' },
]

/**
 * Kind, title and subtitle, in that order. The last title contains tags and an ampersand, so a
 * result list that read titles as HTML would show bold text instead of the brackets.
 */
const FOUND: [TovrenaShell.SearchResult['kind'], string, string][] = [
  ['job', '#1042 · Maya Ortiz', 'Jun 12 · 9:00 AM · Full detail'],
  ['job', '#1031 · Maya Ortiz', 'May 2 · 1:30 PM · Interior detail and ceramic coating'],
  ['customer', 'Maya Ortiz', '(555) 010-0142'],
  ['customer', 'Tom <b>Bold</b> & Sons', 'tom@example.com'],
]

/**
 * satisfies checks these against the shell's options without widening their types. The db has
 * nothing but rpc, which ignores its arguments and answers with the two businesses, or with none
 * under ?single; a call to anything else on it would throw.
 */
const shared = {
  canAccess: (view: string) => !closedToMe.includes(view),
  // Loads nothing: it notes the request and tells the shell which view is now current.
  go: (view: string) => {
    log(`go ${view}`)
    TovrenaShell.setView(view)
  },
  onLogout: () => log('log out'),
  // Matches against all three parts joined by spaces, ignoring case. So "ortiz jun" finds job
  // #1042 across title and subtitle, and "job" finds both jobs by their kind.
  search: (text: string) =>
    FOUND.filter((found) => found.join(' ').toLowerCase().includes(text.toLowerCase())).map(
      ([kind, title, subtitle]) => ({ kind, title, subtitle, open: () => log(`open ${title}`) }),
    ),
  identity: {
    businessName: 'Shine & Co Mobile Detailing',
    userName: 'Jordan Reyes',
    role: isTeam ? 'Technician' : 'Owner',
  },
  messageCenter: { onOpen: () => log('messages'), count: 0 },
  businessSwitch: {
    db: { rpc: async () => ({ data: asked.has('single') ? [] : BUSINESSES, error: null }) } as unknown as Db,
    currentId: 'shine',
  },
  version: 'v1.0',
} satisfies Partial<Options>

/**
 * Acts out a slow clock: busy at once, then the new state after 150 ms. The first click ends with
 * on true and since 8:02 AM, the second with on false and since null.
 */
const onToggle = () => {
  log('clock')
  TovrenaShell.setClock({ busy: true })
  setTimeout(() => {
    isOn = !isOn
    TovrenaShell.setClock({ on: isOn, since: isOn ? '8:02 AM' : null, busy: false, today: '3 h 12 min' })
  }, 150)
}
/**
 * Has to start equal to clock.on in both setups, or the first click would report the state already
 * shown. It may stand below onToggle because it is read only after a click.
 */
let isOn = false

const team: Options = {
  ...shared,
  sections: [
    { view: 'today', label: 'Today', icon: 'cal' },
    { view: 'jobs', label: 'Jobs', icon: 'jobs' },
    { view: 'customers', label: 'Customers', icon: 'users' },
    { view: 'payments', label: 'Payments', icon: 'card' },
  ],
  manage: [
    { view: 'mypay', label: 'My pay', icon: 'receipt' },
    { view: 'profile', label: 'My profile', icon: 'user' },
  ],
  clock: { on: false, onToggle },
}

const consoleLike: Options = {
  ...shared,
  sections: [
    { view: 'calendar', label: 'Calendar', icon: 'cal' },
    { view: 'jobs', label: 'Jobs', icon: 'jobs' },
    { view: 'proposals', label: 'Proposals', icon: 'estimate' },
    { view: 'customers', label: 'Customers', icon: 'users' },
    { view: 'payments', label: 'Payments', icon: 'card' },
  ],
  manage: [
    { view: 'employees', label: 'Employees', icon: 'team' },
    { view: 'products', label: 'Products & Services', icon: 'tag' },
    { view: 'virtualshop', label: 'Virtual Shop', icon: 'shop' },
    { view: 'giftcards', label: 'eGift Cards', icon: 'gift' },
    { view: 'discounts', label: 'Discounts', icon: 'discount' },
    { view: 'campaigns', label: 'Campaigns', icon: 'send' },
    { view: 'activity', label: 'Activity', icon: 'list' },
    { view: 'analytics', label: 'Analytics', icon: 'chart' },
    { view: 'preferences', label: 'Preferences', icon: 'filter' },
  ],
  foot: [{ view: 'settings', label: 'Settings', icon: 'settings' }],
  addActions: [
    { action: 'quote-job', label: 'Quote / Job', icon: 'jobs' },
    { action: 'proposal', label: 'Proposal', icon: 'estimate' },
    { action: 'event', label: 'Event', icon: 'cal' },
    { action: 'customer', label: 'Customer', icon: 'users' },
    { action: 'payment', label: 'Payment', icon: 'card' },
    { action: 'giftcard', label: 'eGift Card', icon: 'gift' },
  ],
  onAdd: (action) => log(`add ${action}`),
  bell: {
    count: () => 1,
    // Draws into an element the shell provides. Called again with the same element, lit-html
    // updates the card and doesn't add a second one.
    renderInto: (element) =>
      render(
        html`<button type="button" class="card row" @click=${() => log('request')}>
          <span class="row-main"
            ><span class="row-title">Priya Shah</span><span class="row-sub">Wash and wax · Friday, 10:00 AM</span></span
          ><span class="badge badge-warn">Pending</span>
        </button>`,
        element,
      ),
  },
  clock: {
    on: false,
    onToggle,
    // Sends only the lunch part of the clock and, unlike onToggle, changes it at once with no busy
    // step.
    onLunch: () => {
      isAtLunch = !isAtLunch
      TovrenaShell.setClock({ lunch: { on: isAtLunch, since: '12:10 PM' } })
    },
  },
  onBusiness: () => log('business'),
}
let isAtLunch = false

// The empty string still sets the attribute, as a bare data-shell-always on the root element. This
// is done before the shell is started below.
if (isTeam) {
  document.documentElement.dataset.shellAlways = ''
  markShell()
}

// Fourteen rows give the page some length. Their numbers count down from #1042 at i = 0 to #1029
// at i = 13.
render(
  html`<div style="display: grid; gap: var(--s3); max-width: 720px; margin: 0 auto; padding: var(--s4)">
    <pre id="log" role="log" class="row-sub" style="margin: 0"></pre>
    <div class="lists-grid">
      ${Array.from(
        { length: 14 },
        (_, i) =>
          html`<a class="row" href="#job-${i}"
            ><span class="row-main"
              ><span class="row-title">#${1042 - i} · Maya Ortiz</span><span class="row-sub">Full detail</span></span
            ><span class="badge badge-confirmed">Scheduled</span></a
          >`,
      )}
    </div>
  </div>`,
  document.getElementById('page')!,
)

Object.assign(window, { TovrenaShell })
TovrenaShell.init(isTeam ? team : consoleLike)
// The first view has to be one that the chosen setup lists in its sections: today exists only in
// team, calendar only in consoleLike.
TovrenaShell.setView(isTeam ? 'today' : 'calendar')
TovrenaShell.refreshBell()
// The message count starts at 0 in shared, so this shows it changing after the start.
TovrenaShell.setMessageDot(2)
