/*
 * Shows the product's colours, type sizes and components on one page, with sample data. Small
 * functions each return a template for one part, and a single render near the end puts them all
 * into the element with the id patterns. That render leaves two empty places, pt-page and
 * pt-people, which drawPage and the assign picker fill afterwards; the dropdowns are enhanced
 * last. This order matters, because those steps look for elements that the render creates. At the
 * end some components are put on window, where scripts outside the module can reach them.
 */
import '../shared/ui/page/theme.css'
import './patterns.css'
import { html, render, type TemplateResult } from 'lit-html'
import { APP_CONFIG } from '../shared/platform/config.ts'
import * as TovrenaAssignPicker from '../shared/ui/fields/assign-picker.ts'
import { asDropdown, enhanceAllDropdowns } from '../shared/ui/fields/dropdown.ts'
import { segmented } from '../shared/ui/fields/segmented.ts'
import { tickBox } from '../shared/ui/fields/tick-box.ts'
import { toggleMenu } from '../shared/ui/layers/menu.ts'
import { showToast } from '../shared/ui/layers/toast.ts'
import { badge } from '../shared/ui/lists/badge.ts'
import { emptyState } from '../shared/ui/lists/empty-state.ts'
import { row, rows } from '../shared/ui/lists/row.ts'
import { busyClick } from '../shared/ui/page/busy.ts'
import { icon } from '../shared/ui/page/icons.ts'
import { seal } from '../shared/ui/page/seal.ts'
import { toggle as toggleTheme } from '../shared/ui/page/theme.ts'
import * as TovrenaEditSheet from '../shared/ui/sheet/edit-sheet.ts'
import { openAddressSheet } from './address-sheet.ts'
import { heading } from './heading.ts'
import { drawPage, PARTS } from './pages.ts'

/** Every pattern of the product on one page, for the people who build it. Not part of the production build. */

const COLOURS = ['bg', 'bg-2', 'surface', 'surface-2', 'ink', 'ink-2', 'ink-3', 'acc', 'acc-text', 'acc-soft', 'chosen']
const STATES = ['st-quote', 'st-scheduled', 'st-progress', 'st-completed', 'st-canceled', 'warn', 'danger']
/**
 * Without as const these would widen to plain strings; with it each tone keeps its own literal
 * type when passed to badge.
 */
const TONES = ['ok', 'info', 'warn', 'danger', 'accent', 'neutral'] as const
/**
 * Goes into a part's list of sources where the pattern comes from the stylesheet and there is no
 * function to name.
 */
const THEME = 'ui/page/theme.css'
/**
 * Each one completes the name of a custom property: 'xl' is read as var(--text-xl).
 */
const SIZES = ['2xl', 'xl', 'lg', 'md', 'sm', 'xs']
/**
 * The state is a pair: the end of the badge's class, then the words shown. The second job gets the
 * class badge-inprogress and the text In Progress.
 */
const JOBS = [
  {
    customer: 'Maya Torres',
    work: 'Full detail · 2022 Rivian R1S',
    total: '$349.00',
    state: ['confirmed', 'Scheduled'],
  },
  {
    customer: 'Harbor Fleet Services',
    work: 'Exterior wash · 6 vans',
    total: '$540.00',
    state: ['inprogress', 'In Progress'],
  },
  {
    customer: 'Owen Pratt',
    work: 'Ceramic coating · 2019 Porsche 911 Carrera',
    total: '$1,280.00',
    state: ['completed', 'Completed'],
  },
] as const

/**
 * Resolves after the given milliseconds and never rejects. It gives the Send invoice button some
 * work to wait for.
 */
const pause = (ms = 1200) => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * These are plain selects, which enhanceAllDropdowns takes over once they are in the document. The
 * times go by half hours from i = 0, 8:00, through i = 1, 8:30, to i = 19, where 8 + 9 gives
 * 17:30.
 */
const dropdowns = () => html`
  <div class="fld">
    <label for="pt-method">Payment method</label>
    <select id="pt-method">
      <option value="card">Card</option>
      <option value="check" disabled>Check</option>
      <option value="cash">Cash</option>
    </select>
  </div>
  <div class="fld">
    <label for="pt-time">Arrival time</label>
    <select id="pt-time">
      ${Array.from({ length: 20 }, (_, i) => html`<option>${8 + Math.floor(i / 2)}:${i % 2 ? '30' : '00'}</option>`)}
    </select>
  </div>
`

/**
 * What is passed as from goes on to heading one by one, so functions and paths can be mixed. The
 * content may be a template or an array of them; Colours passes two lines of swatches.
 */
const part = (title: string, from: (object | string)[], content: unknown): TemplateResult =>
  html`<section class="card stack-4">${heading(title, ...from)} ${content}</section>`

/**
 * Gathers its arguments into an array, which lit-html renders one after another in the given
 * order.
 */
const line = (...content: unknown[]) => html`<div class="beside">${content}</div>`

/**
 * Takes names without the leading dashes and hands the colour to the stylesheet through --of: 'bg'
 * becomes --of: var(--bg). A name the theme doesn't define leaves --of without a usable colour.
 */
const swatches = (names: string[]) =>
  line(...names.map((name) => html`<span class="pt-colour" style="--of: var(--${name})">${name}</span>`))

function head(): TemplateResult {
  // Bound to input, not change, so the accent follows while a colour is still being chosen. The
  // value of a colour input is a hex string such as #ffaa00.
  const paint = (event: Event) => {
    APP_CONFIG.applyBranding({ accent_color: (event.currentTarget as HTMLInputElement).value })
  }
  return html`<header class="beside pt-head">
    <h1>Patterns</h1>
    <a class="btn btn-text" href="./more.html">More</a>
    <a class="btn btn-text" href="./money.html">Money</a>
    <input type="color" aria-label="Brand colour" value="#ffaa00" @input=${paint} />
    <button class="btn" @click=${toggleTheme}>${icon('moon')} Theme</button>
  </header>`
}

/**
 * busyClick(pause) is called while the template is built, and what it returns is the click
 * handler. The Working button has aria-busy set by hand, so the busy look can be seen without a
 * click.
 */
const buttons = () => html`
  ${line(
    html`<button class="btn btn-primary">Save job</button>`,
    html`<button class="btn">Cancel</button>`,
    html`<button class="btn btn-text">View all</button>`,
    html`<button class="btn btn-danger">Cancel job</button>`,
    html`<button class="btn btn-danger-text">Delete</button>`,
  )}
  ${line(
    html`<button class="btn btn-primary">${icon('plus')} New job</button>`,
    html`<button class="btn" disabled>Not now</button>`,
    html`<button class="btn" id="busy" @click=${busyClick(pause)}>
      Send invoice
    </button>`,
    html`<button class="btn btn-primary" aria-busy="true">Working</button>`,
    html`<span><button class="btn btn-icon" aria-label="Search">${icon('search')}</button
      ><button class="btn btn-icon" aria-label="Notifications">${icon('bell')}</button></span>`,
  )}
  ${segmented({
    label: 'Period',
    value: 'week',
    segments: [
      { value: 'day', label: 'Day' },
      { value: 'week', label: 'Week' },
      { value: 'month', label: 'Month' },
    ],
  })}
`

/**
 * The email field is written out to show the error state. Its aria-describedby must match the id
 * of the message below it, or a screen reader won't connect the two.
 */
const fields = () => html`
  ${TovrenaEditSheet.field({ id: 'pt-name', label: 'Name', value: 'Maya Torres', help: 'As it stands on the invoice.' })}
  ${TovrenaEditSheet.field({ id: 'pt-phone', label: 'Phone', type: 'tel', optional: true, attrs: { placeholder: '(555) 010-0199' } })}
  <div class="fld">
    <label for="pt-mail">Email</label>
    <input id="pt-mail" value="maya@" aria-invalid="true" aria-describedby="pt-mail-err" />
    <p class="fld-err" id="pt-mail-err">Enter a full email address.</p>
  </div>
  ${TovrenaEditSheet.field({ id: 'pt-native', label: 'State', options: ['Texas', 'Oklahoma'], value: 'Texas' })}
  ${TovrenaEditSheet.field({ id: 'pt-note', label: 'Notes', tag: 'textarea', attrs: { placeholder: 'Gate code, pets, parking' } })}
  ${TovrenaEditSheet.switchRow({ id: 'pt-texts', label: 'Text reminders', help: 'The day before, at 5 PM.', checked: true })}
  ${TovrenaEditSheet.switchRow({ id: 'pt-off', label: 'Online booking', disabled: true })}
  ${tickBox({ label: 'Sedans', checked: true, onChange: () => undefined })}
`

/**
 * Job states set their badge class directly from the pair in JOBS, while the line below goes
 * through badge, using each tone as both its text and its tone.
 */
const lists = () => html`
  ${rows(
    JOBS.map(({ customer, work, total, state }) =>
      row({
        lead: seal(customer),
        title: customer,
        sub: work,
        end: html`<span class="money">${total}</span><span class="badge badge-${state[0]}">${state[1]}</span>`,
        onOpen: () => showToast(customer),
      }),
    ),
  )}
  ${line(...TONES.map((tone) => badge(tone, tone)))}
`

const states = () => html`
  ${emptyState({
    icon: 'jobs',
    title: 'No jobs today',
    hint: 'Jobs you schedule for today show up here.',
    button: { label: 'New job', icon: 'plus', main: true, onPress: () => showToast('New job') },
  })}
  <p class="loading">Loading jobs…</p>
  <p class="status-line">Saved ✓</p>
  <p class="status-line is-error">Could not save. Check your connection.</p>
`

/**
 * Waits for the answer and reports it in a toast; no job is touched. Any falsy answer counts as
 * keeping the job. Both the Ask button and Delete in the menu use this.
 */
async function ask(): Promise<void> {
  const yes = await TovrenaEditSheet.confirm({
    title: 'Cancel job #1042?',
    message: 'Maya Torres’s job will be cancelled. This cannot be undone.',
    confirmLabel: 'Cancel job',
    cancelLabel: 'Keep job',
    danger: true,
  })
  showToast(yes ? 'Job cancelled' : 'Job kept')
}

/**
 * Uses currentTarget because a click may land on the icon inside the button, and target would then
 * be the icon. It has to be read during the event, as the browser clears it afterwards.
 */
const openMore = (event: Event) =>
  toggleMenu(event.currentTarget as HTMLElement, [
    { label: 'Edit customer', icon: 'edit', onPick: () => showToast('Edit customer') },
    { label: 'View jobs', icon: 'jobs', current: true, onPick: () => showToast('View jobs') },
    { label: 'Merge', icon: 'users', disabled: true, onPick: () => undefined },
    { label: 'Delete', icon: 'trash', danger: true, onPick: ask },
  ])

/**
 * The toasts are wrapped in arrow functions so they wait for the click. openAddressSheet and ask
 * are passed as they are, so they receive the click event as their argument.
 */
const layers = () => html`
  ${line(
    html`<button class="btn" @click=${openAddressSheet}>Edit address</button>`,
    html`<button class="btn" @click=${ask}>Ask</button>`,
    html`<button class="btn" aria-haspopup="menu" aria-expanded="false" @click=${openMore}>More actions ${icon('chev', 'sm')}</button>`,
  )}
  ${line(
    html`<button class="btn" @click=${() => showToast('Calendar link copied')}>Note</button>`,
    html`<button class="btn" @click=${() => showToast('Invoice sent to maya@example.com', 'success')}>Success</button>`,
    html`<button class="btn" @click=${() => showToast('Job #1042 — saved locally only (database sync failed).', 'error')}>Error</button>`,
  )}
`

// Has to come before the calls below, which look up pt-page and pt-people by id. The sample page
// is a lit-html root of its own inside this one, so when it redraws itself the other parts stay as
// they are.
render(
  html`${head()}
  <section class="pt-page">${heading('A page', ...PARTS)}<div id="pt-page"></div></section>
  ${part('Colours', [THEME], [swatches(COLOURS), swatches(STATES)])}
  ${part(
    'Type',
    [THEME],
    SIZES.map((size) => html`<p style="font-size: var(--text-${size})">Ready by 4:30 PM, $349.00</p>`),
  )}
  ${part('Buttons', [THEME, icon, busyClick, segmented], buttons())} ${part('Lists', [rows, row, seal, badge], lists())} ${part('Fields', [TovrenaEditSheet.field, TovrenaEditSheet.switchRow, tickBox], fields())}
  ${part('People', [TovrenaAssignPicker.mount], html`<div id="pt-people"></div>`)} ${part('Dropdowns', [asDropdown, enhanceAllDropdowns], dropdowns())} ${part(
    'Sheet, question, menu, toast',
    [TovrenaEditSheet.open, TovrenaEditSheet.confirm, toggleMenu, showToast],
    layers(),
  )} ${part('States', [emptyState, THEME], states())}`,
  document.getElementById('patterns')!,
)
drawPage()
// What is selected is given by id and not by position: 7 is Tessa Ruiz, so she starts out chosen.
TovrenaAssignPicker.mount(document.getElementById('pt-people')!, {
  people: [
    { id: 7, name: 'Tessa Ruiz', role: 'Technician' },
    { id: 8, name: 'Theo Grant', role: 'Technician' },
  ],
  selected: [7],
})

// Comes after the render because the selects have to be in the document before they can be found.
enhanceAllDropdowns()

// Browser tests drive the components through these.
Object.assign(window, { TovrenaAssignPicker, TovrenaEditSheet, showToast })
