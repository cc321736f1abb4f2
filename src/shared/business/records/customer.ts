import type { Row } from '../../platform/database.ts'

export type CustomerRecord = Row<'customers'> & { vehicles: Row<'vehicles'>[] }
