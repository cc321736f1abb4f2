import { DeviceDatabase } from './device-database.ts'
import { within } from './within.ts'

/**
 * Lists of what has to outlive the page. They are asked at once, from a copy that follows the browser's other tabs. Each
 * entry is stored by itself, so that no tab overwrites what another one added.
 */
interface Stored {
  list: string
  id: string
  /** The order of a list is that of its places. */
  place: number
  text: string
}

interface Change {
  key: string
  /** Nothing for an entry that goes. */
  record?: Stored
  isLeaving: boolean
  /** The browser did not take it, or what was to stand there before. */
  hasFailed: boolean
}

const disk = new DeviceDatabase('tovrena.lists')
const LIMIT_MS = 3000
const PAUSE_MS = 10_000
const MOST_FAILURES = 3

let stored = new Map<string, Stored>()
/** The last change of each entry that the disk does not have yet. */
const changes = new Map<string, Change>()
let otherTabs: BroadcastChannel | undefined

const keyOf = (list: string, id: string) => `${list}/${id}`

/** Called after each read. The first one may come late, when the page has long begun to work without. */
type Listener = (isFirst: boolean) => unknown
const listeners: Listener[] = []
let reads = 0
let failures = 0

export function onListsRead(listener: Listener): void {
  listeners.push(listener)
}

/** To be waited for before the lists are asked for the first time. */
export async function openLists(): Promise<void> {
  otherTabs = new BroadcastChannel('tovrena.lists')
  otherTabs.onmessage = readLists
  await within(LIMIT_MS, readLists)
}

/** Takes in at once what other tabs did. */
export async function readLists(): Promise<void> {
  try {
    const records = await disk.read<Stored[]>((entries) => entries.getAll())
    stored = new Map(records.map((record) => [keyOf(record.list, record.id), record]))
    tellRead()
  } catch (error) {
    console.warn('[lists] not read:', error)
    // Some browsers keep nothing at all: then what is in the page is all there is.
    if (++failures === MOST_FAILURES) tellRead()
    setTimeout(readLists, PAUSE_MS)
  }
}

function tellRead(): void {
  const isFirst = reads++ === 0
  for (const listener of listeners) listener(isFirst)
}

function recordsOf(list: string): Stored[] {
  const all = new Map<string, Stored | undefined>(stored)
  for (const { key, record } of changes.values()) all.set(key, record)
  return [...all.values()].filter((record) => record?.list === list).sort((a, b) => a!.place - b!.place) as Stored[]
}

/** Copies: what is changed in them does not count until it is put back. */
export const entriesOf = (list: string): unknown[] => recordsOf(list).map(({ text }) => JSON.parse(text))

/** Entries that the browser does not take live as long as the page. */
export function whereIs(list: string, id: string): 'on disk' | 'in page' | 'between' {
  const key = keyOf(list, id)
  if (changes.get(key)?.hasFailed) return 'in page'
  return stored.has(key) ? 'on disk' : 'between'
}

/** A known entry comes last, or stays in its place. */
export function putEntry(list: string, entry: { id: string }, { inPlace = false } = {}): void {
  const records = recordsOf(list)
  const before = inPlace && records.find(({ id }) => id === entry.id)
  const { place } = before || { place: (records.at(-1)?.place ?? 0) + 1 }
  change(keyOf(list, entry.id), { list, id: entry.id, place, text: JSON.stringify(entry) })
}

export function dropEntry(list: string, id: string): void {
  change(keyOf(list, id))
}

let lastWrite: Promise<void> | undefined
let isWaiting = false

function change(key: string, record?: Stored): void {
  const hasFailed = changes.get(key)?.hasFailed ?? false
  changes.set(key, { key, record, isLeaving: false, hasFailed })
  if (isWaiting) return
  isWaiting = true
  // What changes together is stored together, or not at all.
  lastWrite = Promise.resolve().then(write)
}

/** Settles once all that was changed is on the disk, or known to live with the page. */
export async function listsWritten(): Promise<void> {
  await lastWrite
}

async function write(): Promise<void> {
  isWaiting = false
  // What failed before is tried again.
  const leaving = [...changes.values()].filter(({ isLeaving }) => !isLeaving)
  for (const change of leaving) change.isLeaving = true
  const isWritten = await within(LIMIT_MS, async () => {
    await disk.write((entries) => {
      for (const { key, record } of leaving) record ? entries.put(record, key) : entries.delete(key)
    })
    for (const change of leaving) settle(change)
    otherTabs?.postMessage('changed')
    return true
  })
  if (!isWritten) for (const change of leaving) Object.assign(change, { isLeaving: false, hasFailed: true })
}

function settle(change: Change): void {
  const { key, record } = change
  if (record) stored.set(key, record)
  else stored.delete(key)
  // It may have changed again meanwhile.
  if (changes.get(key) === change) changes.delete(key)
}
