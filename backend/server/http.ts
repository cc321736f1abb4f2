import type { IncomingMessage, ServerResponse } from 'node:http'
import { packed } from './packing.ts'

export const MEGABYTE = 1024 * 1024

/** A refused or failed request. Each service turns it into its own error form. */
export class Failure extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly code: string | null = null,
    readonly details: string | null = null,
    readonly hint: string | null = null,
  ) {
    super(message)
  }
}

export interface Answer {
  status: number
  headers?: Record<string, string>
  /** Objects are sent as JSON, texts and bytes as they are. */
  body?: object | string | Uint8Array
}

const CORS = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET, HEAD, POST, PUT, PATCH, DELETE, OPTIONS',
  'Access-Control-Allow-Headers':
    'authorization, apikey, content-type, x-client-info, x-tovrena-business, x-tovrena-told, prefer, accept-profile, content-profile, ' +
    'x-supabase-api-version, x-retry-count, x-upsert, cache-control, range, range-unit',
  'Access-Control-Expose-Headers': 'content-range',
  'Access-Control-Max-Age': '600',
}

export async function send(res: ServerResponse, { status, headers, body }: Answer): Promise<void> {
  if (body === undefined) return void res.writeHead(status, { ...CORS, ...headers }).end()
  const json = typeof body === 'object' && !(body instanceof Uint8Array)
  const own = { ...(json && { 'Content-Type': 'application/json; charset=utf-8' }), ...headers }
  const bytes = Buffer.from(json ? JSON.stringify(body) : body)
  const travelling = await packed(res.req, own['Content-Type'] ?? '', bytes)
  res.writeHead(status, { ...CORS, ...own, ...travelling.headers }).end(travelling.bytes)
}

/** Reads the whole body. One that is too large is read to its end and dropped, so that the sender hears the refusal. */
export async function readBody(req: IncomingMessage, limit = 10 * MEGABYTE): Promise<Buffer> {
  const parts: Buffer[] = []
  let size = 0
  for await (const part of req as AsyncIterable<Buffer>) {
    size += part.length
    if (size <= limit) parts.push(part)
    else parts.length = 0
    if (size > 10 * limit) break
  }
  if (size > limit) throw new Failure(413, `The request is larger than ${Math.floor(limit / MEGABYTE)} MB.`, '413')
  return Buffer.concat(parts)
}

/** What is stored is nested a few levels deep. The embedded database does not survive some thousands. */
const JSON_LEVELS = 100

const isWithin = (value: unknown, levels: number): boolean =>
  typeof value !== 'object' ||
  value === null ||
  (levels > 0 && Object.values(value).every((part) => isWithin(part, levels - 1)))

/**
 * The value of a JSON text. Hand on the value, never the text: where a name stands twice in an object, the text holds what
 * was not looked at.
 */
export function parseJson(text: string): unknown {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    throw new Failure(400, 'This is not readable JSON.', 'PGRST102')
  }
  if (!isWithin(value, JSON_LEVELS)) throw new Failure(400, 'This JSON is nested too deeply.', 'PGRST102')
  return value
}

/** The value of a JSON body; an empty one is an empty object. */
export async function readJson(req: IncomingMessage): Promise<unknown> {
  return parseJson((await readBody(req)).toString('utf8').trim() || '{}')
}

export async function readFields(req: IncomingMessage): Promise<Record<string, unknown>> {
  const value = await readJson(req)
  if (!isObject(value)) throw new Failure(400, 'The request body must be a JSON object.', 'PGRST102')
  return value
}

export function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
