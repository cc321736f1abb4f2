import { customerLink } from '../rules/messages/customer-links.ts'
import { publicOrigin } from '../rules/messages/public-origin.ts'
import { db } from './backend.ts'

/** The address of a page for the business's customers. The business's own site, if it has one, forwards payments alone. */
export async function linkTo(page: 'pay' | 'estimate', token: string): Promise<string> {
  const { data: own } = page === 'pay' ? await db.rpc('pay_link_base') : { data: null }
  return customerLink(own || publicOrigin(), page, token)
}
