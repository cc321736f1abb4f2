/**
 * Files that have to outlive the page, such as photos that are not sent yet. Where the browser keeps none they live as
 * long as the page.
 */
const NAME = 'tovrena.files'

const memory = new Map<string, Blob>()

/** Private windows of Safari keep bytes, but no `Blob`. */
interface Kept {
  bytes: ArrayBuffer
  type: string
}

export async function keepFile(id: string, file: Blob): Promise<void> {
  try {
    const kept: Kept = { bytes: await file.arrayBuffer(), type: file.type }
    await request('readwrite', (files) => files.put(kept, id))
  } catch {
    memory.set(id, file)
  }
}

/** Whether there are files that the browser did not take. */
export const filesGoWithPage = (): boolean => memory.size > 0

/** Fails while the browser does not answer, which says nothing about the file. */
export async function keptFile(id: string): Promise<Blob | undefined> {
  if (memory.has(id)) return memory.get(id)
  const kept = await request<Kept | Blob | undefined>('readonly', (files) => files.get(id))
  // Earlier versions kept the file itself.
  return !kept || kept instanceof Blob ? kept : new Blob([kept.bytes], { type: kept.type })
}

export async function dropFile(id: string): Promise<void> {
  memory.delete(id)
  await request('readwrite', (files) => files.delete(id)).catch(() => undefined)
}

let opened: Promise<IDBDatabase> | null = null

function open(): Promise<IDBDatabase> {
  opened ??= new Promise((resolve, reject) => {
    const opening = indexedDB.open(NAME, 1)
    opening.onupgradeneeded = () => opening.result.createObjectStore(NAME)
    opening.onsuccess = () => {
      // Phones close it under apps that sleep.
      opening.result.onclose = forget
      resolve(opening.result)
    }
    opening.onerror = () => {
      forget()
      reject(opening.error)
    }
  })
  return opened
}

function forget(): void {
  opened = null
}

/** Settles once the change is on the device, not only accepted. */
async function request<T>(mode: IDBTransactionMode, ask: (files: IDBObjectStore) => IDBRequest): Promise<T> {
  const work = (await open()).transaction(NAME, mode)
  const asked = ask(work.objectStore(NAME))
  return new Promise((resolve, reject) => {
    work.oncomplete = () => resolve(asked.result)
    work.onabort = () => reject(work.error)
  })
}
