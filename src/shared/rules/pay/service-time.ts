import {
  groupByJob,
  type JobLine,
  jobRows,
  known,
  type Rows,
  rowsOf,
  type WorkedJob,
  type WorkSession,
} from './pay-rows.ts'
import { awaitsApproval } from './unconfirmed.ts'

/** How long each service really takes, measured on finished jobs. */

export interface ServiceDuration {
  service_id: string
  name: string
  jobs: number
  avgMinutes: number
  /** The mean of the durations set for it; null when none was set. */
  configuredMinutes: number | null
}

/** Minutes from the first start to the last end over everybody on the job; 0 while an end is not known. */
function wallMinutes(sessions: readonly WorkSession[]): number {
  if (sessions.some((session) => !session.ended_at || awaitsApproval(session))) return 0
  const start = Math.min(...sessions.map((session) => Date.parse(session.started_at ?? '')))
  const end = Math.max(...sessions.map((session) => Date.parse(session.ended_at ?? '')))
  return end > start ? (end - start) / 60_000 : 0
}

function setMinutes(line: JobLine): number {
  return Math.max(0, known(line.duration_minutes) ?? 0) * Math.max(1, known(line.qty) ?? 1)
}

/** Divides a job's time among its services, given the duration set for each (0 for none). */
function divide(wall: number, durations: readonly number[]): number[] {
  const set = durations.filter((minutes) => minutes > 0)
  const sum = set.reduce((total, minutes) => total + minutes, 0)
  const open = durations.length - set.length
  if (set.length > 0 && open > 0 && sum < wall) return durations.map((minutes) => minutes || (wall - sum) / open)
  const weights = durations.map((minutes) => minutes || (set.length > 0 ? sum / set.length : 1))
  const all = weights.reduce((total, weight) => total + weight, 0)
  return weights.map((weight) => (wall * weight) / all)
}

interface Measured {
  name: string
  minutes: number
  configured: number
}

/** The services of one job; several lines of one service count as one. */
function measure(lines: readonly JobLine[], wall: number): Map<string, Measured> {
  const durations = lines.map(setMinutes)
  const minutes = divide(wall, durations)
  const services = new Map<string, Measured>()
  lines.forEach((line, index) => {
    const id = String(line.service_id)
    const service = services.get(id) ?? { name: line.name ?? '', minutes: 0, configured: 0 }
    service.minutes += minutes[index] ?? 0
    service.configured += durations[index] ?? 0
    services.set(id, service)
  })
  return services
}

export function serviceDurations(
  sessions: Rows<WorkSession>,
  jobs: Rows<WorkedJob>,
  items: Rows<JobLine>,
): ServiceDuration[] {
  const sessionsByJob = groupByJob(rowsOf(sessions))
  const linesOf = jobRows(items)
  const services = new Map<string, Measured[]>()
  for (const job of rowsOf(jobs)) {
    const wall = job.status === 'Cancelled' ? 0 : wallMinutes(sessionsByJob.get(job.id) ?? [])
    if (wall === 0) continue
    const lines = linesOf(job).filter((line) => line.service_id && (line.kind ?? 'service') === 'service')
    for (const [id, measured] of measure(lines, wall)) services.set(id, [...(services.get(id) ?? []), measured])
  }
  return [...services]
    .map(([service_id, measured]) => {
      const configured = measured.map((job) => job.configured).filter((minutes) => minutes > 0)
      return {
        service_id,
        name: measured[0]?.name ?? '',
        jobs: measured.length,
        avgMinutes: Math.round(mean(measured.map((job) => job.minutes))),
        configuredMinutes: configured.length > 0 ? Math.round(mean(configured)) : null,
      }
    })
    .sort((a, b) => a.name.localeCompare(b.name) || a.service_id.localeCompare(b.service_id))
}

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
