import { createClient } from '@supabase/supabase-js'
import { expect, it } from 'vitest'
import { backEndFetch } from './back-end-fetch.ts'

const PAGE = { 'Content-Type': 'text/html; charset=utf-8' }

it.each([
  ['a page with status 200', new Response('<title>Welcome to our Wi-Fi</title>', { headers: PAGE })],
  ['an empty page', new Response('', { headers: PAGE })],
  ['a page that refuses', new Response('<h1>403</h1>', { status: 403, headers: PAGE })],
  ['a word that refuses', new Response('Blocked', { status: 403 })],
  // The client library counts these as stored.
  ['a bare 404', new Response(null, { status: 404 })],
  ['a bare 200', new Response(null)],
  ['an empty text', new Response('')],
])('%s is no answer of the back end', async (_, answer) => {
  globalThis.fetch = async () => answer
  const db = createClient('http://localhost', 'key', { global: { fetch: backEndFetch } })
  const { status, error } = await db.from('jobs').update({ status: 'Completed' })
  expect({ status, code: error?.code }).toEqual({ status: 0, code: '' })
})

it('server functions need not name the type of their answer', async () => {
  globalThis.fetch = async () => new Response('{"charged":true}')
  expect(await (await backEndFetch('http://localhost/functions/v1/pay')).json()).toEqual({ charged: true })
})
