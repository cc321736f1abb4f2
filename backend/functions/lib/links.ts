import type { Business } from './business.ts'

/** Addresses of the pages that customers open. `origin` is the public web origin of this deployment. */

const withToken = (page: string, name: string, token: string) => `${page}?${name}=${encodeURIComponent(token)}`

/** Payment and estimate links may carry the business's own web address. */
export const payLink = (business: Business, origin: string, token: string) =>
  withToken(`${business.link_domain || origin}/pay/`, 'token', token)

export const estimateLink = (business: Business, origin: string, token: string) =>
  withToken(`${business.link_domain || origin}/estimate/`, 'token', token)

export const giftLink = (origin: string, token: string) => withToken(`${origin}/gift/`, 't', token)

export const inspectionLink = (origin: string, token: string) => withToken(`${origin}/inspection/`, 't', token)
