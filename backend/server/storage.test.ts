/*
 * Checks file storage from the outside, through signed-in clients and plain `fetch` calls against
 * a test server. One server and two clients of the business 'demo' are opened once and shared, so
 * files that a test uploads stay for the tests after it. The groups cover private files behind
 * signed links, the difference between an ended session and a missing right, and public files with
 * their limits on path and size.
 */
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import { isSessionOver } from '../../src/shared/platform/session-end.ts'
import { EMPLOYEE, JOB } from '../seed/ids.ts'
import { type Client, type TestServer, testServer } from './test-server.ts'

let server: TestServer
let owner: Client
let contractor: Client
/**
 * Storage goes by the declared type; the bytes are there to be compared after the download.
 */
const photo = new Blob([new Uint8Array([255, 216, 255, 0, 13, 10])], { type: 'image/jpeg' })
const inspection = `demo/${JOB.todayConfirmed}/before/1700000000000-abcde.jpg`

beforeAll(async () => {
  server = await testServer('test')
  owner = await server.signIn('owner', 'demo')
  contractor = await server.signIn('contractor', 'demo')
})
afterAll(() => server.close())
// One test moves the clock, and the shared sessions would look expired to the tests after it.
afterEach(() => vi.useRealTimers())

describe('a private photo', () => {
  it('opens by a signed link only, which only people who may see it get', async () => {
    const bucket = owner.storage.from('inspection-photos')
    expect((await bucket.upload(inspection, photo)).error).toBeNull()
    // A second upload to the same path is refused and does not replace the first.
    expect((await bucket.upload(inspection, photo)).error).toMatchObject({ message: 'The resource already exists' })

    const { data } = await bucket.createSignedUrl(inspection, 3600)
    const answer = await fetch(data!.signedUrl)
    expect(answer.headers.get('content-type')).toBe('image/jpeg')
    expect(await answer.arrayBuffer()).toEqual(await photo.arrayBuffer())

    // A missing file spoils only its own entry, not the whole list.
    const several = await bucket.createSignedUrls([inspection, 'demo/none.jpg'], 3600)
    expect(several.data?.map((link) => link.error)).toEqual([null, 'Object not found'])

    // None of these may open the file: the public address of a private bucket, a link without its
    // token, a token used for another path, and the direct address without a sign-in.
    for (const address of [
      bucket.getPublicUrl(inspection).data.publicUrl,
      data!.signedUrl.replace(/token=.*/, ''),
      data!.signedUrl.replace('abcde', 'other'),
      `${server.origin}/storage/v1/object/inspection-photos/${inspection}`,
    ])
      expect((await fetch(address)).ok).toBe(false)

    // Somebody of the same business without the right, somebody not signed in, and the owner of
    // another business. Each is refused both reading and adding.
    for (const client of [contractor, server.client('demo'), await server.signIn('harbor.owner', 'harbor')]) {
      const other = client.storage.from('inspection-photos')
      expect((await other.createSignedUrl(inspection, 3600)).error).not.toBeNull()
      expect((await other.upload(inspection.replace('abcde', 'mine0'), photo)).error).not.toBeNull()
    }
  })

  it('of a message belongs to its sender', async () => {
    // The third part of the path names the sender, and an upload under somebody else's id is
    // refused.
    const path = (sender: string) => `demo/team/${sender}/${crypto.randomUUID()}.jpg`
    const bucket = contractor.storage.from('message-photos')
    const mine = path(EMPLOYEE.contractor)
    expect((await bucket.upload(path(EMPLOYEE.tech), photo)).error).not.toBeNull()
    expect((await bucket.upload(mine, photo)).error).toBeNull()

    const tech = await server.signIn('tech', 'demo')
    const seen = async () => (await tech.storage.from('message-photos').createSignedUrl(mine, 60)).error === null
    expect(await seen()).toBe(false)
    const sent = await contractor.rpc('team_send', { p_to: EMPLOYEE.tech, p_body: '', p_media: mine })
    expect(sent.error).toBeNull()
    // The recipient may read the photo only once a message to them carries its path; the upload
    // alone gives no right.
    expect(await seen()).toBe(true)
  })
})

it('tells an ended session from a missing right, though both are answered with 400', async () => {
  const { session } = (await contractor.auth.getSession()).data
  const upload = () =>
    fetch(`${server.origin}/storage/v1/object/catalog-photos/demo/mine.jpg`, {
      method: 'POST',
      headers: { authorization: `Bearer ${session!.access_token}` },
      body: photo,
    })
  // The session is still good here; the contractor just may not add to the catalogue.
  expect(await isSessionOver(await upload())).toBe(false)
  // Moves the clock one second past an hour, so the access token has run out. Only `Date` is
  // faked, because the request itself still needs real timers.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_601_000 })
  const expired = await upload()
  expect(expired.status).toBe(400)
  expect(await isSessionOver(expired)).toBe(true)
})

describe('a public photo', () => {
  it('opens for everybody and is kept by the Owner', async () => {
    const bucket = owner.storage.from('catalog-photos')
    expect((await bucket.upload('demo/wash.jpg', photo)).error).toBeNull()
    expect((await fetch(bucket.getPublicUrl('demo/wash.jpg').data.publicUrl)).status).toBe(200)
    // Removing without the right gives no error but an empty list of removed files, so the next
    // step can still remove the photo.
    expect((await contractor.storage.from('catalog-photos').remove(['demo/wash.jpg'])).data).toEqual([])
    expect((await bucket.remove(['demo/wash.jpg'])).data).toHaveLength(1)
    expect((await fetch(bucket.getPublicUrl('demo/wash.jpg').data.publicUrl)).status).toBe(400)
  })

  it.each([
    ['another business', 'harbor/x.jpg'],
    ['a path that climbs', 'demo/../harbor/x.jpg'],
    ['an encoded climb', 'demo/..%2F..%2Fx.jpg'],
  ])('is refused for %s', async (_, path) => {
    expect((await owner.storage.from('catalog-photos').upload(path, photo)).error).not.toBeNull()
  })

  it('of more than 10 MB is refused', async () => {
    // One byte more than the limit allows.
    const large = new Blob([new Uint8Array(10 * 1024 * 1024 + 1)], { type: 'image/jpeg' })
    const { error } = await owner.storage.from('catalog-photos').upload('demo/large.jpg', large)
    expect(error).toMatchObject({ message: 'The object exceeded the maximum allowed size' })
  })
})
