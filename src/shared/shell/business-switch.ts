/*
 * Loads the businesses a person works for and lets them go to another one by assigning a new
 * location. mount draws a row into a host element, the row opens a modal sheet, and a pick there
 * stores the id under LAST_KEY before it navigates. choose draws the same list without a sheet and
 * without a current entry. The loaded list is shared per Db, and closeSheet holds the teardown of
 * the sheet that is open.
 */
import './business-switch.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { homeFor } from '../platform/app-route.ts'
import type { Db } from '../platform/client.ts'
import { deviceStore } from '../platform/device-store.ts'
import { LAST_KEY, recordOpenBusiness } from '../platform/open-business.ts'
import { messageOf } from '../platform/rows.ts'
import { pushLayer } from '../ui/layers/layers.ts'
import { isReachable } from '../ui/layers/opener.ts'
import { giveUpTyped } from '../ui/layers/typed.ts'
import { icon } from '../ui/page/icons.ts'
import { seal } from '../ui/page/seal.ts'
import { sheetHead } from '../ui/sheet/sheet-head.ts'

/** A person may work for several businesses, with another role in each. */
export interface Business {
  business_id: string
  role: string
  name?: string | null
  logo_url?: string | null
}

export interface MountOptions {
  db: Db
  currentId: string
  onError?: (error: unknown) => void
  /** Called before the sheet opens. */
  onOpen?: () => void
  /** Asked before another business opens: people may want to stay with what they have not finished. */
  mayLeave?: () => Promise<boolean>
  /** Takes the focus after the sheet closed when the row itself is gone. */
  returnFocus?: HTMLElement | null | (() => HTMLElement | null)
}

export { LAST_KEY }

/**
 * Weak keys let the list go together with its client. The promise is stored rather than the array,
 * so callers that arrive during the first read share it.
 */
const lists = new WeakMap<Db, Promise<Business[]>>()
/**
 * Set by openSheet once the sheet is drawn and put back to null by the teardown itself, so closing
 * twice does nothing.
 */
let closeSheet: (() => void) | null = null

/**
 * An empty name falls back to the id too, which ?? would not do.
 */
const nameOf = (business: Business) => business.name || business.business_id

/** Draws the "Switch business" row for people with more than one business; everybody else sees nothing. */
export async function mount(element: HTMLElement | null, options: MountOptions): Promise<Business[]> {
  if (!element) return []
  // Hidden and emptied before the wait, so a repeated mount shows no outdated row and the early
  // returns below leave the slot blank.
  element.hidden = true
  render(nothing, element)
  try {
    const list = await load(options.db)
    if (list.length < 2) return list
    // An id that is not in the loaded list is not recorded as the open business.
    if (list.some((business) => business.business_id === options.currentId)) {
      recordOpenBusiness(options.db, options.currentId)
    }
    if (!element.isConnected) return list
    render(rowView(list, options), element)
    element.hidden = false
    return list
  } catch (error) {
    // A failed read ends in an empty list instead of a rejection, so a caller such as the shell
    // can drop the promise.
    if (options.onError) options.onError(error)
    else console.warn('[business-switch] could not load businesses:', messageOf(error))
    return []
  }
}

/** The same list as a plain chooser, for the sign-in page. */
export function choose(
  list: Business[],
  { onPick, into }: { onPick?: (business: Business) => void; into?: HTMLElement },
): HTMLElement {
  const chooser = document.createElement('div')
  // Drawing with an id marks that entry as busy and disables the others. listView ignores presses
  // from then on, so one chooser picks at most once.
  const draw = (busyId?: string) =>
    render(
      listView(list, undefined, busyId, (business) => {
        draw(business.business_id)
        deviceStore.set(LAST_KEY, business.business_id)
        // With onPick the caller decides what follows and nothing navigates here; the id is
        // already stored either way.
        if (onPick) onPick(business)
        else location.assign(homeFor(business.role, business.business_id))
      }),
      chooser,
    )
  draw()
  into?.replaceChildren(chooser)
  return chooser
}

export function close(): void {
  closeSheet?.()
}

/** One read for every place on the page that shows the switch; a failed one is asked again next time. */
function load(db: Db): Promise<Business[]> {
  let list = lists.get(db)
  if (!list) {
    list = read(db)
    lists.set(db, list)
    // Forgets only the failed promise's entry, so the next call reads again; those already waiting
    // on it still get the rejection.
    list.catch(() => lists.delete(db))
  }
  return list
}

async function read(db: Db): Promise<Business[]> {
  const { data, error } = await db.rpc('my_businesses')
  // Thrown so that an error in the result takes the same path as a rejected call: load forgets the
  // list and mount reports it.
  if (error) throw error
  if (!Array.isArray(data)) throw new Error('my_businesses returned no list')
  return (data as Business[]).filter((business) => business.business_id)
}

function rowView(list: Business[], options: MountOptions): TemplateResult {
  const others = list.filter((business) => business.business_id !== options.currentId)
  const first = others[0]
  // With two businesses the row names the other one; with four it reads "3 more businesses". If
  // currentId is not in the list nothing is filtered out, so two businesses read "2 more
  // businesses".
  const more = others.length === 1 && first ? nameOf(first) : `${others.length} more businesses`
  const label = `Switch business. ${others.length === 1 ? 'Go to ' : ''}${more}`
  const open = (event: Event) => {
    // Comes first so that the shell can close its drawer before the sheet adds its own layer.
    options.onOpen?.()
    openSheet(list, options, event.currentTarget as HTMLElement)
  }
  return html`<button type="button" class="entry bs-row" aria-haspopup="dialog" aria-label=${label} @click=${open}>
    <span class="bs-stack">${first ? seal(nameOf(first), first.logo_url) : nothing}</span>
    <span class="bs-text"><span class="bs-name">Switch business</span><span class="muted small">${more}</span></span>
    ${icon('chevr')}
  </button>`
}

/**
 * Without a busyId every entry can be pressed. With one, the matching entry stays enabled but
 * ignores presses, and the rest are disabled. An undefined currentId matches nothing, since read
 * drops rows without an id.
 */
function listView(
  list: Business[],
  currentId: string | undefined,
  busyId: string | undefined,
  onPick: (business: Business) => void,
): TemplateResult {
  return html`<div class="stack-2">
    ${list.map((business) => {
      const current = business.business_id === currentId
      const busy = business.business_id === busyId
      return html`<button
        type="button"
        class="entry bs-item"
        aria-current=${current ? 'true' : nothing}
        aria-busy=${busy ? 'true' : nothing}
        ?disabled=${busyId !== undefined && !busy}
        @click=${() => busyId === undefined && onPick(business)}
      >
        ${seal(nameOf(business), business.logo_url)}
        <span class="bs-text"
          ><span class="bs-name">${nameOf(business)}</span><span class="muted small">${business.role}</span></span
        >
        ${trailing(current, busy)}
      </button>`
    })}
  </div>`
}

function trailing(current: boolean, busy: boolean): TemplateResult {
  if (busy) return html`<span class="spinner"></span><span class="sr-only">Opening</span>`
  return current ? html`<span class="bs-current">${icon('check', 'sm')} Current</span>` : icon('chevr')
}

function openSheet(list: Business[], options: MountOptions, opener: HTMLElement): void {
  // Tears down a sheet that is still open, so its layer and root don't stay behind when closeSheet
  // is overwritten below.
  close()
  const root = document.createElement('div')
  document.body.append(root)

  const draw = (busyId?: string) => {
    render(
      html`<div class="sheet-scrim bs-scrim" @click=${close}></div>
        <div class="sheet bs-sheet" role="dialog" aria-modal="true" aria-labelledby="bs-title">
          ${sheetHead({ title: 'Switch business', titleId: 'bs-title', close })}
          <p class="muted small bs-note">
            You work for ${list.length} businesses. Jobs, messages and your clock follow the one you pick.
          </p>
          ${listView(list, options.currentId, busyId, pick)}
        </div>`,
      root,
    )
  }
  // Shows the picked entry as busy while mayLeave is pending, which also blocks a second pick.
  // Nothing is stored until leaving is agreed.
  const pick = async (business: Business) => {
    if (business.business_id === options.currentId) return close()
    draw(business.business_id)
    const isLeaving = !options.mayLeave || (await options.mayLeave())
    // The sheet may have been closed meanwhile.
    if (!root.isConnected) return
    // The person stays: drawing without an id makes the entries pressable again.
    if (!isLeaving) return draw()
    deviceStore.set(LAST_KEY, business.business_id)
    giveUpTyped()
    location.assign(homeFor(business.role, business.business_id))
  }
  // Has to run before the lookup below, which expects the sheet inside root.
  draw()

  const sheet = root.querySelector<HTMLElement>('.bs-sheet')!
  const removeLayer = pushLayer({ box: sheet, onEscape: close, onBack: close })
  closeSheet = () => {
    // Cleared first, so a close that is triggered during the teardown finds nothing left to do.
    closeSheet = null
    removeLayer()
    // Also stops a pick that still waits for mayLeave, because it checks root.isConnected
    // afterwards.
    root.remove()
    const elsewhere = typeof options.returnFocus === 'function' ? options.returnFocus() : options.returnFocus
    ;(isReachable(opener) ? opener : elsewhere)?.focus({ preventScroll: true })
  }
  const first = sheet.querySelector<HTMLElement>('[aria-current="true"]') ?? sheet.querySelector('.bs-item')
  ;(first as HTMLElement | null)?.focus({ preventScroll: true })
}
