import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { isTaken } from '../../shared/platform/refusals.ts'

const PICTURES = 'catalog-photos'

/** Stores a picture that customers see, under a name that is its own, and answers with its link. */
export async function storePicture(name: string, picture: Blob): Promise<string> {
  const bucket = db.storage.from(PICTURES)
  const path = `${BUSINESS_ID}/${name}`
  const { error } = await bucket.upload(path, picture, { contentType: picture.type })
  if (error && !isTaken(error)) throw error
  return bucket.getPublicUrl(path).data.publicUrl
}

/** Deletes pictures that nothing shows any more, as far as they are this business's own. Nobody waits for it. */
export function removePictures(links: readonly string[]): void {
  const paths = links
    .map((link) => decodeURIComponent(link.split(`/${PICTURES}/`)[1] ?? ''))
    .filter((path) => path.startsWith(`${BUSINESS_ID}/`))
  if (!paths.length) return
  void db.storage
    .from(PICTURES)
    .remove(paths)
    .then(({ error }) => error && console.warn('[Pictures] old ones not removed:', error.message))
}
