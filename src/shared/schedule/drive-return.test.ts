import { beforeEach, expect, it, vi } from 'vitest'
import type { Db } from '../platform/client.ts'
import * as maps from '../platform/maps.ts'
import { record } from './drive-return.ts'

vi.mock('../platform/maps.ts', () => ({ drive: vi.fn() }))

const rpc = vi.fn(async () => ({ error: null as { message: string } | null }))
const db = { rpc } as unknown as Db
const mainShop = { address: '12 Harbor Street', lat: null, lng: null }
const lastJob = { id: 'job', address: '48 Juniper Court', lat: 39.97, lng: -74.18 }

beforeEach(() => {
  vi.clearAllMocks()
  vi.mocked(maps.drive).mockResolvedValue({ minutes: 0, miles: 0.2 })
})

it('measures from the point of the job, else from its address', async () => {
  await record({ db, mainShop, lastJob })
  expect(maps.drive).toHaveBeenLastCalledWith({ lat: 39.97, lng: -74.18 }, '12 Harbor Street')
  expect(rpc).toHaveBeenLastCalledWith('drive_return_add', {
    p_job: 'job',
    p_miles: 0.2,
    p_minutes: 0,
    p_from_lat: 39.97,
    p_from_lng: -74.18,
    p_at: expect.any(String),
  })
  await record({ db, mainShop, lastJob: { ...lastJob, lat: null } })
  expect(maps.drive).toHaveBeenLastCalledWith('48 Juniper Court', '12 Harbor Street')
})

it.each([
  ['there is no main shop', { mainShop: null, lastJob }],
  ['the person had no job in the field', { mainShop, lastJob: null }],
  ['the job is nowhere', { mainShop, lastJob: { id: 'job' } }],
])('records nothing when %s', async (_, places) => {
  await record({ db, ...places })
  expect(maps.drive).not.toHaveBeenCalled()
  expect(rpc).not.toHaveBeenCalled()
})

it('never fails, whatever the services answer', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  vi.mocked(maps.drive).mockResolvedValueOnce(null)
  await record({ db, mainShop, lastJob })
  expect(rpc).not.toHaveBeenCalled()
  rpc.mockResolvedValueOnce({ error: { message: 'Not allowed.' } })
  await record({ db, mainShop, lastJob })
  expect(warn).toHaveBeenCalledWith('[drive-return] not recorded:', 'Not allowed.')
})
