/**
 * Every id of the seed, by name, so that tests can say whom and what they mean. The first digits of an id tell the
 * kind of row, the last ones count within it.
 */

export const seedId = (kind: number, n: number) =>
  `${String(kind).padStart(8, '0')}-0000-4000-8000-${String(n).padStart(12, '0')}`

/**
 * An id depends on the position in the list: with kind 2, the third name ends in 000000000003.
 * Putting a name in the middle or removing one therefore shifts the ids of those after it, so
 * append instead. A name given twice would keep only the later id. The names are kept as literal
 * types, so a misspelt key fails the type check; the cast is needed because `Object.fromEntries`
 * forgets them.
 */
function named<const Name extends string>(kind: number, names: readonly Name[]): Record<Name, string> {
  return Object.fromEntries(names.map((name, index) => [name, seedId(kind, index + 1)])) as Record<Name, string>
}

export const PASSWORD = 'demo-1234'

/**
 * Logins, kept apart from the employee rows. `nobody` has no entry in `EMPLOYEE`, while `both` has
 * a second one there, `bothAtHarbor`.
 */
export const USER = named(1, [
  'owner',
  'manager',
  'tech',
  'tech2',
  'contractor',
  'former',
  'both',
  'harborOwner',
  'freshOwner',
  'pausedOwner',
  'closedOwner',
  'nobody',
  'waitingOwner',
])

/**
 * Equal names do not mean equal counters: `harborOwner` is the eighth user but the ninth employee,
 * because `bothAtHarbor` stands before it. Look ids up by name and don't convert one kind into the
 * other.
 */
export const EMPLOYEE = named(2, [
  'owner',
  'manager',
  'tech',
  'tech2',
  'contractor',
  'former',
  'both',
  'bothAtHarbor',
  'harborOwner',
  'freshOwner',
  'pausedOwner',
  'closedOwner',
  'waitingOwner',
])

export const CUSTOMER = named(3, [
  'nora',
  'siobhan',
  'grace',
  'marcus',
  'walt',
  'priya',
  'dale',
  'terry',
  'hannah',
  'leo',
  'imani',
  'victor',
  'ruth',
  'owen',
  'bayline',
])

export const CONTACT = named(4, ['carla', 'accounts', 'dispatch'])

export const VEHICLE = named(5, [
  'noraSuv',
  'noraBoat',
  'noraClassic',
  'siobhanHatch',
  'graceVan',
  'marcusTruck',
  'waltTruck',
  'priyaSedan',
  'daleSuv',
  'hannahSedan',
  'leoCoupe',
  'imaniSuv',
  'victorTruck',
  'victorMotorcycle',
  'ruthSedan',
  'owenSuv',
  'fleet1',
  'fleet2',
  'fleet3',
  'fleet4',
  'fleet5',
])

export const CATEGORY = named(6, ['full', 'interior', 'exterior', 'members', 'fleet'])

/** The packages beyond those of the built-in demo business. */
export const SERVICE = named(7, ['memberWash', 'fleetWash', 'ceramic', 'retired'])

export const ADDON = named(8, ['untaxed'])

export const SHOP = named(9, ['main', 'airport', 'garage'])

/**
 * This order sets ids, not job numbers. `justPastDue` is last here, yet `seedJobs` inserts by day
 * and hour.
 */
export const JOB = named(10, [
  'imported',
  'pastDue',
  'paidByCard',
  'leftRunning',
  'cancelled',
  'todayConfirmed',
  'todayInProgress',
  'todayShop',
  'todayCompany',
  'todayAllDay',
  'todayUnassigned',
  'dayOne',
  'overridden',
  'travelAndTax',
  'giftDeposit',
  'daySix',
  'nextWeek',
  'quote',
  'oldQuote',
  'fleetUnpaid',
  'cardAndGift',
  'partlyRefunded',
  'overpaid',
  'twoInvoices',
  'justPastDue',
])

export const BOOKING = named(11, ['withDeposit', 'shop', 'converted', 'dismissed'])

export const ESTIMATE = named(12, ['draft', 'sent', 'expired', 'declined', 'approved'])

export const INVOICE = named(13, [
  'pastDue',
  'opened',
  'draft',
  'paid',
  'refunded',
  'estimateDeposit',
  'replaced',
  'paidOnline',
  'justPastDue',
])

export const GIFT_CARD = named(14, ['unused', 'partial', 'used', 'expired', 'void', 'online', 'deposit'])

export const GIFT_PRODUCT = named(15, ['egift'])

export const DISCOUNT = named(16, [
  'companyDomain',
  'regulars',
  'lastSeason',
  'spring',
  'thanks',
  'launch',
  'nextSeason',
  'neighbours',
])

/**
 * Shares names with `DISCOUNT` but means other rows: a code points at its discount through
 * `discount_id`.
 */
export const CODE = named(17, ['spring', 'thanks', 'launch'])

export const REDEMPTION = named(18, ['partial', 'used', 'void', 'deposit'])

export const EVENT = named(19, ['meeting', 'timeOff', 'closed', 'consultation', 'show'])

export const SHIFT = named(20, ['leftOpen', 'estimated', 'corrected', 'today'])

/**
 * Rows of the `payments` table. A card payment of an invoice also has a row under
 * `INVOICE_PAYMENT`, and the two are matched by the payment's reference, not by id.
 */
export const PAYMENT = named(21, ['card', 'cancelledDeposit', 'cancelledRefund'])

export const INVOICE_PAYMENT = named(22, ['card', 'refunded', 'opened', 'estimateDeposit'])

/** What the links in mails and texts carry. */
export const TOKEN = named(23, [
  'invoicePastDue',
  'invoiceOpened',
  'invoiceRefunded',
  'estimateSent',
  'estimateExpired',
  'estimateDeclined',
  'estimateApproved',
  'invoiceReplaced',
  'invoicePaidOnline',
  'invoiceJustPastDue',
])

/** Codes a person could type, printed as XXXX-XXXX-XXXX. */
export const GIFT_CODE: Record<keyof typeof GIFT_CARD, string> = {
  unused: 'DEMAAAAAAAAA',
  partial: 'DEMBBBBBBBBB',
  used: 'DEMCCCCCCCCC',
  expired: 'DEMDDDDDDDDD',
  void: 'DEMEEEEEEEEE',
  online: 'DEMFFFFFFFFF',
  deposit: 'DEMGGGGGGGGG',
}

/** What a Technician with many rights finds at the second business. */
export const HARBOR_JOB = {
  done: seedId(10, 901),
  running: seedId(10, 902),
  next: seedId(10, 903),
  pickup: seedId(10, 904),
  tomorrow: seedId(10, 905),
}

/**
 * Kind 25 is already taken by the photo names in `messages.ts`, so a new list needs another
 * number.
 */
export const REFERRAL = named(24, ['imani'])
