import { askAgain } from '../platform/ask-again.ts'
import type { Db } from '../platform/client.ts'
import { drive } from '../platform/maps.ts'
import { messageOf } from '../platform/rows.ts'
import type { Point } from '../rules/jobs/place.ts'

interface Place {
  address?: string | null
  lat?: number | null
  lng?: number | null
}

export interface DriveReturnOptions {
  db: Db
  /** The shop where the vans end the day. */
  mainShop: Place | null | undefined
  /** The person's last field job of the day. Coordinates count only when they are those of its address. */
  lastJob: (Place & { id: string | null }) | null | undefined
}

const LONGEST_MINUTES = 600

/**
 * Notes the drive back to the main shop for the miles of the day. Runs by itself after a clock-out: it never fails, and
 * nobody waits for it.
 */
export async function record({ db, mainShop, lastJob }: DriveReturnOptions): Promise<void> {
  const from = placeOf(lastJob)
  const to = placeOf(mainShop)
  if (!lastJob || !from || !to) return
  const p_at = new Date().toISOString()
  try {
    const way = await drive(from, to)
    if (!way || way.miles === null) return
    const start = typeof from === 'string' ? null : from
    const leg = {
      p_job: lastJob.id,
      p_miles: way.miles,
      p_minutes: Math.min(LONGEST_MINUTES, way.minutes),
      p_from_lat: start?.lat,
      p_from_lng: start?.lng,
      p_at,
    }
    await send(() => db.rpc('drive_return_add', leg))
  } catch (error) {
    console.warn('[drive-return] not recorded:', messageOf(error))
  }
}

/** The same drive twice counts once, so it goes out until somebody answers. */
export async function send(add: () => PromiseLike<{ error: unknown }>): Promise<void> {
  const { error } = await add()
  if (!error) return
  console.warn('[drive-return] not recorded:', messageOf(error))
  askAgain(error, () => send(add))
}

function placeOf(place: Place | null | undefined): Point | string | null {
  if (typeof place?.lat === 'number' && typeof place.lng === 'number') return { lat: place.lat, lng: place.lng }
  return place?.address || null
}
