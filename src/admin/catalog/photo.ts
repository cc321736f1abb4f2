import { messageOf } from '../../shared/platform/rows.ts'
import type { DraftPackage } from '../../shared/rules/catalog/catalog.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { smallerJpeg } from '../../shared/ui/pictures/picture.ts'
import { storePicture } from '../core/public-picture.ts'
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
    pack.photo = await storePicture(`${newId()}.jpg`, jpeg)
    redraw()
  } catch (error) {
    showToast(`Photo not uploaded: ${messageOf(error)}`, 'error')
  }
}
