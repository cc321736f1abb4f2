import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'

const KEY_BYTES = 32
/** Each try takes 16 MB and some 50 ms. */
const COST = 16_384
const SHORTEST_PASSWORD = 8

/** What is wrong with a password that somebody chose; empty when nothing is. */
export function passwordFault(password: unknown): string {
  const isLongEnough = typeof password === 'string' && password.length >= SHORTEST_PASSWORD
  return isLongEnough ? '' : `The password needs at least ${SHORTEST_PASSWORD} characters.`
}

function derive(password: string, salt: Buffer, cost: number): Promise<Buffer> {
  return new Promise((resolve, reject) =>
    scrypt(password.normalize(), salt, KEY_BYTES, { N: cost }, (error, key) => (error ? reject(error) : resolve(key))),
  )
}

/** What is stored of a password: `scrypt:<salt>:<key>:<cost>`, salt and key in base64. Older ones lack the cost. */
export async function hashPassword(password: string, cost = COST): Promise<string> {
  const salt = randomBytes(16)
  return `scrypt:${salt.toString('base64')}:${(await derive(password, salt, cost)).toString('base64')}:${cost}`
}

export async function passwordMatches(password: string, stored: string | null | undefined): Promise<boolean> {
  const [method, salt, key, cost = COST] = (stored ?? '').split(':')
  if (method !== 'scrypt' || !salt || !key) return false
  const expected = Buffer.from(key, 'base64')
  const given = await derive(password, Buffer.from(salt, 'base64'), Number(cost))
  return expected.length === given.length && timingSafeEqual(expected, given)
}
