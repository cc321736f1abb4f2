import { db } from '../../shared/business/backend.ts'
import { customerName } from '../../shared/business/customers.ts'
import { askAgain } from '../../shared/platform/ask-again.ts'
import type { Row } from '../../shared/platform/database.ts'
import { latest } from '../../shared/platform/latest.ts'
import { messageOf, readAll, rowsOf } from '../../shared/platform/rows.ts'
import { toE164 } from '../../shared/rules/values/phone.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { readAgain } from '../core/views.ts'

/** Who can get a campaign, and the campaigns sent last. Who does get it, the server decides: backend/functions/send-campaign.ts. */

const MOST_CAMPAIGNS = 50

export interface Recipient {
  id: string
  name: string
  phone: string | null
  email: string | null
  stage: string | null
}

type Campaign = Pick<
  Row<'sms_campaigns'>,
  'id' | 'created_at' | 'category' | 'body' | 'recipient_count' | 'sent_count' | 'status'
>

/** Null for what is on its way or could not be read. */
export const lists = {
  recipients: null as readonly Recipient[] | null,
  /** How many agreed, but have no number that can be texted. */
  unreachable: 0,
  campaigns: null as readonly Campaign[] | null,
  isLoading: false,
}

const ask = latest()
let hasFailed = false

export async function loadLists(): Promise<void> {
  const isCurrent = ask()
  lists.isLoading = true
  const [recipients, campaigns] = await Promise.allSettled([readRecipients(), readCampaigns()])
  if (!isCurrent()) return
  lists.isLoading = false
  if (recipients.status === 'fulfilled') {
    lists.recipients = recipients.value.filter(({ phone }) => toE164(phone))
    lists.unreachable = recipients.value.length - lists.recipients.length
  }
  if (campaigns.status === 'fulfilled') lists.campaigns = campaigns.value
  const failed = [recipients, campaigns].find((read) => read.status === 'rejected')
  if (failed) {
    if (!hasFailed) showToast(`Could not load campaigns: ${messageOf(failed.reason)}`, 'error')
    askAgain(failed.reason, readAgain)
  }
  hasFailed = failed !== undefined
}

/** Consent is read anew each time: customers give it and take it back without this page. */
async function readRecipients(): Promise<Recipient[]> {
  const agreed = await readAll((from, to) =>
    db
      .from('customers')
      .select('id, full_name, business_name, phone, email, stage')
      .eq('sms_marketing_opt_in', true)
      .order('full_name')
      .order('id')
      .range(from, to),
  )
  return agreed.map((customer) => ({ ...customer, name: customerName(customer) }))
}

async function readCampaigns(): Promise<Campaign[]> {
  const newest = db
    .from('sms_campaigns')
    .select('id, created_at, category, body, recipient_count, sent_count, status')
    .order('created_at', { ascending: false })
    .limit(MOST_CAMPAIGNS)
  return rowsOf(await newest)
}
