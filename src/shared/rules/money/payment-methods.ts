/**
 * The ways to pay, each with how the money is taken; in the order in which they are offered. Payments are stored under these
 * names. Which of them only the database's own procedures may write, it says itself (`app.is_moved_money`).
 */
const TAKEN = {
  Square: 'by form',
  Stripe: 'elsewhere',
  Cash: 'by hand',
  Zelle: 'by hand',
  Check: 'by hand',
  'Gift card': 'by form',
  Credit: 'elsewhere',
  Other: 'by hand',
} as const satisfies Record<string, 'by hand' | 'by form' | 'elsewhere'>

type PaymentMethod = keyof typeof TAKEN
type Taken<How> = { [Method in PaymentMethod]: (typeof TAKEN)[Method] extends How ? Method : never }[PaymentMethod]

/** Somebody writes down that the money is there. */
export type HandMethod = Taken<'by hand'>
/** What Collect Payment offers in both apps. */
export type CollectMethod = Taken<'by hand' | 'by form'>

export const PAYMENT_METHODS = Object.keys(TAKEN) as PaymentMethod[]
export const HAND_METHODS = PAYMENT_METHODS.filter((method): method is HandMethod => TAKEN[method] === 'by hand')
export const COLLECT_METHODS = PAYMENT_METHODS.filter(
  (method): method is CollectMethod => TAKEN[method] !== 'elsewhere',
)

/** A gift card's money came in when it was sold; store credit was paid on another job, or is a present. */
export const CAME_IN_BEFORE: ReadonlySet<unknown> = new Set(['Gift card', 'Credit'])
