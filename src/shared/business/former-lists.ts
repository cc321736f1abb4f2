import { dropEntry, entriesOf, putEntry } from '../platform/device-lists.ts'
import { deviceStore } from '../platform/device-store.ts'
import { listOf } from '../rules/values/stored.ts'

/**
 * The version before kept its lists in `localStorage`. Each entry is taken over once. The lists themselves stay there for a
 * day, because tabs of that version may still be open and work with them.
 */
const FORMER = /^tovrena\.(unsent|refused|taken|notes|photos|inspections|inspection-photos)\./
/** What was taken over, also after it is done: browsers may bring back a list that was changed right before they ended. */
const TAKEN = 'tovrena.taken-over'
const KEPT_MS = 86_400_000

interface Entry {
  id: string
}

export function takeFormerLists(): void {
  // Only once the lists of this version are known: what went on there since must not go back to how it was.
  const taken = new Map((entriesOf(TAKEN) as (Entry & { at: number })[]).map(({ id, at }) => [id, at]))
  for (const list of formerLists()) {
    const entries = listOf(deviceStore.getJson(list)) as Entry[]
    const isOver = entries.every(({ id }) => taken.get(`${list}/${id}`)! < Date.now() - KEPT_MS)
    if (isOver) deviceStore.remove(list)
    const known = new Set((entriesOf(list) as Entry[]).map(({ id }) => id))
    for (const entry of entries) {
      if (!taken.has(`${list}/${entry.id}`) && !known.has(entry.id)) take(list, entry)
    }
  }
  window.addEventListener('storage', follow)
}

function formerLists(): string[] {
  try {
    return Object.keys(localStorage).filter((key) => FORMER.test(key))
  } catch {
    // Blocked storage holds nothing.
    return []
  }
}

function take(list: string, entry: Entry): void {
  putEntry(list, entry, { inPlace: true })
  putEntry(TAKEN, { id: `${list}/${entry.id}`, at: Date.now() } as Entry)
}

/** What a tab of that version does from now on. */
function follow({ key: list, oldValue, newValue }: StorageEvent): void {
  if (!list || !newValue || !FORMER.test(list)) return
  const [before, now] = [oldValue ?? '[]', newValue].map((text) => JSON.parse(text) as Entry[]) as [Entry[], Entry[]]
  const known = new Set(before.map((entry) => JSON.stringify(entry)))
  for (const entry of now) if (!known.has(JSON.stringify(entry))) take(list, entry)
  for (const { id } of before) if (!now.some((entry) => entry.id === id)) dropEntry(list, id)
}
