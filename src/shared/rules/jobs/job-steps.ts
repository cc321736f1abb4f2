import { normalizeStatus } from './job-status.ts'

/** The steps of a job, from its quote on, and which of them are behind it. */

export const STEPS = ['Quote', 'Confirmed', 'In Progress', 'Completed'] as const

type StepMark = 'done' | 'current' | 'todo'

export interface JobStepState {
  cancelled: boolean
  steps: { status: (typeof STEPS)[number]; state: StepMark }[]
}

export function stepState(status: string | null | undefined): JobStepState {
  const normal = normalizeStatus(status)
  const cancelled = normal === 'Cancelled'
  const current = Math.max(0, (STEPS as readonly string[]).indexOf(normal))
  const mark = (at: number): StepMark => (cancelled || at > current ? 'todo' : at < current ? 'done' : 'current')
  return { cancelled, steps: STEPS.map((step, at) => ({ status: step, state: mark(at) })) }
}
