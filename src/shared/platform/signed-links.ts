import type { Db } from './client.ts'
import { messageOf } from './rows.ts'

const LIFETIME_S = 3600
/** Links are renewed a while before they run out. */
const FRESH_MS = (LIFETIME_S - 600) * 1000
/** A picture that does not load although its link is this new is not there. */
const JUST_SIGNED_MS = 10_000

interface Link {
  url: string | null
  at: number
}

/**
 * Links to the files of a private bucket, for drawings that show them: what one drawing asks for is signed in one request,
 * and `redraw` is called once the links are there.
 */
export class SignedLinks {
  private readonly links = new Map<string, Link>()
  private readonly asked = new Set<string>()
  /** Another number tells that there are other links. */
  version = 0

  constructor(
    private readonly db: Db,
    private readonly bucket: string,
    private readonly redraw: () => void,
  ) {}

  /** Undefined while nobody knows; null when there is no such file, or none that the person may see. */
  get(path: string): string | null | undefined {
    const link = this.links.get(path)
    if (!link || Date.now() - link.at > FRESH_MS) this.ask(path)
    return link?.url
  }

  /** What was just uploaded from here needs no request. */
  keep(path: string, url: string): void {
    this.set(path, { url, at: Number.POSITIVE_INFINITY })
  }

  /** For a picture that did not load: its link may have run out while the page slept. */
  renew(path: string): void {
    const link = this.links.get(path)
    if (link && Date.now() - link.at < JUST_SIGNED_MS) this.set(path, { ...link, url: null })
    else this.ask(path)
  }

  private ask(path: string): void {
    if (this.asked.has(path)) return
    this.asked.add(path)
    if (this.asked.size === 1) setTimeout(() => void this.sign())
  }

  private async sign(): Promise<void> {
    const paths = [...this.asked]
    const { data, error } = await this.db.storage.from(this.bucket).createSignedUrls(paths, LIFETIME_S)
    for (const path of paths) this.asked.delete(path)
    if (this.asked.size) void this.sign()
    // The next drawing asks again.
    if (error) return console.warn('[photos]', messageOf(error))
    const at = Date.now()
    for (const { path, signedUrl } of data) if (path) this.links.set(path, { url: signedUrl || null, at })
    this.changed()
  }

  private set(path: string, link: Link): void {
    this.links.set(path, link)
    this.changed()
  }

  private changed(): void {
    this.version++
    this.redraw()
  }
}
