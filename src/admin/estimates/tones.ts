import type { Tone } from '../../shared/ui/lists/badge.ts'

const TONES: Readonly<Record<string, Tone>> = { draft: 'neutral', sent: 'info', accepted: 'ok', declined: 'danger' }

/** The colour of a stored status or of a state's slug. */
export const toneOf = (status: string): Tone => TONES[status.toLowerCase()] ?? 'neutral'
