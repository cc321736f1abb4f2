import type { Page } from '@playwright/test'
import { JOB } from '../../backend/seed/ids.ts'
import { openJob } from '../console.ts'
import { expect } from '../fixtures.ts'
import type { Way, WrittenKind } from './kind.ts'

/** Each way has a job of its own. */
const jobOf = (way: Way) => (way === 'again' ? JOB.nextWeek : JOB.daySix)

async function onJob(page: Page, way: Way): Promise<void> {
  await openJob(page, jobOf(way))
  await expect(page.getByRole('group', { name: 'Job status' })).toBeVisible()
}

const statusOf: WrittenKind['stored'] = async (owner, way) =>
  (await owner.from('jobs').select('status').eq('id', jobOf(way)).single().throwOnError()).data.status

const step = (name: string, status: string, log: string, more?: Partial<WrittenKind>): WrittenKind => ({
  name: `a job that becomes ${name}`,
  open: async (page, way) => {
    await onJob(page, way)
    const button = page.getByRole('group', { name: 'Job status' }).getByRole('button', { name })
    return (await button.getAttribute('aria-pressed')) === 'true' ? null : button
  },
  stored: statusOf,
  expected: status,
  log: [log],
  ...more,
})

export const CONSOLE_JOBS: WrittenKind[] = [
  step('In Progress', 'In Progress', 'Status changed — Scheduled → In Progress'),
  step('Scheduled', 'Confirmed', 'Status changed — In Progress → Scheduled', {
    messages: ['Your appointment is confirmed.'],
    confirm: 'Mark as Scheduled',
  }),
  {
    name: 'the title of a job',
    open: async (page, way) => {
      await onJob(page, way)
      if (await page.getByRole('heading', { name: 'Lake house' }).isVisible()) return null
      await page.locator('.jp-edit-title').click()
      await page.getByLabel('Job title').fill('Lake house')
      return page.locator('.jp-title-editor').getByRole('button', { name: 'Save' })
    },
    stored: async (owner, way) => (await owner.from('jobs').select('title').eq('id', jobOf(way)).single()).data?.title,
    expected: 'Lake house',
    log: ['Title changed — Lake house'],
  },
]
