/*
 * Pairs a readable name with a function that brings a page to one particular sheet, so that a test
 * can run the same check over the whole list. The openers start from a page where the app's
 * navigation is already in reach; those defined here neither load an address nor sign in. They
 * stop at the open sheet and submit nothing.
 */
import type { Page } from '@playwright/test'
import { CUSTOMER, JOB } from '../backend/seed/ids.ts'
import { openConversation, openJob, openLines } from './console.ts'

/** The sheets that most work happens in. New ones join the list. */
export const SHEETS: [name: string, open: (page: Page) => Promise<void>][] = [
  ['job page', (page) => openJob(page, JOB.todayConfirmed)],
  ['customer', openNora],
  ['collect payment', collectPayment],
  ['job with invoices', (page) => openJob(page, JOB.twoInvoices)],
  ['new job', (page) => create(page, 'Quote / Job')],
  ['estimate', openEstimate],
  ['new estimate', (page) => create(page, 'Proposal')],
  ['line items', (page) => openLines(page, JOB.overridden)],
  ['refund', openRefund],
  ['new event', (page) => create(page, 'Event')],
  ['new customer', (page) => create(page, 'Customer')],
  ['conversation', (page) => openConversation(page, CUSTOMER.priya)],
  ['new gift card', (page) => create(page, 'eGift Card')],
  ['gift card', openGiftCard],
  ['new code', openNewCode],
  ['employee', (page) => openPerson(page, 'View profile')],
  ['edit employee', (page) => openPerson(page, 'Edit')],
]

async function openNora(page: Page): Promise<void> {
  // Locators are strict, so a click fails when several buttons match; first() settles which one is
  // meant.
  await page.getByRole('button', { name: 'Customers', exact: true }).first().click()
  await page.getByRole('button', { name: 'Nora Whitfield' }).click()
}

async function openGiftCard(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'eGift Cards' }).click()
  await page.getByRole('button', { name: /^Open Thank you card/ }).click()
}

async function openNewCode(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Discounts', exact: true }).click()
  await page.getByRole('tab', { name: 'Codes' }).click()
  await page.getByRole('button', { name: 'New', exact: true }).click()
}

/**
 * A plain string name matches any part of a label, ignoring case. The text passed as what must
 * therefore fit exactly one item of the menu, or the click fails instead of picking one.
 */
async function create(page: Page, what: string): Promise<void> {
  await page.getByRole('button', { name: 'Create new' }).click()
  await page.getByRole('menuitem', { name: what }).click()
}

async function collectPayment(page: Page): Promise<void> {
  await openJob(page, JOB.travelAndTax)
  await page.getByRole('button', { name: 'Collect Payment' }).click()
  await page.getByRole('radio', { name: 'Check' }).click()
}

async function openEstimate(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Proposals', exact: true }).click()
  await page.getByRole('button', { name: /Ready for the road trip/ }).click()
}

async function openRefund(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Payments', exact: true }).click()
  await page.getByRole('searchbox', { name: 'Search payments' }).fill('victor')
  // The row is found by the id of its job and not by its text, so other payments left by the
  // search for "victor" do not matter. Its first button leads to the view that offers Refund.
  await page.locator(`[data-job-id="${JOB.cardAndGift}"]`).getByRole('button').first().click()
  await page.getByRole('button', { name: 'Refund', exact: true }).click()
}

async function openPerson(page: Page, button: string): Promise<void> {
  await page.getByRole('button', { name: 'Employees', exact: true }).click()
  await page.getByRole('article', { name: 'Theo Grant' }).getByRole('button', { name: button }).click()
}
