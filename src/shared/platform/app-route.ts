const HOMES: Record<string, string> = { Owner: '/admin/', Manager: '/admin/' }

/** The app a role works in, opened for a business. Owners and Managers have the console, everybody else the Team app. */
export function homeFor(role: string | null | undefined, businessId?: string | null): string {
  const path = (role && Object.hasOwn(HOMES, role) && HOMES[role]) || '/technician/'
  return businessId ? `${path}?b=${encodeURIComponent(businessId)}` : path
}
