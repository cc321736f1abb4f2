import { BUSINESS_ID, db } from '../business/backend.ts'
import { jobPlace, jobRecipients } from '../business/job-view.ts'
import type { JobRecord } from '../business/records/job.ts'
import { SHOPS } from '../business/store.ts'
import type { Db } from '../platform/client.ts'
import { drive, mapsAvailable } from '../platform/maps.ts'
import { within } from '../platform/within.ts'
import { type Point, pointOf } from '../rules/jobs/place.ts'
import { newId } from '../rules/values/new-id.ts'
import { send as sendDrive } from './drive-return.ts'
import { openTextSheet } from './text-sheet.ts'

export interface OnMyWayOptions {
  db: Db
  businessId: string
  jobId: string
  customerName?: string | null
  /** Where the job is: its point, or its address while no point is known. */
  to: Point | string | null
  /** Gets the minutes that the customer was told, or null. */
  onSent?: (minutes: number | null) => void
}

/** Tells the customer that somebody is on the way, with the arrival time when the drive could be measured. */
export function open({ to, onSent, ...options }: OnMyWayOptions): void {
  let minutes: number | null = null
  openTextSheet({
    ...options,
    action: 'on_my_way',
    title: 'On my way',
    sendLabel: 'Send',
    sentNote: 'On my way sent',
    gather: {
      note: 'Getting your location…',
      details: async () => {
        const way = await trip(to)
        minutes = way?.minutes ?? null
        // The server counts the miles of the day from the drives that people announced.
        return way
          ? // What the customer is told of it: `onMyWay` in backend/functions/send-sms.ts.
            { etaMinutes: minutes, miles: way.miles, fromLat: way.from.lat, fromLng: way.from.lng }
          : { etaMinutes: null }
      },
    },
    onSent: () => onSent?.(minutes),
  })
}

/** The same for a job of the working set. */
export function openForJob(job: JobRecord, onSent?: OnMyWayOptions['onSent']): void {
  open({
    db,
    businessId: BUSINESS_ID,
    jobId: job.id,
    customerName: jobRecipients(job).name,
    to: pointOf(job, SHOPS) ?? jobPlace(job).address,
    onSent,
  })
}

/**
 * For who texts from their own phone. That shows its messages by now and may let the page rest, so the drive is told at
 * once, and again when it is measured.
 */
export async function recordForJob(job: JobRecord, at = new Date()): Promise<void> {
  const leg = { p_id: newId(), p_job: job.id, p_at: at.toISOString() }
  const measured = trip(pointOf(job, SHOPS) ?? jobPlace(job).address)
  await sendDrive(() => db.rpc('drive_out_add', leg))
  const way = await measured
  if (!way) return
  const drive = { p_minutes: way.minutes, p_miles: way.miles, p_from_lat: way.from.lat, p_from_lng: way.from.lng }
  await sendDrive(() => db.rpc('drive_out_add', { ...leg, ...drive }))
}

export interface MeasuredTrip {
  minutes: number
  miles: number | null
  from: Point
}

const LIMIT_MS = 8_000
const LONGEST_MINUTES = 600

/** The drive from where the device is now. Nobody waits longer than eight seconds for it; null means not known. */
export function trip(to: Point | string | null): Promise<MeasuredTrip | null> {
  return within(LIMIT_MS, () => measure(to))
}

async function measure(to: Point | string | null): Promise<MeasuredTrip | null> {
  // Without the maps service there is no reason to ask for the person's location.
  if (!to || !navigator.geolocation || !(await mapsAvailable())) return null
  const from = await position()
  const way = await drive(from, to)
  return way && { from, miles: way.miles, minutes: Math.min(LONGEST_MINUTES, Math.max(1, way.minutes)) }
}

function position(): Promise<Point> {
  return new Promise((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => resolve({ lat: coords.latitude, lng: coords.longitude }),
      reject,
      { enableHighAccuracy: true, timeout: LIMIT_MS - 500, maximumAge: 60_000 },
    )
  })
}
