import { myEmployee } from '../business/person.ts'
import { employeeFullName } from '../business/records/employee.ts'
import { ownSettings } from '../platform/config.ts'
import type { ShellIdentity } from './options.ts'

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
