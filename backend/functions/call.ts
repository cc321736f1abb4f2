import type { PGlite } from '@electric-sql/pglite'
import type { Identity } from '../identity.ts'
import type { Switches } from '../server/switches.ts'

/** One request to a server function. */
export interface Call {
  db: PGlite
  /** The parsed JSON body; an unreadable one is empty. */
  body: Record<string, unknown>
  /** The signed-in person, or the public key's anonymous role. Functions get no business header. */
  caller: Identity
  /** Test switches that make the stand-ins of outside services decline, fail or stay silent. */
  switches: Switches
  /** The address this server is reached at, for links it hands out. */
  origin: string
}

/** A file instead of a JSON answer. */
export class FileAnswer {
  constructor(
    readonly contentType: string,
    readonly bytes: Uint8Array,
  ) {}
}

/** An error that the user reads: answered as `{error: message}` with the status. */
export class Refusal extends Error {
  constructor(
    readonly status: 400 | 403 | 404 | 409 | 502,
    message: string,
  ) {
    super(message)
  }
}

/** `backend/functions/<name>.ts` exports one of these as its default. */
export type ServerFunction = (call: Call) => Promise<object | FileAnswer>

/** Thrown when the work is done but its answer shall never arrive: the server cuts the connection. */
export class ConnectionLost extends Error {}
