import { APP_CONFIG } from '../../shared/platform/config.ts'
import type { ShellIdentity } from '../../shared/shell/options.ts'
import { BUSINESS_ID } from './backend.ts'
import { myEmployee } from './person.ts'
import { employeeFullName } from './records/employee.ts'

/** The open business's public settings; the demo's, which stand in when they cannot be read, are not this business. */
export function ownSettings() {
  const { settings } = APP_CONFIG
  return settings?.business_id === BUSINESS_ID ? settings : null
}

/** Whose business this is and who is signed in, as the drawer and the side menu show it. */
export function shellIdentity(): ShellIdentity {
  const me = myEmployee()
  const settings = ownSettings()
  return {
    businessName: String(settings?.name ?? ''),
    businessLogoUrl: settings?.logo_url ? String(settings.logo_url) : null,
    userName: me ? employeeFullName(me) : '',
    role: me?.role ?? '',
  }
}
