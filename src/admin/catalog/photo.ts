import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import type { DraftPackage } from '../../shared/rules/catalog.ts'
import { smallerJpeg } from '../../shared/ui/picture.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { PICTURES, storePicture } from '../core/public-picture.ts'
import { redraw } from '../core/views.ts'

const LONGEST = 1400

const sending = new Set<Promise<void>>()

/** A save waits for the photos that were chosen before it. */
export const photosSent = () => Promise.all(sending)

/** The file is stored at once, the package's link to it with the next save. */
export function choosePhoto(pack: DraftPackage, { currentTarget }: Event): void {
  const input = currentTarget as HTMLInputElement
  const file = input.files?.[0]
  // The same file can then be chosen again.
  input.value = ''
  if (!file) return
  const sent = send(pack, file).finally(() => sending.delete(sent))
  sending.add(sent)
}

async function send(pack: DraftPackage, file: File): Promise<void> {
  showToast('Uploading photo…')
  try {
    const jpeg = await smallerJpeg(file, { longest: LONGEST })
    pack.photo = await storePicture(`${crypto.randomUUID()}.jpg`, jpeg)
    redraw()
  } catch (error) {
    showToast(`Photo not uploaded: ${messageOf(error)}`, 'error')
  }
}

/** Files that no package shows any more, as far as they are this business's own. */
export function removePhotos(links: readonly string[]): void {
  const paths = links
    .map((link) => decodeURIComponent(link.split(`/${PICTURES}/`)[1] ?? ''))
    .filter((path) => path.startsWith(`${BUSINESS_ID}/`))
  if (!paths.length) return
  db.storage
    .from(PICTURES)
    .remove(paths)
    .then(({ error }) => error && console.warn('[catalog] old photos not removed:', error.message))
}
