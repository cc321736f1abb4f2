import { ownSettings } from '../../shared/platform/config.ts'
import type { ShellIdentity } from '../../shared/shell/options.ts'
import { myEmployee } from './person.ts'
import { employeeFullName } from './records/employee.ts'

/** Whose business this is and who is signed in, as the drawer and the side menu show it. */
export function shellIdentity(): ShellIdentity {
  const me = myEmployee()
  const settings = ownSettings()
  return {
    businessName: settings?.name ?? '',
    businessLogoUrl: settings?.logo_url,
    userName: me ? employeeFullName(me) : '',
    role: me?.role ?? '',
  }
}
