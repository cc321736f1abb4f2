import { customerLink } from '../rules/messages/customer-links.ts'
import { publicOrigin } from '../rules/messages/public-origin.ts'
import { db } from './backend.ts'

/** The address of a page for the business's customers, on the business's own site if it has one. */
export async function linkTo(page: 'pay' | 'estimate', token: string): Promise<string> {
  const { data: own } = await db.rpc('pay_link_base')
  return customerLink(own || publicOrigin(), page, token)
}
