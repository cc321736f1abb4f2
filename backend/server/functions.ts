/*
 * Answers a POST to a named function by running the default export of the module with that name.
 * The names are read from the folder once, when this module loads, so a file added later is not
 * found until a restart. A request passes the checks of its bearer and method before its module is
 * imported and its body read; the function then runs inside misbehave, and what it throws is
 * turned into a Failure where it is meant for the user.
 */
import { readdirSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { type Call, ConnectionLost, FileAnswer, Refusal, type ServerFunction } from '../functions/call.ts'
import type { Backend } from './backend.ts'
import { type Answer, Failure, isObject, parseJson, readBody } from './http.ts'
import { misbehave } from './misbehave.ts'
import { bearerOf, sessionOf } from './tokens.ts'

const FOLDER = new URL('../functions/', import.meta.url)

/** Only what stands in the folder can be called; the name of a request never becomes a path. */
const FILES = new Map(
  readdirSync(FOLDER)
    .filter((file) => /^[a-z-]+\.ts$/.test(file))
    .map((file) => [file.slice(0, -3), new URL(file, FOLDER).href]),
)

async function functionNamed(name: string): Promise<ServerFunction> {
  const file = FILES.get(name)
  const loaded = file && (await import(/* @vite-ignore */ file)).default
  // Catches both an unknown name, for which nothing was imported, and a module without a function
  // as its default export.
  if (typeof loaded !== 'function') throw new Failure(404, 'There is no such function.')
  return loaded
}

async function bodyOf(req: IncomingMessage): Promise<Record<string, unknown>> {
  // Outside the try, so that a body that is too large is still refused with 413.
  const text = (await readBody(req)).toString('utf8')
  try {
    const value = parseJson(text)
    return isObject(value) ? value : {}
  } catch {
    return {}
  }
}

/** Sentences raised by a procedure are for the user, wherever it was called from. */
export function callFailure(error: unknown): unknown {
  if (error instanceof Refusal) return new Failure(error.status, error.message)
  // P0001 is what PostgreSQL reports for a plain "raise exception". Other database errors pass
  // unchanged, as their texts are not written for users.
  if (error instanceof Error && 'code' in error && error.code === 'P0001') return new Failure(400, error.message)
  return error
}

/** `/functions/v1/<name>` */
export async function functions(backend: Backend, req: IncomingMessage, path: string): Promise<Answer> {
  const bearer = bearerOf(req)
  if (!bearer) throw new Failure(401, 'Missing authorization header')
  const caller = sessionOf(backend.tokens, bearer)
  if (req.method !== 'POST') throw new Failure(405, 'Functions are called with POST.')
  const run = await functionNamed(path)
  const body = await bodyOf(req)
  // The function runs in the last argument, so a switch of 500, 403 or "empty" answers without
  // running it, while "lost" lets it finish first.
  return misbehave(
    backend.switches.take(`fn:${path}`),
    () => ({ status: 200, body: {} }),
    async () => {
      const call: Call = {
        db: await backend.data.open,
        body,
        caller: { role: caller.role, userId: caller.userId, email: caller.email, sessionId: caller.sessionId },
        switches: backend.switches,
        origin: backend.origin(),
      }
      try {
        const answer = await run(call)
        return answer instanceof FileAnswer
          ? { status: 200, headers: { 'Content-Type': answer.contentType }, body: answer.bytes }
          : { status: 200, body: answer }
      } catch (error) {
        // ConnectionLost stays what it is, since it stands for no answer at all and not for an
        // error to be told.
        throw error instanceof ConnectionLost ? error : callFailure(error)
      }
    },
  )
}
