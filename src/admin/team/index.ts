import { provideView } from '../core/views.ts'

export function install(): void {
  provideView('mileage', async () => (await import('./mileage.ts')).mileageView)
}
