import type { IncomingMessage } from 'node:http'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'

/** Smaller answers travel in one or two packets anyway. */
const WORTH_PACKING = 2048
const TEXTS = /^(text\/|application\/(json|manifest\+json|wasm)|image\/svg)/

const pack = {
  // Beyond this level packing takes longer than it saves.
  br: (bytes: Uint8Array) =>
    promisify(brotliCompress)(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } }) as Promise<Buffer>,
  gzip: (bytes: Uint8Array) => promisify(gzip)(bytes) as Promise<Buffer>,
}

/** The way of packing that the reader takes, if any. */
export function bestFor(req: IncomingMessage): keyof typeof pack | undefined {
  const accepted = String(req.headers['accept-encoding'] ?? '')
    .split(',')
    .map((entry) => entry.trim().split(/\s*;\s*q=/i))
    .flatMap(([name = '', weight = '1']) => (Number(weight) > 0 ? [name.toLowerCase()] : []))
  return (['br', 'gzip'] as const).find((name) => accepted.includes(name))
}

/** The body as it travels, with the headers that say how: packed when it is a long text and the reader takes that. */
export async function packed(
  req: IncomingMessage,
  contentType: string,
  bytes: Uint8Array,
): Promise<{ bytes: Uint8Array; headers: Record<string, string> }> {
  if (bytes.length < WORTH_PACKING || !TEXTS.test(contentType))
    return { bytes, headers: { 'Content-Length': String(bytes.length) } }
  const encoding = bestFor(req)
  const body = encoding ? await pack[encoding](bytes) : bytes
  return {
    bytes: body,
    headers: {
      'Content-Length': String(body.length),
      ...(encoding && { 'Content-Encoding': encoding }),
      Vary: 'Accept-Encoding',
    },
  }
}
