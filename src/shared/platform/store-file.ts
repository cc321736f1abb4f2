import { noAnswer } from './back-end-fetch.ts'
import type { Db } from './client.ts'
import { accessToken, send } from './page-person.ts'
import { BACKEND_URL, PUBLIC_KEY } from './settings.ts'

interface Place {
  business: string
  bucket: string
  path: string
}

/**
 * Stores a file, and fails with what the storage says. The client library can't break off an upload: one that hangs would
 * take the line from the next try.
 */
export async function storeFile(db: Db, place: Place, file: Blob, signal: AbortSignal): Promise<void> {
  const { business, bucket, path } = place
  const token = await accessToken(db)
  if (!token) throw noAnswer()
  const headers = {
    apikey: PUBLIC_KEY,
    Authorization: `Bearer ${token}`,
    'Cache-Control': 'max-age=3600',
    'Content-Type': file.type || 'image/jpeg',
    'x-tovrena-business': business,
  }
  const address = `${BACKEND_URL}/storage/v1/object/${bucket}/${path}`
  const answer = await send(address, { method: 'POST', headers, body: file, signal })
  if (!answer.ok) throw Object.assign(new Error(), { status: answer.status }, await answer.json())
}
