/*
 * Registers the team's page parts through a loader that imports them later.
 */
import { providePageParts } from '../core/slots/page-parts.ts'

export function install(): void {
  providePageParts(() => import('./page-parts.ts'))
}
