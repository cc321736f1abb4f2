import { myEmployee } from '../../shared/business/person.ts'
import { employeeFullName } from '../../shared/business/records/employee.ts'
import { ownSettings } from '../../shared/platform/config.ts'
import type { ShellIdentity } from '../../shared/shell/options.ts'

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
