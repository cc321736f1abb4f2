/*
 * Connects Preferences to the rest of the console without loading its code up front. install gives
 * each pane key a loader that imports the pane's module when it is called, and sets the shared
 * entry point, which goes through the hub. It also has the setup checklist started after entry,
 * once the configuration is there.
 */
import { isOwnerRole } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { ownSettings, whenConfigured } from '../../shared/platform/config.ts'
import { inBackground, onDemand } from '../../shared/ui/layers/on-demand.ts'
import { whenEntered } from '../core/entry.ts'
import { providePane } from '../core/slots/panes.ts'

const hub = onDemand(() => import('./hub.ts'))

export function install(): void {
  // The role is checked at each call and before the hub is fetched, so other roles load nothing.
  // When no module comes back, the call does nothing.
  screens.openPreferences = async (section) => {
    if (isOwnerRole()) await (await hub())?.openPreferences(section)
  }
  whenEntered(() => whenConfigured(startChecklist))
  providePane('business', async () => (await import('./panes/business.ts')).businessPane)
  providePane('branding', async () => (await import('./panes/branding.ts')).brandingPane)
  providePane('locale', async () => (await import('./panes/locale.ts')).localePane)
  providePane('calendar', async () => (await import('./panes/calendar.ts')).calendarPane)
  providePane('booking', async () => (await import('./panes/booking.ts')).bookingPane)
  providePane('payments', async () => (await import('./panes/payments.ts')).paymentsPane)
  providePane('job', async () => (await import('./panes/job.ts')).jobPane)
  // The proposal, pdf and customer panes come from one module, which the browser evaluates once
  // for all three.
  providePane('proposal', async () => (await import('./panes/documents.ts')).proposalPane)
  providePane('pdf', async () => (await import('./panes/documents.ts')).pdfPane)
  providePane('pastdue', async () => (await import('./panes/past-due.ts')).pastDuePane)
  providePane('customer', async () => (await import('./panes/documents.ts')).customerPane)
  providePane('shop', async () => (await import('./panes/booking-page.ts')).bookingPagePane)
  providePane('forms', async () => (await import('./panes/forms.ts')).formsPane)
  providePane('permissions', async () => (await import('./panes/permissions.ts')).permissionsPane)
  providePane('team', async () => (await import('./panes/team.ts')).teamPane)
  providePane('notifications', async () => (await import('./panes/notifications.ts')).notificationsPane)
}

/** Most businesses have long been through it. */
function startChecklist(): void {
  // Only a stored false starts the checklist; missing settings give undefined and don't.
  if (!isOwnerRole() || ownSettings()?.setup_complete !== false) return
  void inBackground(() => import('./checklist.ts'))().then((code) => code?.showChecklist())
}
