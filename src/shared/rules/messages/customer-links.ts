/** Addresses of the pages that customers open. The base is the business's own site, or that of the service. */

const TOKEN_NAME = { pay: 'token', estimate: 'token', gift: 't', inspection: 't' } as const

export type CustomerPage = keyof typeof TOKEN_NAME

export function customerLink(base: string, page: CustomerPage, token: string): string {
  return `${base}/${page}/?${TOKEN_NAME[page]}=${encodeURIComponent(token)}`
}
