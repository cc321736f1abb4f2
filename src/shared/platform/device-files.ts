import { DeviceDatabase } from './device-database.ts'
import { answerIn } from './within.ts'

/**
 * Files that have to outlive the page, such as photos that are not sent yet. Where the browser keeps none they live as
 * long as the page.
 */
const disk = new DeviceDatabase('tovrena.files')

/** Safari sometimes never answers, and all photos would wait for the one. */
const LIMIT_MS = 20_000

const memory = new Map<string, Blob>()

/** Private windows of Safari keep bytes, but no `Blob`. */
interface Kept {
  bytes: ArrayBuffer
  type: string
}

export async function keepFile(id: string, file: Blob): Promise<void> {
  try {
    const kept: Kept = { bytes: await file.arrayBuffer(), type: file.type }
    await answerIn(
      LIMIT_MS,
      disk.write((files) => files.put(kept, id)),
    )
  } catch {
    memory.set(id, file)
  }
}

/** Whether there are files that the browser did not take. */
export const filesGoWithPage = (): boolean => memory.size > 0

/** Fails while the browser does not answer, which says nothing about the file. */
export async function keptFile(id: string): Promise<Blob | undefined> {
  if (memory.has(id)) return memory.get(id)
  const reading: Promise<Kept | Blob | undefined> = disk.read((files) => files.get(id))
  const kept = await answerIn(LIMIT_MS, reading)
  // Earlier versions kept the file itself.
  return !kept || kept instanceof Blob ? kept : new Blob([kept.bytes], { type: kept.type })
}

export async function dropFile(id: string): Promise<void> {
  memory.delete(id)
  await disk.write((files) => files.delete(id)).catch(() => undefined)
}
