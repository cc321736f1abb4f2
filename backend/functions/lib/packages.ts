/*
 * Loads one business's services and service categories in their sort order and builds a namer from
 * both. Callers get the service rows and `nameOf`; the categories serve only the naming.
 */
import { type NamedCategory, packageNamer } from '../../../src/shared/rules/catalog/packages.ts'
import { type Database, find } from './rows.ts'

interface Service {
  id: string
  package: string | null
  category: string
}

/** The catalog of a business, and what its customers read for each row. */
export async function packagesOf(db: Database, businessId: string) {
  const rows = <Row>(table: string) => find<Row>(db, table, 'business_id = $1 order by sort_order', [businessId])
  const services = await rows<Service>('business_services')
  const name = packageNamer(services, await rows<NamedCategory>('service_categories'))
  // `||` lets an empty package fall back to the category just as null does.
  const nameOf = (service: Service) => name({ serviceId: service.id, package: service.package || service.category })
  return { services, nameOf }
}
