/*
 * Covers the way into the app: what the form says when a sign-in fails, and which address a person
 * reaches when it succeeds. Most tests load a page, fill in the form through fillSignIn and read
 * either the alert or the new address. Where the server's answer matters, the token request is
 * intercepted after the page has loaded and before the form is sent.
 */
import { expect, fillSignIn, test } from './fixtures.ts'

test('a wrong password is told and signs nobody in', async ({ page }) => {
  await page.goto('/')
  await fillSignIn(page, 'owner', 'wrong')
  await expect(page.getByRole('alert')).toHaveText('Invalid email or password.')
  // The button must be usable again after a failure, so the person can try once more.
  await expect(page.getByRole('button', { name: 'Sign in' })).toBeEnabled()
})

test('empty fields are refused before anything is sent', async ({ page }) => {
  await page.goto('/app/')
  await page.getByRole('button', { name: 'Sign in' }).click()
  await expect(page.getByRole('alert')).toHaveText('Enter your email and password.')
})

for (const [person, address] of [
  ['owner', '/admin/?b=demo'],
  ['tech', '/technician/?b=demo'],
  ['harbor.owner', '/admin/?b=harbor'],
] as const) {
  test(`${person} lands in ${address}, also when the session is restored`, async ({ page }) => {
    await page.goto('/app/')
    await fillSignIn(page, person)
    await expect(page).toHaveURL(address)
    // The stored session alone has to lead to the same address, and the unrelated x=1 must not be
    // carried over into it.
    await page.goto('/?x=1')
    await expect(page).toHaveURL(address)
  })
}

test('a person with two businesses chooses once and comes back to the last one', async ({ page }) => {
  await page.goto('/app/')
  await fillSignIn(page, 'both')
  await expect(page.getByRole('heading', { name: 'Choose a business' })).toBeFocused()
  await expect(page.getByRole('button', { name: 'Forgot password?' })).toBeHidden()
  await page.getByRole('button', { name: /Harbor Auto Spa/ }).click()
  await expect(page).toHaveURL('/technician/?b=harbor')
  // No choice is made this time; the address has to come from the one made before.
  await page.goto('/app/')
  await expect(page).toHaveURL('/technician/?b=harbor')
})

test('an account without a business is signed out and told whom to ask', async ({ page }) => {
  await page.goto('/app/')
  await fillSignIn(page, 'nobody')
  await expect(page.getByRole('alert')).toHaveText(
    'No active employee profile matches this account. Ask the business owner to add you.',
  )
  // A reload would bring back a session that was still stored, so seeing the form again proves the
  // sign-out.
  await page.reload()
  await expect(page.getByRole('textbox', { name: 'Email' })).toBeVisible()
})

test('somebody who has not confirmed their address is told so', async ({ page }) => {
  await page.goto('/app/')
  const json = { code: 400, error_code: 'email_not_confirmed', msg: 'Email not confirmed' }
  // The answer is made up here, so the wording can be tested without an account in that state.
  await page.route('**/auth/v1/token**', (route) => route.fulfill({ status: 400, json }))
  await fillSignIn(page, 'owner')
  await expect(page.getByRole('alert')).toHaveText(/^Confirm your email address first/)
})

for (const address of ['/app/', '/admin/?b=demo', '/technician/?b=demo']) {
  test(`no connection is told apart from a wrong password at ${address}`, async ({ page }) => {
    await page.goto(address)
    await page.route('**/auth/v1/token**', (route) => route.abort())
    await fillSignIn(page, 'owner')
    await expect(page.getByRole('alert')).toHaveText('Could not sign in. Check your connection and try again.', {
      timeout: 15_000,
    })
  })
}

test('a reset link is asked for without telling whether the account exists', async ({ page, local }) => {
  await page.goto('/app/')
  await page.getByRole('textbox', { name: 'Email' }).fill('tech@example.com')
  await page.getByRole('button', { name: 'Forgot password?' }).click()
  const email = page.locator('#fp-email')
  await expect(email).toHaveValue('tech@example.com')
  // Browsers accept an address without a dot after the @ in an email field, so this refusal has to
  // come from the app's own check.
  await email.fill('tech@example')
  await email.press('Enter')
  await expect(page.getByRole('status')).toHaveText('Enter a valid email address.')

  for (const address of ['tech@example.com', 'stranger@example.com']) {
    await email.fill(address)
    await email.press('Enter')
    await expect(page.getByRole('status')).toContainText(`If an account exists for ${address}, a reset link`)
  }
  // Both addresses got the same reply on the page; the difference shows here alone, where the
  // stranger has no mail and the known address exactly one.
  const sent = (await local('outbox?kind=email', undefined, 'GET')) as { to_address: string; body: string }[]
  expect(sent.map((mail) => mail.to_address)).toEqual(['tech@example.com'])
  expect(sent[0]?.body).toContain('/reset-password/')
})
