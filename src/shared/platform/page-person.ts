import { isAuthRetryableFetchError, type Session, type SupabaseClient } from '@supabase/supabase-js'
import { backEndFetch } from './back-end-fetch.ts'
import { deviceStore } from './device-store.ts'
import { endingHere, isSessionOver } from './session-end.ts'
import { BACKEND_URL, PUBLIC_KEY } from './settings.ts'

/** The page's client, as far as it knows who is signed in. */
type SessionClient = Pick<SupabaseClient, 'auth'>

/**
 * The person a page belongs to. All tabs of a browser share one stored session, which can end or become somebody else's
 * under an open page. From entry on the page asks in this person's name or not at all: without a name the back end answers
 * every question with nothing, and the screens would empty themselves.
 */
export interface PagePerson {
  db: SessionClient
  userId: string
  /** The session is over. The page keeps what it shows, and its requests wait until the person signs in again. */
  onEnded: () => void
  onBack: () => void
  /** Somebody else signed in, or the person logged out in another tab: the page has to go. */
  onLeave: () => void
}

/** Stands while the last session of this device is one that ended on purpose. */
const LOGGED_OUT_KEY = 'tovrena.loggedOut'

let person: PagePerson | null = null
let state: 'here' | 'ended' | 'left' = 'here'
let token = ''
const waiting: ((token: string) => void)[] = []
const whenBack: (() => void)[] = []

export function belongTo(given: PagePerson): void {
  person = given
  deviceStore.remove(LOGGED_OUT_KEY)
  // A new session is taken as it comes: to ask for it could renew it, which would be told here again.
  given.db.auth.onAuthStateChange((_, session) => (session ? void judge(session) : look()))
  // The client says nothing to tabs that slept, nor of a session that was removed past it.
  window.addEventListener('storage', look)
  window.addEventListener('pageshow', look)
  document.addEventListener('visibilitychange', async () => {
    if (!document.hidden && (await standing()) === 'own') tellBack()
  })
}

export const hasPerson = () => person !== null

/** Runs the work each time the person is back: in this tab after others, or signed in again. */
export function onReturn(work: () => void): void {
  whenBack.push(work)
}

/** Comes before the session ends on purpose, so that other tabs leave too instead of asking for it again. */
export function logOut(): void {
  deviceStore.set(LOGGED_OUT_KEY, '1')
  person = null
}

/** What a request identifies itself with; null when nobody is signed in. */
export async function accessToken(db: SessionClient): Promise<string | null> {
  if (person) return ownToken()
  try {
    return (await db.auth.getSession()).data.session?.access_token ?? null
  } catch {
    return null
  }
}

/** How the client reaches the back end. */
export const send: typeof fetch = async (input, init) => {
  const isAboutSession = String(input).startsWith(`${BACKEND_URL}/auth/`)
  const headers = new Headers(init?.headers)
  if (isAboutSession) {
    // From pages of other addresses this service takes only the headers that it knows.
    headers.delete('x-tovrena-business')
    return endingHere(await backEndFetch(input, { ...init, headers }))
  }
  if (!person) return backEndFetch(input, init)
  if (headers.get('Authorization') !== `Bearer ${token}`) {
    headers.set('Authorization', `Bearer ${await ownToken()}`)
  }
  const request = { ...init, headers }
  try {
    const answer = await backEndFetch(input, request)
    // Somebody who logged out meanwhile waits for nothing any more.
    if (!(await isSessionOver(answer)) || !person) return answer
    // The session ended before its token did. It is asked for again, and then the request, which did nothing yet.
    const { auth } = person.db
    const { error } = await auth.refreshSession()
    // The client keeps a session that can't be renewed for as long as its token would last.
    if (error && !isAuthRetryableFetchError(error)) await auth.signOut({ scope: 'local' })
    headers.set('Authorization', `Bearer ${await ownToken()}`)
    return await backEndFetch(input, request)
  } catch (error) {
    // Browsers repeat some requests whose connection broke before the answer, so every question to the database bears it.
    // Changes may hang on a condition that holds only once; `changedRows` repeats those and knows what an empty answer means.
    const isChange = init?.method === 'PATCH'
    const isRepeatable = !isChange && String(input).startsWith(`${BACKEND_URL}/rest/`) && !init?.signal?.aborted
    if (!isRepeatable || !navigator.onLine) throw error
    return backEndFetch(input, request)
  }
}

/**
 * Calls a procedure in the moment in which the page closes. The client library would look for the session first, and by
 * then the page is gone. Nobody hears the answer.
 */
export function sendLast(business: string, procedure: string, values: object): void {
  if (!token) return
  const headers = {
    apikey: PUBLIC_KEY,
    Authorization: `Bearer ${token}`,
    'Content-Type': 'application/json',
    'x-tovrena-business': business,
  }
  const call = `${BACKEND_URL}/rest/v1/rpc/${procedure}`
  fetch(call, { method: 'POST', headers, body: JSON.stringify(values), keepalive: true }).catch(() => undefined)
}

async function ownToken(): Promise<string> {
  const found = await standing()
  if (found === 'own') return token
  // In the words of browsers without a network: the session cannot be renewed now, but it is not over.
  if (found === 'unknown') throw new TypeError('Failed to fetch')
  return new Promise((resolve) => waiting.push(resolve))
}

const look = () => void standing()

/** Whose session is stored now. The page is told when that changed. */
const standing = async () => judge(await storedSession())

function judge(session: Session | null | undefined): 'own' | 'gone' | 'unknown' {
  if (!person || session === undefined) return 'unknown'
  if (session?.user.id === person.userId) {
    token = session.access_token
    if (state === 'ended') goOn(person)
    return 'own'
  }
  if (session || deviceStore.get(LOGGED_OUT_KEY)) turn('left', person.onLeave)
  else turn('ended', person.onEnded)
  return 'gone'
}

/** Undefined when it has to be renewed first and there is no network. */
async function storedSession() {
  try {
    const answer = await person?.db.auth.getSession()
    return isAuthRetryableFetchError(answer?.error) ? undefined : answer?.data.session
  } catch {
    return undefined
  }
}

function turn(to: typeof state, tell: () => void): void {
  if (state === to || state === 'left') return
  state = to
  tell()
}

function goOn({ onBack }: PagePerson): void {
  turn('here', onBack)
  for (const resolve of waiting.splice(0)) resolve(token)
  tellBack()
}

function tellBack(): void {
  for (const work of whenBack) work()
}
