/*
 * Draws a page of larger patterns, each fed from one shared `state`. A component reports a change
 * through its callback, `keep` merges that into `state`, and `draw` renders the whole page again,
 * where lit-html touches just what differs. `allParts` pairs each section with its link in the
 * navigation. Server work is imitated by `pause`, and no entry outlives a reload. The first `draw`
 * stands at the end, after the constants it uses.
 */
import { newId } from '../shared/rules/values/new-id.ts'
import '../shared/ui/page/theme.css'
import './patterns.css'
import './more.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { composer } from '../shared/messages/composer.ts'
import { thread } from '../shared/messages/thread.ts'
import * as TovrenaLocale from '../shared/rules/values/locale.ts'
import { moneyField, percentField, type Typed } from '../shared/ui/fields/amount-fields.ts'
import { type AmountOrPercent, amountOrPercent } from '../shared/ui/fields/amount-or-percent.ts'
import { linkField } from '../shared/ui/fields/link-field.ts'
import { signatureField } from '../shared/ui/fields/signature-field.ts'
import * as TovrenaSignature from '../shared/ui/fields/signature-pad.ts'
import { mountOfflineNotice, noticeBar } from '../shared/ui/layers/notice.ts'
import { showToast } from '../shared/ui/layers/toast.ts'
import { avatar } from '../shared/ui/lists/avatar.ts'
import { collapsible } from '../shared/ui/lists/collapsible.ts'
import { dataTable } from '../shared/ui/lists/data-table.ts'
import { movableList } from '../shared/ui/lists/movable-list.ts'
import { placeholderRows } from '../shared/ui/lists/placeholder.ts'
import { showMore } from '../shared/ui/lists/show-more.ts'
import { timeline } from '../shared/ui/lists/timeline.ts'
import { totalsBlock } from '../shared/ui/lists/totals.ts'
import { icon } from '../shared/ui/page/icons.ts'
import { toggle as toggleTheme } from '../shared/ui/page/theme.ts'
import { documentPreview, printPreview } from '../shared/ui/pictures/document-preview.ts'
import { type Photo, photoGrid } from '../shared/ui/pictures/photo-grid.ts'
import { openPhotoViewer } from '../shared/ui/pictures/photo-viewer.ts'
import { saveBar } from '../shared/ui/sheet/save-bar.ts'
import { stepList } from '../shared/ui/sheet/step-list.ts'
import { heading } from './heading.ts'
import { INVOICE, PAY, PHOTOS, TOTALS } from './more-samples.ts'

/** The larger patterns, each with what its caller keeps. */

const state = {
  rows: 3,
  totals: TOTALS,
  fee: 1500 as Typed,
  tax: 8.25 as Typed,
  discount: { kind: 'percent', value: 10 } as AmountOrPercent,
  photos: PHOTOS,
  talk: ['Is this stain something you can get out?', 'Yes, that comes out with a deep clean.', 'Great, thank you!'],
  message: '',
  attached: null as { url: string } | null,
  isSending: false,
  signature: null as string | null,
  types: ['Sedan', 'SUV', 'Truck', 'Van'],
  storedTypes: 'Sedan,SUV,Truck,Van',
  isNoticeShown: true,
}

/**
 * Takes the place of a request, long enough for a busy state to be seen.
 */
const pause = (ms = 900) => new Promise((resolve) => setTimeout(resolve, ms))

/** Keeps an entry and draws the page anew, as a screen does. */
function keep(change: Partial<typeof state>): void {
  // Merges at the top level only, so a nested value such as `discount` has to be handed over
  // whole.
  Object.assign(state, change)
  draw()
}

const money = (amount: number) => html`<span class="money">${TovrenaLocale.formatMoney(amount)}</span>`
/**
 * Adds up one column of the pay rows: the jobs give 14 + 11 + 4 = 29, the hours 38.5 + 31.25 + 12
 * = 81.75.
 */
const sum = (key: 'hours' | 'jobs' | 'tips' | 'pay') => PAY.reduce((total, row) => total + row[key], 0)

/**
 * The link and the section share the id, which is what makes the jump work. `from` goes to
 * `heading`, which throws for a function that its modules do not export.
 */
const part = (id: string, label: string, from: object[], content: unknown) => ({
  link: html`<a href="#${id}">${label}</a>`,
  section: html`<section id=${id} class="card stack-4">${heading(label, ...from)} ${content}</section>`,
})

/**
 * `sum` is optional for a column: tips go without one. "Show more" moves just its own count, from
 * 3 to 6 and then to 8, where `Math.min` stops it; the table keeps its rows. The count rises after
 * the pause, so the button has time to show that it is busy.
 */
const table = () => html`
  ${dataTable({
    label: 'Pay of this week',
    rows: PAY,
    keyOf: ({ name }) => name,
    onOpen: ({ name }) => showToast(name),
    columns: [
      { label: 'Person', cell: ({ name }) => name },
      { label: 'Hours', cell: ({ hours }) => TovrenaLocale.formatNumber(hours), isFigure: true, sum: sum('hours') },
      { label: 'Jobs', cell: ({ jobs }) => jobs, isFigure: true, sum: sum('jobs') },
      { label: 'Tips', cell: ({ tips }) => money(tips), isFigure: true },
      { label: 'Pay', cell: ({ pay }) => money(pay), isFigure: true, sum: money(sum('pay')) },
    ],
  })}
  ${showMore({
    shown: state.rows,
    total: 8,
    things: 'people',
    onMore: async () => {
      await pause()
      keep({ rows: Math.min(8, state.rows + 3) })
    },
  })}
`

function totals(): TemplateResult {
  // Lines without an id stay, since undefined equals no text. The other lines keep their amounts
  // as they are.
  const remove = (gone: string) => keep({ totals: state.totals.filter(({ id }) => id !== gone) })
  return html`<div class="pt-narrow">
    ${totalsBlock(state.totals, {
      action: ({ id, label }) =>
        id
          ? html`<button class="btn btn-icon" aria-label="Remove ${label}" @click=${() => remove(id)}>${icon('x', 'sm')}</button>`
          : nothing,
    })}
  </div>`
}

/**
 * The fee is kept in cents, so 1500 stands for $15.00, while the tax is kept in percent. The
 * output prints both as they are kept, which shows what the fields report during typing. A change
 * of the discount may hold just one of its two entries; merging it keeps the other, so a switch to
 * a fixed amount alone leaves the value at 10.
 */
const fields = () => html`
  <div class="es-grid2">
    ${moneyField({ id: 'pt-fee', label: 'Travel fee', cents: state.fee, onInput: (fee) => keep({ fee }) })}
    ${percentField({ id: 'pt-tax', label: 'Sales tax', percent: state.tax, onInput: (tax) => keep({ tax }) })}
  </div>
  ${amountOrPercent({
    id: 'pt-discount',
    label: 'Discount',
    kinds: [
      { value: 'percent', label: 'Percent off' },
      { value: 'fixed', label: 'Amount off ($)' },
    ],
    given: state.discount,
    onChange: (change) => keep({ discount: { ...state.discount, ...change } }),
  })}
  <output id="pt-typed">${String(state.fee)} cents, ${String(state.tax)} percent</output>
`

/**
 * The first list is free in its order and offers an action for open steps; the second is marked as
 * `inOrder` and has none. `go` is declared further down, which works because this function first
 * runs from the `draw` at the end.
 */
const steps = () => html`
  ${stepList({
    label: 'Set up your business',
    steps: [
      { label: 'Branding', text: 'Colors and logo', isDone: true },
      { label: 'Services & pricing', text: 'Review your catalog', isDone: false, action: go },
      { label: 'Payments', text: 'Connect Square', isDone: false, action: go },
    ],
  })}
  ${stepList({
    label: 'Progress of the job',
    inOrder: true,
    steps: [
      { label: 'Before photos', isDone: true },
      { label: 'Work', text: 'Started 9:12 AM', isDone: false },
      { label: 'Customer signs', isDone: false },
    ],
  })}
`
const go = { label: 'Go', onPress: () => showToast('Go') }

/**
 * Takes nothing from `state`. The content of an entry can be plain text or a template, as the
 * payment shows.
 */
const history = () =>
  timeline('Activity', [
    { icon: 'check', tone: 'ok', content: 'Job completed', note: 'Tessa Ruiz · Jun 12, 12:41 PM' },
    { icon: 'dollar', content: html`Payment of ${money(100)} recorded`, note: 'Jordan Reyes · Jun 12, 9:20 AM' },
    { icon: 'cal', tone: 'warn', content: 'Moved from Thursday to Friday', note: 'Jordan Reyes · Jun 10, 4:02 PM' },
    { icon: 'plus', content: 'Job created from online booking', note: 'Maya Torres · Jun 8, 8:15 PM' },
  ])

function photos(): TemplateResult {
  // Reads `state.photos` at the moment of the call, so an upload that ends late keeps what was
  // added or removed meanwhile. If its own photo is gone by then, nothing matches and nothing
  // changes.
  const set = (id: string, change: Partial<Photo>) =>
    keep({ photos: state.photos.map((photo) => (photo.id === id ? { ...photo, ...change } : photo)) })
  // Serves both new photos and the retry of a failed one. An undefined `state` marks the photo as
  // finished.
  const upload = async ({ id }: Photo) => {
    set(id, { state: 'uploading' })
    await pause()
    set(id, { state: undefined })
  }
  return photoGrid({
    label: 'Before photos',
    photos: state.photos,
    // The viewer gets the whole list and the position in it, so the list must be the one that the
    // grid shows.
    onOpen: (_, at) => openPhotoViewer(state.photos, at),
    onRetry: upload,
    onRemove: ({ id }) => keep({ photos: state.photos.filter((photo) => photo.id !== id) }),
    onAdd: (files) => {
      // The object URL shows the chosen file at once, straight from the browser's memory.
      const added = files.map((file) => ({ id: newId(), url: URL.createObjectURL(file) }))
      // Has to come before the uploads, because `set` finds only photos that are already in the
      // list.
      keep({ photos: [...state.photos, ...added] })
      // Not awaited, so several files run side by side.
      for (const photo of added) void upload(photo)
    },
  })
}

/**
 * The position in `talk` decides about a message: odd ones are one's own, and the minute is the
 * position, so the first stands at 9:10 and the second at 9:11. Only the first carries a photo,
 * the first of the grid, or none if the grid is empty. On sending, the text stays in the composer
 * during the pause; then one `keep` adds it to the talk and clears the text and the photo
 * together, so no drawing falls between.
 */
const conversation = () => html`<div class="card pt-talk">
  ${thread({
    label: 'Messages with Maya Torres',
    messages: state.talk.map((text, at) => {
      const isOwn = at % 2 === 1
      const name = isOwn ? 'Jordan Reyes' : 'Maya Torres'
      const photos = at ? [] : state.photos.slice(0, 1)
      return { id: String(at), isOwn, name, lead: avatar({ name, size: 'sm' }), time: `9:1${at} AM`, text, photos }
    }),
    onOpenPhoto: openPhotoViewer,
  })}
  ${composer({
    id: 'pt-message',
    text: state.message,
    photo: state.attached,
    limit: 1600,
    line: `${state.message.length} characters`,
    isSending: state.isSending,
    onText: (message) => keep({ message }),
    onPhoto: (file) => keep({ attached: { url: URL.createObjectURL(file) } }),
    onRemovePhoto: () => keep({ attached: null }),
    onSend: async () => {
      keep({ isSending: true })
      await pause()
      keep({ isSending: false, talk: [...state.talk, state.message], message: '', attached: null })
    },
  })}
</div>`

/**
 * Null stands for not signed yet. What the field reports is kept and handed back to it as `value`
 * at the next drawing.
 */
const signature = () => html`<div class="pt-narrow">
  ${signatureField({
    id: 'pt-signature',
    label: 'Signature — agrees with the condition above',
    value: state.signature,
    onChange: (signature) => keep({ signature }),
  })}
</div>`

/**
 * The saved order is kept as one text, so comparing it with the joined list tells whether
 * something moved; moving a type back to its place counts as unchanged again. `join` and `split`
 * both rely on the comma, so a type must not contain one. Saving stores the order after the pause,
 * and discarding rebuilds the list from the stored text.
 */
const order = () => html`
  ${movableList({
    label: 'Vehicle types',
    items: state.types,
    keyOf: (type) => type,
    nameOf: (type) => type,
    content: (type) => type,
    onMove: (types) => keep({ types }),
  })}
  ${saveBar({
    isChanged: state.types.join() !== state.storedTypes,
    onDiscard: () => keep({ types: state.storedTypes.split(',') }),
    onSave: async () => {
      await pause()
      keep({ storedTypes: state.types.join() })
    },
  })}
`

/**
 * The first bar can be closed and then stays away until the page loads anew, as nothing sets
 * `isNoticeShown` back. The other two are given neither an action nor a way to close them.
 */
const notices = () => html`
  ${
    state.isNoticeShown
      ? noticeBar({
          text: 'Card payments need a Square account.',
          action: { label: 'Connect', onPress: () => showToast('Connect') },
          onClose: () => keep({ isNoticeShown: false }),
        })
      : nothing
  }
  ${noticeBar({ tone: 'danger', text: '2 photos didn’t finish uploading last time. Please retake them.' })}
  ${noticeBar({ tone: 'ok', text: 'The invoice was paid on June 14.' })}
  ${placeholderRows('Loading jobs…', 3)}
`

/**
 * The components get fixed content here and no callback, so nothing of theirs passes through
 * `state`.
 */
const link = () => html`
  ${linkField({
    id: 'pt-link',
    label: 'Share payment link',
    link: 'https://pay.example.com/pay/?token=5b1f0c7e',
    copied: 'Payment link copied',
    shareAs: { title: 'Invoice 1042', text: 'Here is your payment link:' },
  })}
  ${collapsible({ label: 'Failed attempt', end: 'Jun 12, 9:18 AM' }, 'Card was declined.')}
`

/**
 * The button finds the document by its id, so `pt-invoice` has to be the same in both places.
 */
const preview = () => html`
  <div class="beside"><button class="btn" @click=${() => printPreview('pt-invoice')}>Print invoice</button></div>
  ${documentPreview({ id: 'pt-invoice', title: 'Invoice 1042', markup: INVOICE, paper: true })}
`

/**
 * A function and not a constant, so each drawing reads the current `state`. The ids must differ
 * from one another, because they become anchors in one page. The listed functions are there for
 * the headings alone; `mountOfflineNotice`, for one, is called elsewhere.
 */
const allParts = () => [
  part('table', 'Table and “Show more”', [dataTable, showMore], table()),
  part('totals', 'Totals', [totalsBlock], totals()),
  part('fields', 'Amounts', [moneyField, percentField, amountOrPercent], fields()),
  part('steps', 'Steps', [stepList], steps()),
  part('timeline', 'Timeline', [timeline], history()),
  part('photos', 'Photos', [photoGrid, openPhotoViewer], photos()),
  part('conversation', 'Conversation', [thread, composer], conversation()),
  part('signature', 'Signature', [signatureField], signature()),
  part('order', 'Order and save bar', [movableList, saveBar], order()),
  part('notices', 'Notices and placeholder', [noticeBar, placeholderRows, mountOfflineNotice], notices()),
  part('link', 'Link and details', [linkField, collapsible], link()),
  part('document', 'Document', [documentPreview, printPreview], preview()),
]

function draw(): void {
  // Built once per drawing and used twice, for the navigation and for the sections, so the two
  // have the same order.
  const parts = allParts()
  render(
    html`<header class="beside pt-head">
        <h1>More patterns</h1>
        <a class="btn btn-text" href="./">All others</a>
        <button class="btn" @click=${toggleTheme}>${icon('moon')} Theme</button>
      </header>
      <nav class="beside" aria-label="Patterns">${parts.map(({ link }) => link)}</nav>
      ${parts.map(({ section }) => section)}`,
    document.getElementById('patterns')!,
  )
}

// Stands below the constants, because they cannot be read before their own line has run.
draw()
// Mounted once and kept out of `draw`, which runs again at each change.
mountOfflineNotice(document.getElementById('offline')!)

// Browser tests drive the components through these.
Object.assign(window, { TovrenaLocale, TovrenaSignature })
