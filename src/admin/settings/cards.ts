/*
 * Holds the cards that Preferences lists and decides which of them can be opened. A static list
 * gives order, icons and texts, and openCards filters it at each call by the person's role and by
 * whether the place behind a card is available. The two catalog cards depend on the products view,
 * the others on a pane provided under their key. Cards that can't be opened yet are a separate
 * list.
 */
import { isOwnerRole } from '../../shared/business/person.ts'
import type { Tab } from '../../shared/ui/lists/tabs.ts'
import type { IconName } from '../../shared/ui/page/icons.ts'
import { hasPane, type PaneKey } from '../core/slots/panes.ts'
import { isOpenable } from '../core/views.ts'

/**
 * The key names the pane that the card opens, except for the two catalog keys, which lead to
 * another view. On a card with tabs the key is also the value of one tab, as calendar is beside
 * booking, so openPane finds the card by either.
 */
export interface PrefsCard {
  key: PaneKey | 'services' | 'addons'
  icon: IconName
  title: string
  desc: string
  /** Panes that share this card. */
  tabs?: readonly Tab<PaneKey>[]
}

/** What Preferences lists, in this order. */
const PREFS_CARDS: readonly PrefsCard[] = [
  {
    key: 'business',
    icon: 'building',
    title: 'Business Info',
    desc: 'Name, phone, address and email of your business',
  },
  {
    key: 'branding',
    icon: 'palette',
    title: 'Branding',
    desc: 'Logo and colors shown in the app and on customer pages',
  },
  { key: 'locale', icon: 'globe', title: 'Locale', desc: 'Date, time and number formats' },
  {
    key: 'calendar',
    icon: 'cal',
    title: 'Calendar',
    desc: 'Team calendar views and hours, and online booking: days, times, limits, deposit',
    tabs: [
      { value: 'calendar', label: 'Team calendar' },
      { value: 'booking', label: 'Online booking' },
    ],
  },
  {
    key: 'services',
    icon: 'layers',
    title: 'Services & Pricing',
    desc: 'Categories, packages and prices (opens Products & Services)',
  },
  { key: 'addons', icon: 'add', title: 'Add-ons', desc: 'Extras customers can add (opens Products & Services)' },
  { key: 'vehicles', icon: 'car', title: 'Vehicle types', desc: 'The vehicle sizes you price by, in order' },
  { key: 'shops', icon: 'pin', title: 'Shops', desc: 'Where customers bring their vehicle, and your travel fee' },
  { key: 'payments', icon: 'card', title: 'Payments', desc: 'Square, Stripe and payment settings' },
  { key: 'notifications', icon: 'mail', title: 'Notifications', desc: 'Emails sent to customers and to you' },
  { key: 'sms', icon: 'message', title: 'Text Messages', desc: 'Your Twilio number, automatic texts, Terms & Privacy' },
  { key: 'job', icon: 'jobs', title: 'Job', desc: 'Text message templates and reminders' },
  {
    key: 'proposal',
    icon: 'estimate',
    title: 'Proposal',
    desc: 'How long proposals are valid and a default comment',
  },
  { key: 'pdf', icon: 'receipt', title: 'PDF', desc: 'What the invoice PDF shows, terms and notes' },
  { key: 'pastdue', icon: 'bell', title: 'Past due reminders', desc: "Send the invoice again when it's past due" },
  {
    key: 'adjust',
    icon: 'discount',
    title: 'Taxes, fees & referrals',
    desc: 'Tax rate, saved fees and your referral program',
  },
  { key: 'customer', icon: 'user', title: 'Customer', desc: 'Defaults for new customers' },
  {
    key: 'shop',
    icon: 'shop',
    title: 'Virtual Shop',
    desc: 'Your online booking page: open or closed, link, tracking',
  },
  { key: 'forms', icon: 'list', title: 'Custom Forms', desc: 'Your own questions on the booking page' },
  { key: 'permissions', icon: 'lock', title: 'Permissions', desc: 'What each role can see and do' },
  { key: 'team', icon: 'team', title: 'Team', desc: 'Clock in/out and commissions for timesheets' },
]

/**
 * The hub draws these after the cards that open, disabled and with a badge. The type leaves out
 * the key, so there is nothing to hand to openPane.
 */
export const SOON_CARDS: readonly Omit<PrefsCard, 'key'>[] = [
  { icon: 'box', title: 'Order', desc: 'Product orders and inventory' },
  { icon: 'repeat', title: 'Subscription', desc: 'Recurring plans and memberships' },
  { icon: 'check', title: 'Approval', desc: 'Customer approval of quotes and work' },
  { icon: 'discount', title: 'Tax', desc: 'Tax rates and rules' },
  { icon: 'link', title: 'URLs', desc: 'Links to your booking and customer pages' },
]

/** Prices are changed in their own view. */
export const isCatalogCard = (key: string): key is 'services' | 'addons' => key === 'services' || key === 'addons'

/**
 * Other roles get an empty list. openPane looks its card up in this list, so for them it finds
 * none and opens nothing, even when it is called with a valid key.
 */
export function openCards(): PrefsCard[] {
  if (!isOwnerRole()) return []
  // The type guard leaves a PaneKey for hasPane in the second branch. A card whose pane nobody has
  // provided is left out instead of leading nowhere, and the rest keep their order. When the
  // products view can't be opened, services and addons both drop out. For a card with tabs just
  // its own key is tested: calendar is listed by the calendar pane, whether or not booking is
  // there.
  return PREFS_CARDS.filter(({ key }) => (isCatalogCard(key) ? isOpenable('products') : hasPane(key)))
}
