import { callManageEmailDomain } from '../../../../shared/business/backend.ts'
import { takeColumns } from '../../../core/settings-row.ts'
import type { Settings } from '../../../core/slots/panes.ts'

/** The address that the business's e-mails come from. The server alone writes it, and every answer says how it stands. */

export interface DnsRecord {
  type: string
  name: string
  value: string
  priority?: number
  status: string
}

export interface SenderStatus {
  mode?: Settings['email_mode']
  domain?: string | null
  status?: Settings['email_domain_status']
  records?: DnsRecord[]
  fromEmail?: string | null
  /** The end of the business's own sending key. */
  keyHint?: string
}

interface SenderCalls {
  add: { domain: string; fromLocal: string }
  verify: object
  remove: object
  connect_own_key: { apiKey: string; fromEmail: string }
  disconnect_own_key: object
}

export async function manageSender<Action extends keyof SenderCalls>(
  action: Action,
  fields: SenderCalls[Action],
): Promise<SenderStatus> {
  const sender: SenderStatus = await callManageEmailDomain(action, fields)
  takeColumns({
    email_mode: sender.mode ?? 'platform',
    email_domain: sender.domain ?? null,
    email_domain_status: sender.status ?? 'not_started',
    email_domain_records: sender.records ?? [],
    resend_from_email: sender.fromEmail ?? null,
  } as Partial<Settings>)
  return sender
}
