import type { IncomingMessage } from 'node:http'
import { as } from '../../identity.ts'
import type { Backend } from '../backend.ts'
import { type Answer, Failure, readJson } from '../http.ts'
import { misbehave } from '../misbehave.ts'
import { identify } from '../tokens.ts'
import { catalogOf, tableNamed } from './catalog.ts'
import { restFailure } from './failures.ts'
import { answerCall } from './procedures.ts'
import { answerDelete, answerInsert, answerRead, answerUpdate, readRowRequest, wantsOneRow } from './rows.ts'

const ANSWERS = {
  GET: answerRead,
  HEAD: answerRead,
  POST: answerInsert,
  PATCH: answerUpdate,
  DELETE: answerDelete,
}

const json = (body: string): Answer => ({ status: 200, headers: { 'Content-Type': 'application/json' }, body })

/** `/rest/v1/<table>` and `/rest/v1/rpc/<procedure>`: every request is one transaction, run as the person who asks. */
export async function rest(backend: Backend, req: IncomingMessage, path: string, url: URL): Promise<Answer> {
  const who = identify(backend.tokens, req)
  try {
    const db = await backend.data.open
    const catalog = await catalogOf(db)
    const procedure = /^rpc\/(\w+)$/.exec(path)?.[1]
    if (procedure) {
      if (req.method !== 'POST') throw new Failure(405, 'Procedures are called with POST.', 'PGRST101')
      const body = await readJson(req)
      return await misbehave(
        backend.switches.take(`rpc:${procedure}`),
        () => json(catalog.procedures.get(procedure)?.[0]?.returns === 'rows' ? '[]' : 'null'),
        () => as(db, who, (tx) => answerCall(tx, catalog, procedure, body, wantsOneRow(req))),
      )
    }
    const answer = ANSWERS[req.method as keyof typeof ANSWERS]
    if (!answer) throw new Failure(405, `${req.method} is not possible here.`, 'PGRST117')
    const request = await readRowRequest(req, tableNamed(catalog, path), url.searchParams)
    return await misbehave(
      backend.switches.take(`rest:${path}`),
      () => json('[]'),
      () => as(db, who, (tx) => answer(tx, catalog, request)),
    )
  } catch (error) {
    throw restFailure(error, who.role === 'anon')
  }
}
