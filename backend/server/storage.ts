/*
 * Keeps uploaded pictures in the database table `storage.objects` and serves them over HTTP.
 * `storage` splits the path into kind, bucket and key, and each key passes through `placeOf`
 * before it is used. Public files and signed links are answered without a sign-in; uploading,
 * signing and deleting first need an identity from `whoAsks`. Whether that person may act is
 * decided by SQL functions that run under their identity, while the files themselves are read and
 * written directly through `db`. Refusals are thrown as `Failure` with a status, a message and a
 * code.
 */
import type { IncomingMessage } from 'node:http'
import type { PGlite } from '@electric-sql/pglite'
import { as, type Identity } from '../identity.ts'
import type { Backend } from './backend.ts'
import { type Answer, Failure, MEGABYTE, readBody, readFields } from './http.ts'
import { identify } from './tokens.ts'

const FILE_LIMIT = 10 * MEGABYTE
/**
 * Both the life of a link when none is asked for and the longest one granted.
 */
const LINK_SECONDS = 3600

/** Bucket → whether everybody may open its files by their path. */
const BUCKETS: Record<string, boolean> = {
  'catalog-photos': true,
  'job-photos': true,
  'inspection-photos': false,
  'message-photos': false,
}

/** What the apps send. Anything else could be a page, or a program, under the service's own address. */
const PICTURES = /^image\/(jpeg|png|webp|gif|heic|heif|avif)$/

interface Place {
  bucket: string
  path: string
}

/**
 * Refuses empty, '.' and '..' parts, so 'demo//x.jpg' and 'demo/../harbor/x.jpg' both fail and a
 * path cannot leave the folder it starts with. `Object.hasOwn` keeps inherited names from passing
 * as buckets.
 */
function placeOf(bucket: string | undefined, path: string): Place {
  if (!bucket || !Object.hasOwn(BUCKETS, bucket)) throw new Failure(404, 'Bucket not found', 'not_found')
  if (path.length > 1024 || path.split('/').some((part) => !part || part === '.' || part === '..'))
    throw new Failure(400, 'Invalid key', 'InvalidKey')
  return { bucket, path }
}

/**
 * `right` becomes part of the function's name in the SQL, so it must stay one of these two fixed
 * words; bucket and path travel as parameters. An answer of null counts as no.
 */
async function may(db: PGlite, who: Identity, right: 'read' | 'add', { bucket, path }: Place): Promise<boolean> {
  const { rows } = await as(db, who, (tx) =>
    tx.query<{ allowed: boolean | null }>(`select app.may_${right}_file($1, $2) as allowed`, [bucket, path]),
  )
  return rows[0]?.allowed === true
}

async function mayDelete(db: PGlite, who: Identity, { bucket, path }: Place): Promise<boolean> {
  // Read directly and not as the caller, so the owner is found whatever the caller may see. A
  // missing file is passed on with a null owner.
  const { rows: files } = await db.query<{ owner: string | null }>(
    'select owner from storage.objects where bucket = $1 and path = $2',
    [bucket, path],
  )
  const { rows } = await as(db, who, (tx) =>
    tx.query<{ allowed: boolean | null }>('select app.may_delete_file($1, $2, $3) as allowed', [
      bucket,
      path,
      files[0]?.owner ?? null,
    ]),
  )
  return rows[0]?.allowed === true
}

async function exists(db: PGlite, { bucket, path }: Place): Promise<boolean> {
  const { rows } = await db.query('select 1 from storage.objects where bucket = $1 and path = $2', [bucket, path])
  return rows.length > 0
}

/**
 * Accepts the picture as the bare body or as a part of a form. The limit is checked twice: roughly
 * while reading, with room for the form's own text, and exactly once the file is taken out.
 */
async function sentFile(req: IncomingMessage): Promise<{ type: string; bytes: Uint8Array }> {
  const type = req.headers['content-type'] ?? 'application/octet-stream'
  // A form carries a few hundred bytes around its file.
  const body = await readBody(req, FILE_LIMIT + 0.1 * MEGABYTE)
  let file = { type, bytes: new Uint8Array(body) }
  if (type.startsWith('multipart/form-data')) {
    // `Response` does the parsing; it needs the original content type, which holds the boundary
    // between the parts.
    const form = await new Response(new Uint8Array(body), { headers: { 'Content-Type': type } })
      .formData()
      .catch(() => {
        throw new Failure(400, 'The form could not be read.', 'InvalidRequest')
      })
    // Takes the first part that is a file; further files are ignored.
    const part = [...form.values()].find((value) => typeof value !== 'string')
    if (!part) throw new Failure(400, 'The form carries no file.', 'InvalidRequest')
    file = { type: part.type || 'application/octet-stream', bytes: new Uint8Array(await part.arrayBuffer()) }
  }
  if (file.bytes.length > FILE_LIMIT)
    throw new Failure(413, 'The object exceeded the maximum allowed size', 'EntityTooLarge')
  return file
}

async function upload(db: PGlite, who: Identity, place: Place, req: IncomingMessage): Promise<Answer> {
  const { type, bytes } = await sentFile(req)
  if (!PICTURES.test(type)) throw new Failure(415, `mime type ${type} is not supported`, 'invalid_mime_type')
  if (!(await may(db, who, 'add', place)))
    throw new Failure(403, 'new row violates row-level security policy', 'AccessDenied')
  // The insert itself finds out whether the path is taken, so of two uploads at the same moment
  // only one succeeds. No affected row means the path was taken, and the stored file stays as it
  // was.
  const { affectedRows } = await db.query(
    `insert into storage.objects (bucket, path, content_type, bytes, owner) values ($1, $2, $3, $4, $5)
     on conflict do nothing`,
    [place.bucket, place.path, type, bytes, who.userId],
  )
  if (!affectedRows) throw new Failure(409, 'The resource already exists', 'Duplicate')
  const key = `${place.bucket}/${place.path}`
  return { status: 200, body: { Id: key, Key: key } }
}

async function signedLink(
  backend: Backend,
  db: PGlite,
  who: Identity,
  place: Place,
  seconds: unknown,
): Promise<string> {
  // A missing right and a missing file get the same answer, so nobody learns from it which files
  // exist.
  if (!(await may(db, who, 'read', place)) || !(await exists(db, place)))
    throw new Failure(404, 'Object not found', 'not_found')
  // 60 stays 60 and 86,400 becomes 3,600; a missing, negative or non-numeric value also gives
  // 3,600.
  const life = typeof seconds === 'number' && seconds > 0 ? Math.min(seconds, LINK_SECONDS) : LINK_SECONDS
  // The token names the bucket and path, which `storage` compares with the address when the link
  // is opened.
  const token = backend.tokens.sign('file', { ...place }, life)
  return `/object/sign/${place.bucket}/${place.path}?token=${token}`
}

async function download(db: PGlite, { bucket, path }: Place): Promise<Answer> {
  const { rows } = await db.query<{ content_type: string; bytes: Uint8Array }>(
    'select content_type, bytes from storage.objects where bucket = $1 and path = $2',
    [bucket, path],
  )
  if (!rows[0]) throw new Failure(404, 'Object not found', 'not_found')
  return {
    status: 200,
    headers: {
      'Content-Type': rows[0].content_type,
      'Cache-Control': 'max-age=3600',
      // Uploaded files share the pages' origin here and must never run as a page of it.
      'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox",
      'X-Content-Type-Options': 'nosniff',
    },
    body: rows[0].bytes,
  }
}

async function remove(db: PGlite, who: Identity, places: Place[]): Promise<Answer> {
  const removed: object[] = []
  for (const place of places) {
    // Files that the caller may not delete are passed over silently; the answer lists just those
    // that were removed.
    if (!(await mayDelete(db, who, place))) continue
    const { affectedRows } = await db.query('delete from storage.objects where bucket = $1 and path = $2', [
      place.bucket,
      place.path,
    ])
    if (affectedRows) removed.push({ bucket_id: place.bucket, name: place.path })
  }
  return { status: 200, body: removed }
}

function textList(value: unknown): string[] {
  if (!Array.isArray(value) || !value.every((item) => typeof item === 'string'))
    throw new Failure(400, 'A list of paths is needed.', 'InvalidRequest')
  return value
}

/** A token that has expired counts as a missing right here, with a text of its own. */
function whoAsks({ tokens }: Backend, req: IncomingMessage): Identity {
  try {
    return identify(tokens, req)
  } catch (error) {
    // Only a 401 is turned into a 403; other errors pass unchanged.
    if (!(error instanceof Failure) || error.status !== 401) throw error
    const isExpired = error.code === 'PGRST303'
    throw new Failure(403, isExpired ? '"exp" claim timestamp check failed' : 'Invalid JWT', 'Unauthorized')
  }
}

/** `/storage/v1/object/…` */
export async function storage(backend: Backend, req: IncomingMessage, path: string, url: URL): Promise<Answer> {
  if (backend.switches.take('storage') === 'fail')
    throw new Failure(500, 'The file could not be stored.', 'InternalError')
  const db = await backend.data.open
  // Parts are decoded after the split, and `placeOf` splits the joined key once more, so an
  // encoded '..%2Fx.jpg' is still seen as a climb.
  const [service, ...rest] = path.split('/').map(decodeURIComponent)
  if (service !== 'object') throw new Failure(404, 'There is nothing here.', 'not_found')
  // 'object/sign/job-photos/demo/a.jpg' gives the kind 'sign', the bucket 'job-photos' and the key
  // 'demo/a.jpg'. Without a kind the bucket comes first.
  const kind = rest[0] === 'sign' || rest[0] === 'public' ? rest.shift() : undefined
  const bucket = rest.shift()
  const key = rest.join('/')

  if (req.method === 'GET' && kind === 'public') {
    const place = placeOf(bucket, key)
    if (!BUCKETS[place.bucket]) throw new Failure(404, 'Bucket not found', 'not_found')
    return download(db, place)
  }
  if (req.method === 'GET' && kind === 'sign') {
    const place = placeOf(bucket, key)
    // The token takes the place of a sign-in. It has to name this very file, or a link to one
    // picture would open any other.
    const link = backend.tokens.read('file', url.searchParams.get('token') ?? '')
    if (link.bucket !== place.bucket || link.path !== place.path)
      throw new Failure(400, 'The link belongs to another file.', 'InvalidSignature')
    return download(db, place)
  }

  // Everything from here on needs a valid identity.
  const who = whoAsks(backend, req)
  if (req.method === 'POST' && kind === 'sign') {
    const { expiresIn, paths } = await readFields(req)
    // A key in the address asks for one link; without it the body lists the paths.
    if (key)
      return { status: 200, body: { signedURL: await signedLink(backend, db, who, placeOf(bucket, key), expiresIn) } }
    const links = textList(paths).map(async (path) => {
      try {
        return { path, signedURL: await signedLink(backend, db, who, placeOf(bucket, path), expiresIn), error: null }
      } catch (error) {
        // A refusal becomes the error of its own path, while an unexpected error fails the whole
        // request.
        if (!(error instanceof Failure)) throw error
        return { path, signedURL: null, error: error.message }
      }
    })
    return { status: 200, body: await Promise.all(links) }
  }
  if (req.method === 'POST' && !kind) return upload(db, who, placeOf(bucket, key), req)
  if (req.method === 'DELETE' && !kind) {
    const { prefixes } = await readFields(req)
    // The paths are all checked before `remove` starts, so one invalid path refuses the request
    // with nothing deleted.
    return remove(
      db,
      who,
      textList(prefixes).map((path) => placeOf(bucket, path)),
    )
  }
  throw new Failure(404, 'There is nothing here.', 'not_found')
}
