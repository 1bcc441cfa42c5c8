import type { Page } from '@playwright/test'
import { HOST } from './support/platform'
import { expect, test } from './support/test'

/** Signs in on a page that shows the sign-in form. */
async function signIn(page: Page, email: string) {
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(HOST.password)
  await page.getByRole('button', { name: 'Sign In' }).click()
  await expect(page).toHaveURL(/\/Dashboard/)
}

test('a page for members leads to the sign-in, and remembers where somebody wanted to go', async ({
  page,
}) => {
  await page.goto('/Dashboard?tab=elements#x')
  await expect(page).toHaveURL(/\/Login\?/)
  expect(new URL(page.url()).searchParams.get('returnTo')).toBe('/Dashboard?tab=elements#x')
})

test('a session outlives a reload, and a second tab follows a sign-out', async ({ person, platform }) => {
  const { page: first, context, token } = await person('Hana', { signedIn: true })
  await first.goto('/Dashboard')
  await expect(first).toHaveURL(/\/Dashboard$/)
  await first.reload()
  await expect(first).toHaveURL(/\/Dashboard$/)

  const second = await context.newPage()
  await second.goto('/Members')
  await expect(second).toHaveURL(/\/Members$/)

  await platform.call('POST', '/api/auth/clear-token?reason=signed-out', {}, token)
  await first.reload()
  // One tab got the reason from the server and shows it. The other one follows it to the sign-in
  // page.
  for (const page of [first, second]) {
    const isSignedOut = async () =>
      page.url().includes('/Login') || page.getByRole('heading', { name: "You're signed out" }).isVisible()
    await expect.poll(isSignedOut).toBe(true)
  }
})

test('whoever is writing when their session runs out signs in beside the page, and saves what they wrote', async ({
  person,
  platform,
}) => {
  const { page } = await person('Hana', { signedIn: true })
  await page.goto('/UserEvents')
  await page.getByRole('link', { name: 'New Event' }).first().click()
  const title = page.getByLabel('Title')
  await title.fill('Kiln evening')
  await platform.call('POST', '/local/clock', { aheadMs: 70 * 86_400_000 })
  const save = page.getByRole('button', { name: 'Schedule event' })
  // Sent directly, because the page may already know that the session has ended, and cover the
  // button.
  await save.dispatchEvent('click')

  await expect(page.getByRole('dialog', { name: 'Your session has ended' })).toBeVisible()
  await page.evaluate(() => history.back())
  const opening = page.context().waitForEvent('page')
  await page.getByRole('link', { name: 'Sign in' }).click()
  const beside = await opening
  // Back to the day on which the event is still to come.
  await platform.call('POST', '/local/clock', { aheadMs: 0 })
  await signIn(beside, HOST.email)
  await beside.close()

  await page.bringToFront()
  await expect(title).toBeFocused()
  await save.click()
  await expect(page).toHaveURL(/\/UserEvents/)
  await expect(page.getByText('Kiln evening').first()).toBeVisible()
})

test.describe('with a second account', () => {
  test.use({ seed: 'checks' })

  test('a form waits for whoever fills it in while another account is signed in beside it', async ({
    person,
  }) => {
    const { page, context } = await person('Hana', { signedIn: true })
    await page.goto('/UserEvents')
    await page.getByRole('link', { name: 'New Event' }).first().click()
    const title = page.getByLabel('Title')
    await title.fill('Kiln evening')

    const beside = await context.newPage()
    await beside.goto('/Login')
    await signIn(beside, 'other@example.com')
    const cover = page.getByRole('dialog', { name: 'Another account was signed in' })
    await expect(cover).toBeVisible()
    await beside.goto('/Login')
    await signIn(beside, HOST.email)
    await beside.close()

    await page.bringToFront()
    await expect(cover).toBeHidden()
    await expect(title).toBeFocused()
    await page.getByRole('button', { name: 'Schedule event' }).click()
    await expect(page.getByText('Kiln evening').first()).toBeVisible()
  })
})

test('a token that was revoked ends the session once', async ({ person, platform }) => {
  const { page, token } = await person('Hana', { signedIn: true })
  await page.goto('/Dashboard')
  await expect(page).toHaveURL(/\/Dashboard$/)
  // Leaves the page, because an open one would be told at once.
  await page.goto('about:blank')
  await platform.call('POST', '/api/auth/clear-token?reason=signed-out', {}, token)

  let endings = 0
  page.on(
    'request',
    (request) => (endings += request.url().includes('/auth/account-deletion-status') ? 1 : 0),
  )
  await page.goto('/Dashboard')
  await expect(page.getByRole('heading', { name: "You're signed out" })).toBeVisible()
  await page.waitForLoadState('networkidle')
  expect(endings).toBe(1)
  expect(await page.evaluate(() => localStorage.getItem('halvo.session.token'))).toBeNull()
})

test.describe('after a release', () => {
  test.use({ expectedFaults: [/KitPage|dynamically imported module/] })

  for (const { address, loads, what } of [
    { address: '/__kit', loads: 2, what: 'a page whose file is gone loads once more, then says so' },
    { address: '/__kit?recorder=true', loads: 1, what: 'a live page never reloads' },
  ]) {
    test(what, async ({ page }) => {
      await page.route(/\/assets\/KitPage.*\.js/, (route) => route.fulfill({ status: 404 }))
      let documents = 0
      page.on('request', (request) => (documents += request.isNavigationRequest() ? 1 : 0))
      await page.goto(address)
      await expect(page.getByRole('button', { name: /Retry|Reload|Try again/ }).first()).toBeVisible()
      expect(documents).toBe(loads)
    })
  }
})

test('a build of the kit shows every primitive without breaking the content policy', async ({ page }) => {
  await page.goto('/__kit')
  await expect(page.getByRole('heading', { name: 'Buttons' })).toBeVisible()
  await page
    .getByRole('button', { name: 'Light', exact: true })
    .or(page.getByRole('tab', { name: 'Light' }))
    .first()
    .click()
  await expect(page.getByRole('heading', { name: 'Toasts' })).toBeVisible()
})
