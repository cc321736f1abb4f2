import { goesWithPage } from '../shared/business/kept-work.ts'

export const STAY_OPEN = 'This phone has no room to store your work. Keep the app open until it has reached the office.'

/** What people read about work that waits here: the usual words hold only where it outlives the app. */
export const keptText = (usual: string): string => (goesWithPage() ? STAY_OPEN : usual)
