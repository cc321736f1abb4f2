import { setTimeout as wait } from 'node:timers/promises'
import { ConnectionLost } from '../functions/call.ts'
import { type Answer, Failure } from './http.ts'

/** Long enough for a page to show that it is waiting. */
const SLOW = 3_000

/** Does the work, unless a test switch for this request says how it shall go wrong. */
export async function misbehave(
  value: string | undefined,
  empty: () => Answer,
  work: () => Promise<Answer>,
): Promise<Answer> {
  if (value === '500') throw new Failure(500, 'The server could not answer this request.', 'XX000')
  if (value === '403') throw new Failure(403, 'You may not do this.', '42501')
  if (value === 'empty') return empty()
  if (value === 'slow') await wait(SLOW)
  const answer = await work()
  if (value === 'lost') throw new ConnectionLost()
  return answer
}
