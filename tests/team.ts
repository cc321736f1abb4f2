import type { Page } from '@playwright/test'
import { expect, fillSignIn, signIn } from './fixtures.ts'

/** Ways through the Team app that several journeys take. */

export const PHONE = { width: 390, height: 844 }

export async function openTeamApp(page: Page, person = 'tech'): Promise<void> {
  await page.setViewportSize(PHONE)
  await signIn(page, person)
  await expect(page.locator('#today-jobs-list')).toBeVisible()
}

/** Where the person has almost every right. That business is in Los Angeles. */
export async function openTeamAppAtHarbor(page: Page): Promise<void> {
  await page.setViewportSize(PHONE)
  await page.goto('/technician/?b=harbor')
  await fillSignIn(page, 'both')
  await expect(page.locator('#today-jobs-list')).toBeVisible()
}

export const jobCard = (page: Page, customer: string) => page.getByRole('button').filter({ hasText: customer }).first()

export async function goTo(page: Page, view: string): Promise<void> {
  await page.locator('#shell-section-btn').click()
  await page.getByRole('menuitem', { name: view }).click()
}

/** What stands in the side menu. */
export async function goToOwn(page: Page, view: 'My pay' | 'My profile'): Promise<void> {
  await page.getByRole('button', { name: 'Open menu' }).click()
  await page.getByRole('button', { name: view }).click()
}

export const jobPage = (page: Page) => page.getByRole('dialog', { name: /^Job/ })

/** The inspection that comes before the job that is open, with a mark being made. */
export async function openInspection(page: Page): Promise<void> {
  await jobPage(page).getByRole('button', { name: 'Start Job' }).click()
  await page.getByRole('img', { name: /^Vehicle diagram/ }).click()
  await expect(page.getByRole('button', { name: 'Save mark' })).toBeVisible()
}
