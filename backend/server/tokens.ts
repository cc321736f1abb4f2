import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import { LOCAL_PUBLIC_KEY } from '../../src/shared/platform/local-key.ts'
import type { Identity } from '../identity.ts'
import { Failure } from './http.ts'

export const PUBLIC_KEY = process.env.VITE_PUBLIC_KEY || LOCAL_PUBLIC_KEY

const HEADER = encode({ alg: 'HS256', typ: 'JWT' })

function encode(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url')
}

function nowInSeconds(): number {
  return Math.floor(Date.now() / 1000)
}

export function newSigningKey(): string {
  return randomBytes(32).toString('base64url')
}

/** What is stored of a random token, so that nobody who reads the tables can use one. */
export const hashed = (token: string) => createHash('sha256').update(token).digest('hex')

/** Signed, expiring tokens. The audience keeps a token made for one purpose from being used for another. */
export class Tokens {
  constructor(private readonly key: string) {}

  private signature(text: string): Buffer {
    return createHmac('sha256', this.key).update(text).digest()
  }

  sign(audience: string, claims: object, seconds: number): string {
    const issued = nowInSeconds()
    const text = `${HEADER}.${encode({ ...claims, aud: audience, iat: issued, exp: issued + seconds })}`
    return `${text}.${this.signature(text).toString('base64url')}`
  }

  /** The claims of a token that this server made and that has not expired. */
  read(audience: string, token: string): Record<string, unknown> {
    const [header, claims, signature, ...rest] = token.split('.')
    const given = Buffer.from(signature ?? '', 'base64url')
    const expected = this.signature(`${header}.${claims}`)
    if (!claims || rest.length || given.length !== expected.length || !timingSafeEqual(given, expected))
      throw new Failure(401, 'This token is not valid.', 'PGRST301')
    const value = JSON.parse(Buffer.from(claims, 'base64url').toString('utf8'))
    if (value.aud !== audience) throw new Failure(401, 'This token is not valid.', 'PGRST301')
    if (value.exp <= nowInSeconds()) throw new Failure(401, 'JWT expired', 'PGRST303')
    return value
  }
}

export interface Session extends Identity {
  /** When the token ends, in milliseconds. */
  until: number
}

/** Whom a bearer token speaks for; the public key is the anonymous role. */
export function sessionOf(tokens: Tokens, bearer: string): Session {
  if (bearer === PUBLIC_KEY) return { role: 'anon', until: Number.POSITIVE_INFINITY }
  const claims = tokens.read('authenticated', bearer)
  return {
    role: 'authenticated',
    userId: String(claims.sub),
    email: String(claims.email),
    sessionId: String(claims.session_id),
    until: Number(claims.exp) * 1000,
  }
}

export function bearerOf(req: IncomingMessage): string | undefined {
  return /^Bearer\s+(\S+)$/i.exec(req.headers.authorization ?? '')?.[1]
}

/** Who sends this request, and the business it speaks for. */
export function identify(tokens: Tokens, req: IncomingMessage): Session {
  const key = bearerOf(req) ?? req.headers.apikey
  if (typeof key !== 'string') throw new Failure(401, 'No API key found in request', 'PGRST301')
  const { 'x-tovrena-business': business, 'x-tovrena-told': told } = req.headers as Record<string, string | undefined>
  return { ...sessionOf(tokens, key), business: business?.toLowerCase(), told }
}
