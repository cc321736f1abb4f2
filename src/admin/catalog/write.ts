import { type LogLine, telling } from '../../shared/business/activity-log.ts'
import { db } from '../../shared/business/backend.ts'
import { onceMore } from '../../shared/platform/rows.ts'
import { type CatalogOps, changesByTable } from '../../shared/rules/catalog/catalog.ts'

/** Stores all of a change of the catalog or nothing, with its line for the log. Sent again, it changes nothing more. */
export async function writeCatalog(ops: Partial<CatalogOps>, line?: LogLine): Promise<void> {
  const p_changes = changesByTable(ops)
  await onceMore(async () => telling(db.rpc('catalog_save', { p_changes }), line).throwOnError())
}
