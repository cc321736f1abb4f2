/*
 * Checks which buttons jobActions offers, status by status. Each row of the table names a button
 * and a string with one sign for each status, and the helper builds the same kind of string from
 * real calls. Jobs in the field and in the shop, three roles with their default permissions and
 * the ways of texting are varied from row to row.
 */
import { describe, expect, it } from 'vitest'
import { STATUSES } from '../../shared/rules/jobs/job-status.ts'
import { DEFAULTS, techFlags } from '../../shared/rules/settings/permissions.ts'
import { jobActions } from './actions.ts'

/**
 * Both types are taken from jobActions itself, so a button renamed there makes the table fail the
 * type check.
 */
type Action = keyof ReturnType<typeof jobActions>
type Job = Parameters<typeof jobActions>[0]

/**
 * Only the label and the amount are filled in; the cast stands in for the other fields of a
 * payment.
 */
const paid = (amount: number) => ({ label: 'Balance', amount }) as Job['payments'][number]
/**
 * With 50 paid of 200 there is something to collect and something to refund. Rows that pay 200, or
 * 50 and then −50, take away one or the other.
 */
const job = { droppedOffAt: null, pickedUpAt: null, total: 200, payments: [paid(50)], tookMoney: true }
const field = { ...job, locationType: 'field' } as const
const shop = { ...job, locationType: 'shop' } as const
const texts = { arrive: true, fromBusiness: true }
/**
 * The rows below rely on these defaults: a technician may collect but not edit, a contractor may
 * not collect either, and an owner may edit and refund.
 */
const technician = techFlags(DEFAULTS, 'Technician')
const contractor = techFlags(DEFAULTS, 'Contractor')
const everything = techFlags(DEFAULTS, 'Owner')

/** In which statuses each button stands: Quote, Confirmed, In Progress, Completed, Cancelled. */
const where = (action: Action, job: Omit<Job, 'status'>, rights = everything, who = texts) =>
  STATUSES.map((status) => (jobActions({ ...job, status }, rights, who)[action] ? '●' : '–')).join('')

// To read a row: collect with "––●●–" is absent for Quote and Confirmed, stands for In Progress
// and Completed, and is absent again for Cancelled.
describe('buttons by status', () => {
  it.each<[Action, string, Omit<Job, 'status'>, typeof everything, Partial<typeof texts>?]>([
    ['onMyWay', '●●●●●', field, contractor],
    ['onMyWay', '–––––', field, contractor, { arrive: false }],
    ['onMyWay', '–––––', shop, contractor],
    ['droppedOff', '●●●●–', shop, contractor],
    ['droppedOff', '–––––', { ...shop, droppedOffAt: '2026-01-05T13:00:00Z' }, contractor],
    ['droppedOff', '–––––', field, contractor],
    ['pickedUp', '●●●●–', shop, contractor],
    ['textReady', '–––●–', shop, contractor],
    ['textReady', '–––––', shop, contractor, { fromBusiness: false }],
    ['textReady', '–––––', { ...shop, pickedUpAt: '2026-01-05T13:00:00Z' }, contractor],
    ['schedule', '●––––', field, everything],
    ['schedule', '–––––', field, technician],
    ['waitsForOffice', '●––––', field, technician],
    ['waitsForOffice', '–––––', field, everything],
    ['start', '–●–––', field, contractor],
    ['complete', '––●––', field, contractor],
    ['collect', '––●●–', field, technician],
    ['collect', '–––––', field, contractor],
    ['collect', '–––––', { ...field, payments: [paid(200)] }, technician],
    ['cancel', '●●–––', field, everything],
    ['cancel', '–––––', field, technician],
    ['edit', '●●●●●', field, everything],
    ['requestAdjustment', '●●●●●', field, technician],
    ['sendInvoice', '●●●●●', field, everything],
    ['sendInvoice', '–––––', field, technician],
    ['refund', '●●●●●', field, everything],
    ['refund', '–––––', { ...field, tookMoney: false }, everything],
    ['refund', '–––––', { ...field, payments: [paid(50), paid(-50)] }, everything],
  ])('%s %s', (action, expected, job, rights, who) => {
    // A row's own texts are laid over the defaults, so { arrive: false } still leaves fromBusiness
    // true.
    expect(where(action, job, rights, { ...texts, ...who })).toBe(expected)
  })
})

// Cancel stands only for Quote and Confirmed, so it would be false here if the raw status were
// compared without normalizeStatus.
it('a job that still says "Pending" is a quote', () => {
  expect(jobActions({ ...field, status: 'Pending' }, everything, texts).cancel).toBe(true)
})
