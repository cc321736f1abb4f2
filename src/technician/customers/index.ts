/*
 * Offers the customers view, whose code is loaded only once it is asked for.
 */
import { views } from '../views.ts'

export function install(): void {
  views.provide('customers', async () => (await import('./view.ts')).customersView)
}
