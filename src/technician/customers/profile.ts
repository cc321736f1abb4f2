/*
 * Shows one customer of the book on a full page with tabs for addresses, vehicles and jobs. The
 * page holds the profile object itself: the edit sheets change it in place through the book and
 * then call changed(). The jobs are not part of the profile, but are looked up by the customer's
 * key at each drawing.
 */
import { html, type TemplateResult } from 'lit-html'
import { type FullPage, type FullPageContent, openFullPage } from '../../shared/business/full-page.ts'
import { jobTitle } from '../../shared/business/job-view.ts'
import { changed, JOBS } from '../../shared/business/store.ts'
import { unseen } from '../../shared/business/unseen.ts'
import { openAddress } from '../../shared/customers/address-sheet.ts'
import { openVehicle } from '../../shared/customers/vehicle-sheet.ts'
import { formatAddressLine } from '../../shared/rules/customers/address-line.ts'
import {
  type CustomerProfile,
  formatVehicleLine,
  type ProfileAddress,
  type ProfileVehicle,
  removeEntry,
} from '../../shared/rules/customers/customer-profile.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { badge } from '../../shared/ui/lists/badge.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { tabs } from '../../shared/ui/lists/tabs.ts'
import type { IconName } from '../../shared/ui/page/icons.ts'
import { formatCurrency, formatShortDate } from '../format.ts'
import { rights } from '../rights.ts'
import { screens } from '../screens.ts'
import { ONLY_HERE } from './add-customer.ts'
import { getOrCreateCustomerProfile, jobsOf, saveAddress, saveVehicle } from './book.ts'

/** One customer of the book. */

const TABS = [
  { value: 'addresses', label: 'Addresses' },
  { value: 'vehicles', label: 'Vehicles' },
  { value: 'history', label: 'Jobs' },
] as const

/**
 * Taken from TABS, so a tab added there must also get a panel in PANELS before the code compiles.
 */
type Tab = (typeof TABS)[number]['value']

/**
 * All panels are called with the same three arguments, though the first two need only the profile.
 * They can be named here before they are written, because function declarations are hoisted.
 */
const PANELS: Record<Tab, (profile: CustomerProfile, page: FullPage, key: string) => TemplateResult> = {
  addresses,
  vehicles,
  history,
}

export function openCustomerProfile(key: string): void {
  // Called without details it changes nothing on a known customer. An empty key gives no profile,
  // and no page opens; an unknown one would get an empty profile.
  const profile = getOrCreateCustomerProfile(key)
  if (!profile) return
  let tab: Tab = 'addresses'
  const page: FullPage = openFullPage({
    className: 'cb',
    titleId: 'cust-profile-name',
    closeLabel: 'Close',
    back: true,
    // Runs again at each redraw and reads the tab and the name afresh, which is why onPick sets
    // the tab before it calls redraw().
    draw: (): FullPageContent => ({
      head: html`<h2 class="fp-title" id="cust-profile-name">${profile.name || profile.email}</h2>`,
      body: html`<div class="phone-width">
        ${tabs({
          id: 'cust-profile-tabs',
          label: 'About this customer',
          tabs: TABS,
          value: tab,
          panel: 'cust-panel',
          onPick: (picked) => {
            tab = picked
            page.redraw()
          },
        })}
        <div id="cust-panel" class="stack-3 cb-list">${PANELS[tab](profile, page, key)}</div>
      </div>`,
    }),
    onClose: () => undefined,
  })
  page.begin()
}

function addresses(profile: CustomerProfile): TemplateResult {
  // An address whose parts give no line shows its matchString, the text by which jobs know it.
  return entries({
    icon: 'pin',
    none: 'No saved addresses.',
    list: profile.addresses.map((address) =>
      row({
        title: address.label,
        sub: formatAddressLine(address) || address.matchString,
        end: defaultBadge(address),
        onOpen: () => editAddress(profile, address),
      }),
    ),
    add: '+ Add address',
    // Without an address the sheet starts a new one, and saveAddress adds it instead of changing
    // one.
    onAdd: () => editAddress(profile),
  })
}

function vehicles(profile: CustomerProfile): TemplateResult {
  return entries({
    icon: 'car',
    none: 'No saved vehicles.',
    list: profile.vehicles.map((vehicle) =>
      row({
        title: formatVehicleLine(vehicle),
        sub: vehicle.plate ? `Plate: ${vehicle.plate}` : 'No plate on file',
        end: defaultBadge(vehicle),
        onOpen: () => editVehicle(profile, vehicle),
      }),
    ),
    add: '+ Add vehicle',
    onAdd: () => editVehicle(profile),
  })
}

interface Entries {
  icon: IconName
  none: string
  list: TemplateResult[]
  add: string
  onAdd: () => void
}

/**
 * The frame that addresses and vehicles share. The notice stands under both lists, since what is
 * changed here stays on this phone.
 */
const entries = ({ icon, none, list, add, onAdd }: Entries): TemplateResult => html`
  ${list.length ? rows(list) : emptyState({ icon, title: none })}
  <button type="button" class="btn btn-block" @click=${onAdd}>${add}</button>
  ${noticeBar({ text: ONLY_HERE })}
`

const defaultBadge = ({ isDefault }: { isDefault: boolean }) => (isDefault ? badge('Default') : undefined)

/**
 * Goes by the key and not by the profile, because jobs are matched by customerId, or by mail where
 * that is empty.
 */
function history(_: CustomerProfile, page: FullPage, key: string): TemplateResult {
  // jobsOf filters into a new array, so sorting it newest first leaves the order of the shared
  // JOBS alone.
  const jobs = jobsOf(key, JOBS).sort((a, b) => +b.date - +a.date)
  // What unseen() says about jobs goes before the plain words, so that an empty list is not taken
  // for a customer without jobs.
  if (!jobs.length) return emptyState({ icon: 'jobs', title: unseen('jobs') || 'No jobs yet.' })
  return rows(
    jobs.map((job) =>
      row({
        title: `${jobTitle(job)} — ${formatShortDate(job.date)}`,
        sub: [rights().viewFinancials && formatCurrency(job.total), job.status].filter(Boolean).join(' · '),
        // The page closes first, so that the job does not open beneath it.
        onOpen: () => {
          page.close()
          screens.openJob?.(job.id)
        },
      }),
    ),
  )
}

function editAddress(profile: CustomerProfile, address?: ProfileAddress): void {
  openAddress({
    address,
    canDelete: true,
    // Saving changes the entry in place, or adds one when none was given; changed() must follow
    // for the new state to be drawn.
    onSave: (data) => {
      saveAddress(profile, address, data)
      changed()
    },
    onDelete: () => remove(profile.addresses, address),
  })
}

function editVehicle(profile: CustomerProfile, vehicle?: ProfileVehicle): void {
  openVehicle({
    vehicle,
    label: vehicle && formatVehicleLine(vehicle),
    canDelete: true,
    onSave: (data) => {
      saveVehicle(profile, vehicle, data)
      changed()
    },
    onDelete: () => remove(profile.vehicles, vehicle),
  })
}

/**
 * A new entry was never in the list, so there is nothing to take out. An address that a job
 * brought does not come back with the next reading, as the book remembers per profile what jobs
 * have brought.
 */
function remove(list: Parameters<typeof removeEntry>[0], entry: { id: number } | undefined): void {
  if (entry) removeEntry(list, entry.id)
  changed()
}
