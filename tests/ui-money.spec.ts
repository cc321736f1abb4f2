/*
 * Checks that an invoice can change while somebody is using it: what is typed survives, and long
 * terms unfold. The buttons of the page switch the state of the invoice in `#pt-phone`; the second
 * test also looks at the one inside the `#pt-paper` frame.
 */
import { expect, test } from './fixtures.ts'

test.beforeEach(async ({ page }) => {
  await page.goto('/patterns/money.html')
})

test('an invoice changes around the card that is being typed', async ({ page }) => {
  const invoice = page.locator('#pt-phone')
  const card = invoice.getByRole('textbox', { name: 'Card number' })
  await card.fill('4111 1111')
  await page.getByRole('button', { name: 'Deposit paid' }).click()
  await expect(invoice.getByText('−$74.00')).toBeVisible()
  await expect(card).toHaveValue('4111 1111')
  await page.getByRole('button', { name: 'Paid', exact: true }).click()
  await expect(invoice.getByText('PAID', { exact: true })).toBeVisible()
  // The card field is hidden, yet what was typed must be there again when the invoice goes back to
  // unpaid.
  await expect(card).toBeHidden()
  await page.getByRole('button', { name: 'Unpaid' }).click()
  await expect(card).toHaveValue('4111 1111')
})

test('an invoice shows initials for a missing logo, and all its terms on request', async ({ page }) => {
  const paper = page.frameLocator('#pt-paper')
  // The same checks run for the invoice in the page and the one in a frame.
  for (const invoice of [page.locator('#pt-phone'), paper.locator('body')]) {
    await expect(invoice.getByText('S&', { exact: true })).toBeVisible()
    const terms = invoice.getByText(/^Payment is due/)
    const height = async () => (await terms.boundingBox())!.height
    await terms.scrollIntoViewIfNeeded()
    const before = await height()
    await invoice.getByText('Full terms').click()
    await expect(invoice.getByText('Show less')).toBeVisible()
    expect(await height()).toBeGreaterThan(before)
    // The line that closes the invoice differs between the two, and must be wholly in view even
    // with the terms unfolded.
    await expect(invoice.getByText(/^(Thank you|Shine & Co ·)/)).toBeInViewport({ ratio: 1 })
  }
})
