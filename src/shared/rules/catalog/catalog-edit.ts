import { Changes } from '../values/changes-since.ts'
import { type CatalogBaseline, type DiffOptions, diff } from './catalog-diff.ts'
import { buildDraft, type CatalogDraft, limitAddons } from './catalog-draft.ts'
import { uniqueSlug } from './catalog-names.ts'

export interface StoredCatalog extends CatalogBaseline {
  /** The business's own list, if it has one. */
  vehicleTypes?: readonly string[]
}

/**
 * The catalog while somebody edits it. What they left alone is as it is stored by now, so that a save writes their own
 * changes over those of others.
 */
export class CatalogEdit extends Changes<CatalogDraft> {
  /** What was stored at some time: where it is missing now, somebody deleted it. */
  private readonly seen = new Set<string>()
  private readonly renamedTypes = new Map<string, string>()

  constructor(
    /** What is stored by now, as far as it is known. */
    public rows: StoredCatalog,
  ) {
    super(draftOf(rows), { inParts: true, inPlace: true, knownBy: { packages: 'key' } })
    this.see(rows)
  }

  /** Takes what is stored by now. */
  follow(rows: StoredCatalog): void {
    if (rows === this.rows) return
    this.see(rows)
    this.take(draftOf(rows, [this.before, this.form]))
    this.rows = rows
  }

  /** What a save would write. */
  ops = (options?: DiffOptions) => diff(this.rows, this.form, options)

  private see(rows: StoredCatalog): void {
    for (const id of idsOf(rows)) this.seen.add(id)
    this.renameTypes(rows)
  }

  /** The prices of a type go with its new name; those that nobody has stored yet have to, too. */
  private renameTypes({ services, vehicleTypes = [] }: StoredCatalog): void {
    const before = new Map(this.rows.services.map(({ id, vehicle_type }) => [id, vehicle_type]))
    for (const { id, vehicle_type } of services) {
      const old = before.get(id)
      if (old && vehicle_type && old !== vehicle_type) this.renamedTypes.set(old, vehicle_type)
    }
    if (!vehicleTypes.length) return
    for (const row of this.form.categories.flatMap(({ packages }) => packages.flatMap(({ rows }) => rows))) {
      if (this.seen.has(row.id) || vehicleTypes.includes(row.vehicle_type)) continue
      row.vehicle_type = this.renamedTypes.get(row.vehicle_type) ?? row.vehicle_type
    }
  }

  /**
   * A new category's part of its link is settled when it is saved, from the name that it then has. Once it is stored, it
   * stays.
   */
  settleSlugs(): void {
    const stored = new Map(this.rows.categories.map(({ id, slug }) => [id, slug]))
    const taken = [...stored.values()]
    for (const category of this.form.categories) {
      category.slug = stored.get(category.id) ?? uniqueSlug(category._fresh ? category.name : category.slug, taken)
      taken.push(category.slug)
    }
  }

  /**
   * Takes out of the draft what was changed here and deleted by somebody else, and answers what it was called. A category
   * to which packages were added here stays, to be made again.
   */
  forgetDeleted(): string[] {
    const { form, seen } = this
    const stored = new Set(idsOf(this.rows))
    const isLeft = ({ id }: { id: string }) => stored.has(id) || !seen.has(id)
    const names: string[] = []
    form.categories = form.categories.filter((category) => {
      const lost: string[] = []
      category.packages = category.packages.filter((pack) => {
        const left = pack.rows.filter(isLeft)
        if (left.length < pack.rows.length) lost.push(pack.name)
        const isEmptied = !left.length && pack.rows.length > 0
        pack.rows = left
        return !isEmptied
      })
      const stays = isLeft(category) || category.packages.length > 0
      names.push(...(stays ? lost : [category.name]))
      return stays
    })
    names.push(...form.addons.filter((addon) => !isLeft(addon)).map(({ name }) => name))
    form.addons = form.addons.filter(isLeft)
    limitAddons(form)
    return names
  }
}

const draftOf = ({ categories, services, addons, commissions }: StoredCatalog, known?: CatalogDraft[]) =>
  buildDraft(categories, services, addons, commissions, known)

const idsOf = ({ categories, services, addons }: StoredCatalog) =>
  [...categories, ...services, ...addons].map(({ id }) => id)
