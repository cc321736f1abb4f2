/** The sender address of the service, until a deployment names its own. */
export const STANDARD_ADDRESS = 'notifications@tovrena.example.com'

interface SenderSettings {
  name?: string | null
  email?: string | null
  notification_email?: string | null
  resend_from_name?: string | null
  resend_from_email?: string | null
  email_domain_status?: string | null
}

/** From whom customers get their e-mails, and who reads their answers. An own address counts once it is verified. */
export function mailSender(business: SenderSettings, serviceAddress: string) {
  const ownAddress = business.email_domain_status === 'verified' && business.resend_from_email
  return {
    name: (business.resend_from_name || business.name || 'Your business').trim(),
    address: ownAddress || serviceAddress,
    replyTo: business.email || business.notification_email || null,
  }
}
