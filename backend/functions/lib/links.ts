import { customerLink } from '../../../src/shared/rules/messages/customer-links.ts'
import type { Business } from './business.ts'

/** Addresses of the pages that customers open. `origin` is the public web origin of this deployment. */

/** The business's own website, if it names one, forwards payment links and no others. */
export const payLink = (business: Business, origin: string, token: string) =>
  customerLink(business.link_domain || origin, 'pay', token)

/** Where the card processor isn't connected, the page shows the invoice and takes no money. */
export const payLinkText = (business: Business, origin: string, token: string) =>
  `${business.square_enabled ? 'View and pay' : 'View'}: ${payLink(business, origin, token)}`

export const estimateLink = (origin: string, token: string) => customerLink(origin, 'estimate', token)

export const giftLink = (origin: string, token: string) => customerLink(origin, 'gift', token)

export const inspectionLink = (origin: string, token: string) => customerLink(origin, 'inspection', token)
