import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Duplex } from 'node:stream'
import { ConnectionLost } from '../functions/call.ts'
import { goOnWithCampaigns } from '../functions/send-campaign.ts'
import { SERVICE, SESSION_ENDED } from '../identity.ts'
import type { SeedKind } from '../seed/index.ts'
import { auth } from './auth.ts'
import type { Backend } from './backend.ts'
import { control } from './control.ts'
import { Data } from './data.ts'
import { functions } from './functions.ts'
import { type Answer, Failure, send } from './http.ts'
import { Realtime } from './realtime.ts'
import { isDatabaseError } from './rest/failures.ts'
import { rest } from './rest/rest.ts'
import { maps } from './stand-ins/maps.ts'
import { newPassword } from './stand-ins/new-password.ts'
import { PUBLIC_PAGES, publicPage, script } from './stand-ins/pages.ts'
import { vehicles } from './stand-ins/vehicles.ts'
import { storage } from './storage.ts'
import { Switches } from './switches.ts'
import { textWebhook } from './text-webhook.ts'
import { newSigningKey, Tokens } from './tokens.ts'

export interface BackendOptions {
  /** Folder that keeps the database over restarts; without one it lives in memory. */
  folder?: string
  /** What a new database begins with. */
  seed?: SeedKind
  /** Signs sessions and file links. Without one, sessions end with the process. */
  signingKey?: string
  /** The address this server is reached at, for links in mails and texts. */
  origin: () => string
}

interface Service {
  answer: (backend: Backend, req: IncomingMessage, path: string, url: URL) => Promise<Answer>
  /** The service's own form of an error. */
  error: (failure: Failure) => object
  /** Where one status stands for all errors. */
  status?: number
  /** What a page of another address may send, where that is less than elsewhere. */
  takesHeaders?: string
}

const plainError = ({ message }: Failure) => ({ error: message })

/** The first address that a request's path begins with decides. */
const SERVICES: Record<string, Service> = {
  '/rest/v1/': { answer: rest, error: ({ code, message, details, hint }) => ({ code, message, details, hint }) },
  '/auth/v1/': {
    answer: auth,
    error: ({ status, code, message }) => ({ code: status, error_code: code, msg: message }),
    takesHeaders: 'authorization, apikey, content-type, x-client-info, x-supabase-api-version',
  },
  '/storage/v1/': {
    answer: storage,
    status: 400,
    error: ({ status, code, message }) => ({ statusCode: String(status), error: code, message }),
  },
  '/functions/v1/': { answer: functions, error: plainError },
  '/webhooks/sms/': { answer: textWebhook, error: plainError },
  '/local/v1/': { answer: control, error: plainError },
  '/local/vpic/api/vehicles/': { answer: vehicles, error: plainError },
  '/local/maps/': { answer: maps, error: plainError },
  '/local/': { answer: script, error: plainError },
  '/reset-password/': { answer: newPassword, error: plainError },
  ...Object.fromEntries(Object.keys(PUBLIC_PAGES).map((start) => [start, { answer: publicPage, error: plainError }])),
}

const READS = ['GET', 'HEAD', 'OPTIONS']

const REALTIME = '/realtime/v1/websocket'

export interface LocalServer {
  /** Settles when the database stands. */
  ready: Promise<void>
  /** Answers a request, or gives false when it is not for the back end. */
  handle(req: IncomingMessage, res: ServerResponse): Promise<boolean>
  /** Takes over a socket, or gives false when it is not for the back end. */
  upgrade(req: IncomingMessage, socket: Duplex, head: Buffer): boolean
  close(): Promise<void>
}

export function createBackend(options: BackendOptions): LocalServer {
  const tokens = new Tokens(options.signingKey ?? newSigningKey())
  const switches = new Switches()
  const realtime = new Realtime(tokens, switches)
  const data = new Data(options.folder, options.seed ?? 'demo', (db) => realtime.watch(db))
  const backend: Backend = { data, tokens, switches, realtime, origin: options.origin, recoveries: new Map() }
  const ready = data.open.then((db) => {
    const call = { db, body: {}, caller: SERVICE, switches, origin: options.origin() }
    // What the end of the server cut off.
    const goOn = [goOnWithCampaigns(call), db.query('select app.record_waiting_refunds()')]
    for (const work of goOn) {
      work.catch((error) => {
        if (!db.closed) console.error('Work from before this start was not finished:', error)
      })
    }
  })
  ready.catch(() => {})

  return {
    ready,
    async handle(req, res) {
      const url = addressOf(req)
      const prefix = url && Object.keys(SERVICES).find((start) => url.pathname.startsWith(start))
      const service = prefix && SERVICES[prefix]
      if (!service) return false
      try {
        const path = url.pathname.slice(prefix.length)
        await send(res, req.method === 'OPTIONS' ? preflight(service) : await service.answer(backend, req, path, url))
        if (!READS.includes(req.method ?? '')) data.written()
      } catch (error) {
        if (error instanceof ConnectionLost) res.destroy()
        else await sendFailure(res, service, error)
      }
      return true
    },
    upgrade(req, socket, head) {
      const url = addressOf(req)
      if (url?.pathname !== REALTIME) return false
      realtime.upgrade(req, socket, head, url)
      return true
    },
    async close() {
      realtime.close()
      await data.close()
    },
  }
}

const preflight = ({ takesHeaders }: Service): Answer => ({
  status: 204,
  ...(takesHeaders && { headers: { 'Access-Control-Allow-Headers': takesHeaders } }),
})

function addressOf(req: IncomingMessage): URL | undefined {
  const address = `http://local${req.url}`
  return URL.canParse(address) ? new URL(address) : undefined
}

async function sendFailure(res: ServerResponse, service: Service, error: unknown): Promise<void> {
  const failure = error instanceof Failure ? error : failureOf(error)
  if (res.headersSent) res.destroy()
  else await send(res, { status: service.status ?? failure.status, body: service.error(failure) })
}

function failureOf(error: unknown): Failure {
  // A broken percent sign in the address.
  if (error instanceof URIError) return new Failure(400, 'The address is not readable.', 'InvalidRequest')
  if (isDatabaseError(error) && error.code === SESSION_ENDED) return new Failure(401, error.message, error.code)
  // What no column can hold, such as a NUL character or the 31st of February. Everything else is a mistake of ours.
  if (isDatabaseError(error) && error.code.startsWith('22'))
    return new Failure(400, 'One of the values is not possible.', 'InvalidRequest')
  // What was to be stored may be somebody's key.
  if (isDatabaseError(error)) delete error.params
  console.error(error)
  return new Failure(500, 'Something went wrong on the server.', 'XX000')
}
