/*
 * Hooks opening an estimate and starting a new one into the shared screens, with view and editor
 * each behind a dynamic import.
 */
import { screens } from '../../shared/business/screens.ts'
import { onDemand } from '../../shared/ui/layers/on-demand.ts'

const view = onDemand(() => import('./view.ts'))
const editor = onDemand(() => import('./editor.ts'))

/** Estimates, which the console's menus call proposals. */
export function install(): void {
  screens.openEstimate = async (id) => (await view())?.openEstimate(id)
  screens.openNewEstimate = async () => (await editor())?.openEditor()
}
