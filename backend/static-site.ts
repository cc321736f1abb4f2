import { statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join, resolve, sep } from 'node:path'
import { contentPolicy } from './content-policy.ts'
import { bestFor, packed } from './server/packing.ts'

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

function stat(path: string) {
  return statSync(path, { throwIfNoEntry: false })
}

/** What an address names below the root; nothing for one that is malformed or leads out of it. */
function named(root: string, req: IncomingMessage): string | undefined {
  try {
    const path = decodeURIComponent((req.url ?? '/').split('?')[0]!)
    const wanted = join(root, path)
    return !path.includes('\0') && wanted.startsWith(root + sep) ? wanted : undefined
  } catch {
    return undefined
  }
}

/** Pages ask for their files from their folder on. Answers whether it sent somebody there who left out the last slash. */
export function sentToFolder(root: string, req: IncomingMessage, res: ServerResponse): boolean {
  const wanted = named(root, req)
  if (!wanted || wanted.endsWith(sep) || !stat(wanted)?.isDirectory()) return false
  const [address = '/', query] = (req.url ?? '/').split('?')
  // Leading slashes would name another host.
  const location = `${address.replace(/^\/+/, '/')}/${query === undefined ? '' : `?${query}`}`
  res.writeHead(301, { Location: location }).end()
  return true
}

/** Serves a built site as any plain web host does. */
export function staticSite(folder: string) {
  const root = resolve(folder)
  /** Every visitor asks for the same files, and packing one takes longer than sending it. */
  const ready = new Map<string, Awaited<ReturnType<typeof packed>>>()

  return async (req: IncomingMessage, res: ServerResponse): Promise<void> => {
    const refuse = (status: number) => res.writeHead(status, { 'Content-Type': 'text/plain' }).end(`${status}\n`)
    if (req.method !== 'GET' && req.method !== 'HEAD') return void refuse(405)
    if (sentToFolder(root, req, res)) return
    const wanted = named(root, req)
    if (!wanted) return void refuse(404)

    const file = stat(wanted)?.isDirectory() ? join(wanted, 'index.html') : wanted
    const found = stat(file)
    if (!found?.isFile()) return void refuse(404)
    const type = TYPES[extname(file)] ?? 'application/octet-stream'
    const version = [bestFor(req), found.mtimeMs, found.size, file].join(' ')
    const answer = ready.get(version) ?? (await packed(req, type, await readFile(file)))
    ready.set(version, answer)
    res.writeHead(200, {
      'Content-Type': type,
      ...(extname(file) === '.html' && { 'Content-Security-Policy': contentPolicy([await readFile(file, 'utf8')]) }),
      'Cache-Control': file.includes(`${sep}assets${sep}`) ? 'max-age=31536000, immutable' : 'no-cache',
      ...answer.headers,
    })
    res.end(answer.bytes)
  }
}
