import type { Page } from '@playwright/test'
import { codeIn, linkIn, readMessage } from './support/outbox'
import { expect, test } from './support/test'

test.use({ seed: 'checks', settings: { STUDIO_SIGNUP_DISABLED: '' } })

const PASSWORD = 'Ready-for-the-stage-9'

async function fillPasswordAndConsent(page: Page) {
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.getByLabel('Confirm Password').fill(PASSWORD)
  await page.getByRole('checkbox', { name: 'I am 18 or older.' }).check()
  await page.getByRole('checkbox', { name: /I accept/ }).check()
}

test('where sign-up is open, a new host comes in; the second time they are sent to the sign-in', async ({
  page,
  person,
  baseURL,
}) => {
  const signUp = async (visitor: Page) => {
    await visitor.goto('/Login?returnTo=/Members')
    await visitor.getByRole('link', { name: 'Create one' }).click()
    await visitor.getByLabel('Full name').fill('Grace Hopper')
    await visitor.getByLabel('Email').fill('grace@example.com')
    await fillPasswordAndConsent(visitor)
    await visitor.getByRole('button', { name: 'Create account' }).click()
  }
  await signUp(page)
  await expect(page).toHaveURL('/Members')

  const { page: stranger } = await person('Grace')
  await signUp(stranger)
  await expect(stranger.getByRole('heading', { name: 'You already have an account' })).toBeVisible()
  await stranger.getByRole('link', { name: 'Go to Sign In' }).click()
  await expect(stranger.getByLabel('Email')).toHaveValue('grace@example.com')
  await stranger.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await stranger.getByRole('button', { name: 'Sign In' }).click()
  await expect(stranger).toHaveURL(`${baseURL}/Members`)
})

test('an invited person without an account makes one on the way into the team', async ({
  page,
  platform,
}) => {
  await page.goto(linkIn(await readMessage(platform, 'ines@example.com'), '/invite/'))
  await page.getByRole('link', { name: 'Accept & Create Account' }).click()
  await expect(page.getByText('ines@example.com')).toBeVisible()
  await page.getByLabel('Full name').fill('Ines Invited')
  await fillPasswordAndConsent(page)
  await page.getByRole('button', { name: 'Create account' }).click()
  await expect(page).toHaveURL('/Dashboard')
  const member = await page.evaluate(async () => {
    const token = localStorage.getItem('halvo.session.token')
    return (await fetch('/api/team/me', { headers: { Authorization: `Bearer ${token}` } })).json()
  })
  expect(member).toMatchObject({ data: { role: 'cohost' } })
})

test('somebody who was invited before they signed up confirms their address, and runs the room', async ({
  page,
  platform,
}) => {
  const { token } = await platform.signIn()
  const { data: rooms } = await platform.call<{ data: { id: string; roomId: string }[] }>(
    'GET',
    '/api/rooms',
    undefined,
    token,
  )
  const demo = rooms.find(({ roomId }) => roomId === 'demo')
  await platform.call('POST', `/api/rooms/${demo?.id}/cohost-invites`, { email: 'ivy@example.com' }, token)

  await page.goto(linkIn(await readMessage(platform, 'ivy@example.com'), '/SignUp'))
  await page.getByLabel('Full name').fill('Ivy Invited')
  await fillPasswordAndConsent(page)
  await page.getByRole('button', { name: 'Create account' }).click()
  await expect(page.getByText(/^You are invited as ivy@example.com/)).toBeVisible()
  await page.getByRole('button', { name: 'Email me a code' }).click()
  await page
    .getByLabel('6-Digit Code')
    .fill(codeIn(await readMessage(platform, 'ivy@example.com', 'Your code is')))
  await page.keyboard.press('Enter')
  await expect(page.getByText('Your email address is confirmed.')).toBeVisible()
  await expect(page.getByLabel('6-Digit Code')).toHaveCount(0)
  await page.getByRole('button', { name: /^(Join|Start)/ }).click()
  await expect(page.getByRole('button', { name: 'Leave' })).toBeVisible()
})

test('an agency sets up its accounts itself, so its own site offers no sign-up', async ({
  page,
  platform,
}) => {
  const site = `http://brand.example.com:${platform.port}`
  await page.goto(`${site}/SignUp`)
  await expect(page).toHaveURL(`${site}/Login`)
  await expect(page.getByText('Northlight Live').first()).toBeVisible()
  await expect(page.getByRole('link', { name: 'Create one' })).toHaveCount(0)
})
