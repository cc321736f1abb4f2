import { APP_CONFIG, type PublicSettings } from './config.ts'
import { CARD_FORM_TEST_URL, CARD_FORM_URL } from './settings.ts'
import { within } from './within.ts'

/** Card payments on the page, which go to the business's own account with the card processor. */

export type Environment = 'production' | 'sandbox'

/** What is used of the card processor's script. */
export interface CardPayments {
  card(): Promise<{
    attach(box: HTMLElement): Promise<void>
    tokenize(): Promise<{ status: string; token?: string; errors?: { message?: string }[] }>
    destroy(): Promise<unknown>
  }>
}

interface Processor {
  payments(appId: string, locationId: string): CardPayments
}

type Settings = PublicSettings | null | undefined

/** Whether the business takes cards here. */
export function ready(settings: Settings): boolean {
  return settings?.square_enabled === true && Boolean(settings.square_app_id && settings.square_location_id)
}

export const env = (settings: Settings): Environment =>
  settings?.square_environment === 'sandbox' ? 'sandbox' : 'production'

export const sdkUrl = (environment: Environment) => (environment === 'sandbox' ? CARD_FORM_TEST_URL : CARD_FORM_URL)

export async function payments(settings: Settings): Promise<CardPayments> {
  if (!ready(settings)) throw new Error('Square is not connected for this business.')
  const processor = await load(env(settings))
  return processor.payments(String(settings?.square_app_id), String(settings?.square_location_id))
}

let loading: { environment: Environment; script: Promise<Processor> } | null = null

/** Both environments' scripts take the same global name, so what counts is which one came last. */
function load(environment: Environment): Promise<Processor> {
  if (typeof document === 'undefined') return Promise.reject(new Error('No browser.'))
  if (loading?.environment === environment) return loading.script
  const before = loading?.script ?? Promise.resolve()
  const script = before.then(
    () => add(environment),
    () => add(environment),
  )
  const asked = { environment, script }
  loading = asked
  // The connection may be back at the next use.
  script.catch(() => {
    if (loading === asked) loading = null
  })
  return script
}

function add(environment: Environment): Promise<Processor> {
  return new Promise((resolve, reject) => {
    const element = document.createElement('script')
    element.src = sdkUrl(environment)
    element.onload = () => resolve((globalThis as unknown as { Square: Processor }).Square)
    element.onerror = () => {
      element.remove()
      reject(new Error('The Square payment form could not load.'))
    }
    document.head.append(element)
  })
}

export interface CardForm {
  /** Settles when the form stands, or tells why it doesn't. */
  ready: Promise<void>
  /** One use of the card. What the form refuses is thrown as a sentence. */
  token(): Promise<string>
  /** For when its panel closes. */
  destroy(): void
}

/** Whoever waits for the card can't close the dialog. */
const TOKEN_MS = 30_000

const forms = new WeakMap<HTMLElement, CardForm>()

/**
 * Puts a card form into a box, once for all who ask while it stands. The form is a page of the card processor's own: it
 * empties itself when its box is moved or drawn again, so the box must not be part of a template that redraws.
 */
export function mountCardForm(box: HTMLElement, settings: Settings = APP_CONFIG.settings): CardForm {
  const standing = forms.get(box)
  if (standing) return standing
  const card = payments(settings).then((processor) => processor.card())
  const attached = card.then((made) => (forms.get(box) === form ? made.attach(box) : undefined))
  const form: CardForm = {
    ready: attached,
    async token() {
      await attached
      const made = await card
      const answer = await within(TOKEN_MS, () => made.tokenize())
      if (!answer) throw new Error('The card form gave no answer. Nothing was charged. Try again.')
      const { status, token, errors } = answer
      if (status !== 'OK' || !token) throw new Error(errors?.[0]?.message || 'Card was declined.')
      return token
    },
    destroy() {
      if (forms.get(box) === form) forms.delete(box)
      card.then((made) => made.destroy()).catch(() => undefined)
    },
  }
  forms.set(box, form)
  // A form that failed to load gives way to the next try.
  attached.catch(form.destroy)
  return form
}
