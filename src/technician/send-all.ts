import { holdsUnsent, myPlace } from '../shared/business/kept-work.ts'
import { sendUnsent } from './unsent.ts'

/** Tries to send all that this phone holds for the person here, and settles once each of it was tried. */
export async function sendAll(): Promise<void> {
  if (!holdsUnsent(myPlace())) return
  await Promise.all([
    sendUnsent(),
    import('./inspection/record.ts').then(({ sendInspections }) => sendInspections()),
    import('./job/photos.ts').then(({ sendPhotos }) => sendPhotos()),
  ])
}
