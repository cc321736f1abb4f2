/*
 * Reads and saves the one row of credentials that a business has in `app.business_secrets`. A save
 * starts from what is stored, so callers name only what changes.
 */
import type { Database } from './rows.ts'

/** Credentials of outside services. They are used here and never answered; of a key people see the last characters. */
export interface Secrets {
  square_access_token: string | null
  square_location_name: string | null
  twilio_account_sid: string | null
  twilio_auth_token: string | null
  resend_api_key: string | null
}

/**
 * The order fixes which placeholder each value gets, `$2` to `$6`; another column needs another
 * placeholder in both lists below.
 */
const COLUMNS = [
  'square_access_token',
  'square_location_name',
  'twilio_account_sid',
  'twilio_auth_token',
  'resend_api_key',
] as const satisfies (keyof Secrets)[]

export async function secretsOf(db: Database, business: string): Promise<Partial<Secrets>> {
  const { rows } = await db.query<Secrets>('select * from app.business_secrets where business_id = $1', [business])
  return rows[0] ?? {}
}

/**
 * A column left out of `changed` keeps its value; one given as null or undefined is cleared.
 */
export async function saveSecrets(db: Database, business: string, changed: Partial<Secrets>): Promise<void> {
  const all = { ...(await secretsOf(db, business)), ...changed }
  await db.query(
    `insert into app.business_secrets (business_id, ${COLUMNS.join(', ')}) values ($1, $2, $3, $4, $5, $6)
      on conflict (business_id) do update set (${COLUMNS.join(', ')}) = ($2, $3, $4, $5, $6)`,
    [business, ...COLUMNS.map((column) => all[column] ?? null)],
  )
}

export const hintOf = (secret: string | null | undefined) => (secret ? `…${secret.slice(-4)}` : '')
