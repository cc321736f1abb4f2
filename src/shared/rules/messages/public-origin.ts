import { withoutSlash } from '../values/text.ts'

/** The web address customers reach the service at. A deployment setting, which the page or the back end hands in. */

let origin = ''

export function setPublicOrigin(address: string): void {
  origin = withoutSlash(address)
}

export function publicOrigin(): string {
  return origin
}
