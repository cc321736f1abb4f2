import type { IncomingMessage } from 'node:http'
import { isIP, type Socket } from 'node:net'
import { SERVICE } from '../identity.ts'
import type { SeedKind } from '../seed/index.ts'
import type { Backend } from './backend.ts'
import { customerSide } from './customer-side.ts'
import { SEED_KINDS } from './data.ts'
import { callFailure } from './functions.ts'
import { type Answer, Failure, readFields } from './http.ts'

const DONE: Answer = { status: 200, body: {} }

async function reset(backend: Backend, seed: unknown): Promise<Answer> {
  if (!SEED_KINDS.includes(seed as SeedKind)) throw new Failure(400, `"seed" is one of ${SEED_KINDS.join(', ')}.`)
  backend.switches.clear()
  backend.recoveries.clear()
  await backend.data.reset(seed as SeedKind)
  return DONE
}

function setSwitches(backend: Backend, values: Record<string, unknown>): Answer {
  backend.switches.set(values as Record<string, string>)
  if ('realtime' in values && backend.switches.take('realtime') === 'drop') backend.realtime.dropAll()
  return DONE
}

/** Whether the other end of a connection is this machine, under whichever of its addresses. */
export const isThisMachine = ({ remoteAddress = '', localAddress }: Pick<Socket, 'remoteAddress' | 'localAddress'>) =>
  /^(::ffff:)?127\.|^::1$/.test(remoteAddress) || (remoteAddress !== '' && remoteAddress === localAddress)

/**
 * Whether a program on this machine asks, or a page of this server that is open here: phones in the network reach the
 * server too, and any other page that a person has open could empty the data. Names other than "localhost" are refused,
 * because whoever owns one can point it at this machine.
 */
function isOwnCall({ headers, socket }: IncomingMessage): boolean {
  const { host = '', origin, 'sec-fetch-site': site = 'none' } = headers
  const name = host.replace(/:\d+$/, '').replace(/^\[(.*)\]$/, '$1')
  return (
    isThisMachine(socket) &&
    (name === 'localhost' || isIP(name) > 0) &&
    (origin === undefined || (URL.canParse(origin) && new URL(origin).host === host)) &&
    (site === 'none' || site === 'same-origin')
  )
}

/** `/local/v1/…`: what tests and developers do to the server itself, and what customers and providers do from outside. */
export async function control(backend: Backend, req: IncomingMessage, path: string, url: URL): Promise<Answer> {
  if (!isOwnCall(req)) throw new Failure(403, 'Only this machine and the pages open on it may call this.')
  const call = `${req.method} ${path}`
  if (call === 'POST reset') return reset(backend, (await readFields(req)).seed ?? 'demo')
  if (call === 'POST switches') return setSwitches(backend, await readFields(req))
  if (call === 'DELETE switches') {
    backend.switches.clear()
    return DONE
  }
  const db = await backend.data.open
  if (call === 'GET outbox') {
    const { rows } = await db.query(
      `select * from app.outbox where ($1::text is null or kind = $1) and ($2::text is null or to_address = $2)
       order by created_at`,
      [url.searchParams.get('kind'), url.searchParams.get('to')],
    )
    return { status: 200, body: rows }
  }
  if (call === 'DELETE outbox') {
    await db.query('delete from app.outbox')
    return DONE
  }
  const outside = req.method === 'POST' && Object.hasOwn(customerSide, path) && customerSide[path]
  if (!outside) throw new Failure(404, 'There is no such call.')
  const body = await readFields(req)
  try {
    const answer = await outside({ db, body, caller: SERVICE, switches: backend.switches, origin: backend.origin() })
    return { status: 200, body: answer }
  } catch (error) {
    throw callFailure(error)
  }
}
