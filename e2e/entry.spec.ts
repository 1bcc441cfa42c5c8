import type { Page } from '@playwright/test'
import { linkIn, readMessage } from './support/outbox'
import type { Platform } from './support/platform'
import { expect, type Person, test } from './support/test'

test.use({ platformOptions: { seed: 'checks' } })
// Doors are asked again every few seconds, and several people come and go.
test.setTimeout(90_000)
test.beforeEach(({ platform }) => platform.reset())

/** The link that Rita found in her mail, and the event that it leads to. */
async function readPersonalLink(platform: Platform) {
  const link = linkIn(await readMessage(platform, 'rita@example.com'), '/Viewer')
  const { searchParams } = new URL(link)
  const [eventId, token] = ['webinarId', 'r'].map((name) => searchParams.get(name) ?? '')
  return { link, eventId: eventId ?? '', token: token ?? '' }
}

async function changeEvent(platform: Platform, id: string, change: object) {
  const { token } = await platform.signIn()
  await platform.call('PUT', `/api/entities/scheduled-meeting/${id}`, change, token)
}

const button = (page: Page, name: string) => page.getByRole('button', { name })
const follows = (page: Page, name: string) => page.getByRole('link', { name }).click()
const people = (page: Page) => page.getByRole('list', { name: 'People' }).getByRole('listitem')

async function openEvent({ page: host }: Person, eventId: string): Promise<Page> {
  await host.goto(`/Viewer?room=show&webinarId=${eventId}`)
  await host.getByRole('textbox', { name: 'Your name' }).fill('Hana')
  await button(host, 'Join').click()
  await button(host, 'Start the webinar').click()
  await expect(host.getByRole('heading', { name: 'You are in' })).toBeVisible()
  return host
}

async function follow({ page }: Person, link: string): Promise<Page> {
  await page.goto(link)
  return page
}

async function join(page: Page) {
  await button(page, 'Join').click()
  await expect(page.getByRole('heading', { name: 'You are in' })).toBeVisible({ timeout: 15_000 })
}

test('who comes too early gets in when the event opens, and back in after leaving', async ({
  person,
  platform,
}) => {
  const { link, eventId, token } = await readPersonalLink(platform)
  await changeEvent(platform, eventId, { status: 'draft' })
  const rita = await follow(await person('Rita'), link)
  const name = rita.getByRole('textbox', { name: 'Your name' })

  await test.step('the page waits until the host publishes the event, then until it starts', async () => {
    await expect(rita.getByText('This event has not been published yet.')).toBeVisible()
    await expect(rita).toHaveTitle('Product tour')
    await changeEvent(platform, eventId, { status: 'scheduled' })
    await rita.evaluate(() => window.dispatchEvent(new Event('visibilitychange')))
    await expect(name).toHaveValue('Rita')
    await name.fill('Rita B.')
    await button(rita, 'Join').click()
    await expect(rita.getByText('The host has not started this room yet.')).toBeVisible()
  })

  const host = await openEvent(await person('Hana', { signedIn: true }), eventId)
  await expect(people(host)).toHaveText(['Hana', 'Rita B.'], { timeout: 15_000 })

  await test.step('she leaves, and comes back to the same seat under the same name', async () => {
    await button(rita, 'Leave').click()
    await expect(rita.getByRole('heading', { name: 'You left the meeting' })).toBeVisible()
    expect(rita.url()).not.toContain(token)
    await expect(people(host)).toHaveText(['Hana'])
    await follows(rita, 'Rejoin session')
    await expect(name).toHaveValue('Rita B.')
    await join(rita)
    await expect(people(host)).toHaveText(['Hana', 'Rita B.'])
  })

  await test.step('after the end there is no way back, and the link leads to the replay', async () => {
    const { token: hostToken } = await platform.signIn()
    await platform.call('POST', '/api/agora/force-end-meeting/show', {}, hostToken)
    await expect(rita.getByRole('heading', { name: 'The host ended this' })).toBeVisible()
    await expect(rita.getByText('Rejoin session')).toHaveCount(0)
    await changeEvent(platform, eventId, { status: 'completed' })
    await rita.goto(link)
    await rita.waitForURL(`**/PostEventReplay?webinar_id=${eventId}`)
  })
})

test('a personal link is one seat, which moves to the device that its owner wants', async ({
  person,
  platform,
}) => {
  const { link, eventId, token } = await readPersonalLink(platform)
  const host = await openEvent(await person('Hana', { signedIn: true }), eventId)
  const laptop = await follow(await person('Rita'), link)
  await join(laptop)

  const phone = await follow(await person('Rita'), link)
  await button(phone, 'Join').click()
  await expect(phone.getByRole('heading', { name: 'This seat is in use on another device' })).toBeVisible()
  expect(phone.url()).not.toContain(token)
  await follows(phone, 'Use it here')
  await join(phone)

  await expect(laptop.getByRole('heading', { name: 'You moved to another device' })).toBeVisible()
  await button(laptop, 'Switch back').click()
  await join(laptop)
  await expect(phone.getByRole('heading', { name: 'You moved to another device' })).toBeVisible()
  await expect(people(host)).toHaveText(['Hana', 'Rita'])

  const stranger = await follow(await person('Sid'), `/Viewer?room=show&webinarId=${eventId}`)
  await stranger.getByRole('textbox', { name: 'Your name' }).fill('Sid')
  await button(stranger, 'Join').click()
  await follows(stranger, 'Register for this webinar')
  await stranger.waitForURL(`**/Register?webinar_id=${eventId}`)
})
