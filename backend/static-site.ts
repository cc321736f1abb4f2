import { statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join, resolve, sep } from 'node:path'
import { packed } from './server/packing.ts'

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

/** Serves a built site as any plain web host does. */
export function staticSite(folder: string) {
  const root = resolve(folder)

  return async (req: IncomingMessage, res: ServerResponse): Promise<void> => {
    const refuse = (status: number) => res.writeHead(status, { 'Content-Type': 'text/plain' }).end(`${status}\n`)
    if (req.method !== 'GET' && req.method !== 'HEAD') return void refuse(405)

    const [address = '/', query] = (req.url ?? '/').split('?')
    let path: string
    try {
      path = decodeURIComponent(address)
    } catch {
      return void refuse(400)
    }
    const wanted = join(root, path)
    if (path.includes('\0') || (wanted !== root && !wanted.startsWith(root + sep))) return void refuse(404)

    const folderAsked = stat(wanted)?.isDirectory()
    if (folderAsked && !path.endsWith('/')) {
      // Leading slashes would name another host.
      const location = `${address.replace(/^\/+/, '/')}/${query === undefined ? '' : `?${query}`}`
      return void res.writeHead(301, { Location: location }).end()
    }
    const file = folderAsked ? join(wanted, 'index.html') : wanted
    const found = stat(file)
    if (!found?.isFile()) return void refuse(404)
    const type = TYPES[extname(file)] ?? 'application/octet-stream'
    const { bytes, headers } = await packed(req, type, await readFile(file))
    res.writeHead(200, {
      'Content-Type': type,
      'Cache-Control': file.includes(`${sep}assets${sep}`) ? 'max-age=31536000, immutable' : 'no-cache',
      ...headers,
    })
    res.end(bytes)
  }
}
