import { packageNamer } from '../rules/catalog/packages.ts'
import type { JobRecord } from './records/job.ts'
import { CATALOG_ADDONS, CATALOG_CATEGORIES, CATALOG_SERVICES, oncePerChange } from './store.ts'

/** Names packages so that those of one name in two categories are told apart. */
export const packageNames = oncePerChange(() => packageNamer(CATALOG_SERVICES, CATALOG_CATEGORIES))

/** What new lines are made of. */
export const catalogOfLines = () => ({ services: CATALOG_SERVICES, addons: CATALOG_ADDONS, nameOf: packageNames() })

/** A job's main service among those of other jobs. */
export const jobService = ({ serviceId, service, category }: JobRecord) =>
  packageNames()({ serviceId, package: service, category })
