/*
 * Registers the pay and profile views, whose modules are imported on demand.
 */
import { views } from '../views.ts'

export function install(): void {
  views.provide('mypay', async () => (await import('./my-pay-view.ts')).myPayView)
  views.provide('profile', async () => (await import('./profile.ts')).profileView)
}
