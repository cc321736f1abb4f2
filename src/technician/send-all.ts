import { myPlace } from '../shared/business/kept-work.ts'
import { holdsUnsent } from '../shared/business/work-places.ts'
import { inBackground } from '../shared/ui/layers/on-demand.ts'
import { sendUnsent } from './unsent.ts'

const inspections = inBackground(() => import('./inspection/record.ts'))
const photos = inBackground(() => import('./job/photos.ts'))

/** Tries to send all that this phone holds for the person here, and settles once each of it was tried. */
export async function sendAll(): Promise<void> {
  if (!holdsUnsent(myPlace())) return
  // All photos go out together.
  const pictures = photos().then(inspections)
  await Promise.all([sendUnsent(), pictures.then((code) => code?.sendInspections())])
}
