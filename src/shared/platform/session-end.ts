import { deviceStore } from './device-store.ts'

/**
 * When a session ends, on the device's clock, which may be hours or a day wrong: what counts is how long it lasts since it
 * was received. The client library compares `expires_at` with that clock, so the moment has to be one of the same clock.
 */

export interface StoredSession {
  expires_at?: number
  /** How long it lasted when it was received; like the moment, in seconds. */
  expires_in?: number
  user?: { email?: string }
}

/** The back end's answer with a new session. Without a moment of the server's, the library counts from now. */
export async function endingHere(answer: Response): Promise<Response> {
  const session =
    answer.ok &&
    (await answer
      .clone()
      .json()
      .catch(() => null))
  return session ? new Response(JSON.stringify({ ...session, expires_at: undefined }), answer) : answer
}

const ENDED = 1
/** Clocks are set by seconds all the time. */
const SLACK_S = 60

/** A session that would last longer than when it came was received before the clock was set back: nobody knows its end. */
export function storedAt(key: string): StoredSession | null {
  const session = deviceStore.getJson(key) as StoredSession | null
  const { expires_at = 0, expires_in = Number.POSITIVE_INFINITY } = session ?? {}
  return expires_at - Date.now() / 1000 > expires_in + SLACK_S ? { ...session, expires_at: ENDED } : session
}

/** The storage answers an ended session like a missing right; its text alone tells them apart. */
export async function isSessionOver(answer: Response): Promise<boolean> {
  if (answer.status !== 400) return answer.status === 401
  const told = await answer
    .clone()
    .json()
    .catch(() => null)
  return told?.statusCode === '403' && /"exp"|jwt/i.test(told.message)
}
