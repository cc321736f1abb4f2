/*
 * Checks larger parts of the second patterns page: the photo viewer, photo uploads, the offline
 * notice, a list that loads further entries and a framed document. The tests watch mainly what a
 * person would lose, such as the focus when a button goes away or the photo in view when the
 * window changes. Counters and button names tell the state, so the tests wait for those texts
 * instead of for a fixed time.
 */
import { expect, test } from './fixtures.ts'

test.beforeEach(async ({ page }) => {
  await page.goto('/patterns/more.html')
})

test('photos open over the whole screen and are turned by keyboard, button and swipe', async ({ page }) => {
  const tile = page.getByRole('button', { name: 'Driver’s side', exact: true })
  const viewer = page.getByRole('dialog', { name: 'Photos' })
  await tile.click()
  // The viewer opens at the photo that was tapped, not at the first.
  await expect(viewer.getByRole('status')).toHaveText('2 of 5')
  await page.keyboard.press('ArrowRight')
  await expect(viewer.getByRole('status')).toHaveText('3 of 5')
  await viewer.getByRole('button', { name: 'Next photo' }).click()
  await viewer.getByRole('button', { name: 'Next photo' }).click()
  await expect(viewer.getByRole('status')).toHaveText('5 of 5')
  // The last photo leaves the focus where the keys are heard.
  await page.keyboard.press('ArrowLeft')
  await expect(viewer.getByRole('status')).toHaveText('4 of 5')

  // Stands in for a swipe: the strip moves by its own width, one photo back, and the counter has
  // to follow from the scrolling alone.
  await viewer.getByRole('list').evaluate((strip) => strip.scrollBy({ left: -strip.clientWidth, behavior: 'smooth' }))
  await expect(viewer.getByRole('status')).toHaveText('3 of 5')
  // A new width moves every photo in the strip, so the scroll position has to be put right for
  // photo 3 to stay.
  await page.setViewportSize({ width: 500, height: 800 })
  await expect(viewer.getByRole('img', { name: 'Photo 3' })).toBeInViewport({ ratio: 0.9 })

  await page.keyboard.press('Escape')
  await expect(viewer).toHaveCount(0)
  await expect(tile).toBeFocused()
})

test('a photo that failed is sent again with a tap, and a new one shows at once', async ({ page }) => {
  const photos = page.getByRole('list', { name: 'Before photos' })
  await photos.getByRole('button', { name: /Photo 5, Failed/ }).click()
  await expect(photos.getByRole('button', { name: 'Photo 5, Uploading…' })).toBeVisible()
  // The exact name matters: while it is being sent the button has a suffix, so the bare name means
  // that the upload is done.
  await expect(photos.getByRole('button', { name: 'Photo 5', exact: true })).toBeVisible()

  const file = {
    name: 'a.svg',
    mimeType: 'image/svg+xml',
    buffer: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>'),
  }
  const input = page.getByRole('list', { name: 'Before photos' }).getByLabel('Add photo')
  await input.setInputFiles([file])
  await input.setInputFiles([file])
  await expect(photos.getByRole('button', { name: 'Photo 7', exact: true })).toBeVisible()
  await photos.getByRole('button', { name: 'Remove Photo 6' }).press('Enter')
  await expect(page.getByRole('status').getByText('Photo 6 removed')).toBeAttached()
  // The next photo has the same button.
  await page.keyboard.press('Enter')
  await expect(photos.getByRole('button', { name: 'Photo 7', exact: true })).toHaveCount(0)
  // Photos are numbered by place: later ones move up after a removal, so there is a Photo 6
  // although Photo 6 was removed.
  await expect(photos.getByRole('button', { name: 'Photo 6', exact: true })).toBeVisible()
})

test('the page says so when the connection is gone', async ({ page, context }) => {
  const notice = page.getByText('You are offline.')
  await expect(notice).toHaveCount(0)
  // This cuts the network for the whole browser context, and the page must notice without a
  // reload.
  await context.setOffline(true)
  await expect(notice).toBeVisible()
  await context.setOffline(false)
  await expect(notice).toHaveCount(0)
})

test('the last page of a list keeps the place of the keyboard', async ({ page }) => {
  const more = page.getByRole('button', { name: 'Show more' })
  await more.press('Enter')
  await expect(page.getByText('6 of 8 people')).toBeVisible()
  // As long as there is more, the button stays and keeps the focus. The second press shows the
  // last people and takes the button away, so the focus goes to the text that replaces it.
  await expect(more).toBeFocused()
  await more.press('Enter')
  await expect(page.getByText('All 8 people')).toBeFocused()
})

test('a document runs no script and is as high as its content', async ({ page }) => {
  const frame = page.locator('#pt-invoice')
  await frame.evaluate((element) => {
    // Tries two ways to run code, a handler on an image that fails to load and a script element.
    // Either would change the title of the page around it.
    const page = '<p style="height: 1500px">Terms</p><img src="x" onerror="parent.document.title = \'taken\'">'
    ;(element as HTMLIFrameElement).srcdoc = `${page}<script>parent.document.title = 'taken'</script>`
  })
  await expect(page.frameLocator('#pt-invoice').getByText('Terms')).toBeVisible()
  // The paragraph alone is 1500 pixels high, so the frame must grow beyond that. The title is
  // looked at last, when the content has been loaded and measured.
  await expect.poll(() => frame.evaluate((element) => element.clientHeight)).toBeGreaterThan(1500)
  await expect(page).toHaveTitle('More patterns')
})
