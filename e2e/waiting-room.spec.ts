import type { Page } from '@playwright/test'
import { expect, type Person, test } from './support/test'

// Tests of one file share a platform, and there is one room with a waiting room.
test.describe.configure({ mode: 'serial', timeout: 150_000 })
test.use({ platformOptions: { seed: 'checks' } })

const ROOM = 'lobby'

async function knock(page: Page, name: string) {
  await page.goto(`/__room?room=${ROOM}`)
  await page.getByRole('textbox', { name: 'Your name' }).fill(name)
  await page.getByRole('button', { name: 'Enter' }).click()
}

async function hostEnters({ page: host }: Person) {
  await knock(host, 'Hana')
  await expect(host.getByText('In the room', { exact: true })).toBeVisible()
  return host
}

const waitingList = (host: Page) => host.getByRole('region', { name: 'Waiting room' })
const chatOf = (guest: Page) => guest.getByRole('region', { name: 'Chat with the host' })
const linesOf = (guest: Page) => chatOf(guest).getByRole('listitem')
const composerOf = (guest: Page) => guest.getByRole('textbox', { name: 'Message to the host' })

async function answer(host: Page, name: string, words: string) {
  await host.getByRole('textbox', { name: `Write to ${name}` }).fill(words)
  await host.keyboard.press('Enter')
}

test.beforeEach(({ platform }) => platform.reset())

test('a guest comes early, talks with the host through two restarts, and is let in', async ({
  person,
  page: guest,
  platform,
}) => {
  let loads = 0
  await knock(guest, 'Gus')
  guest.on('load', () => (loads += 1))
  await expect(guest.getByText("The host hasn't started this session yet")).toBeVisible()

  const host = await hostEnters(await person('Hana', { signedIn: true }))
  await expect(guest.getByText('The host will let you in soon')).toBeVisible({ timeout: 20_000 })
  await composerOf(guest).fill('I may be early')
  await guest.keyboard.press('Enter')
  await expect(waitingList(host).getByText('Gus: I may be early')).toBeVisible()
  await answer(host, 'Gus', 'Right in time')
  await expect(linesOf(guest)).toHaveText(['I may be early', /Right in time/])

  await test.step('the server starts anew while the guest writes', async () => {
    await composerOf(guest).fill('Shall I share')
    await platform.restart()
    await answer(host, 'Gus', 'We had a hiccup')
    await expect(linesOf(guest)).toHaveText([/early/, /time/, /hiccup/], { timeout: 20_000 })
    await expect(composerOf(guest)).toHaveValue('Shall I share')
    await composerOf(guest).press('Enter')
    await expect(linesOf(guest)).toHaveCount(4)
    await expect(composerOf(guest)).toHaveValue('')
  })

  await test.step('the host opens the page anew', async () => {
    await knock(host, 'Hana')
    await expect(waitingList(host).getByText('Gus: Shall I share')).toBeVisible()
  })

  await host.getByRole('button', { name: 'Admit Gus' }).click()
  await expect(guest.getByText('In the room', { exact: true })).toBeVisible()
  await expect(waitingList(host).getByText('Nobody waits.')).toBeVisible()
  await expect(host.getByRole('region', { name: 'People' }).getByRole('listitem')).toHaveCount(2)
  expect(loads).toBe(0)
})

test('a refused guest reads why, and may ask again', async ({ person, page: guest, platform }) => {
  const host = await hostEnters(await person('Hana', { signedIn: true }))
  await knock(guest, 'Pia')
  await expect(guest.getByText('The host will let you in soon')).toBeVisible()

  await platform.call('POST', '/local/faults', [{ on: 'waiting-room-chat-to-host', code: 'full', times: 1 }])
  await composerOf(guest).fill('Please!')
  await guest.keyboard.press('Enter')
  await expect(guest.getByRole('alert')).toHaveText("That message didn't send. Press send again.")
  await expect(composerOf(guest)).toHaveValue('Please!')

  await host.getByRole('button', { name: 'Deny Pia' }).click()
  await expect(guest.getByRole('heading', { name: "You can't join right now" })).toBeVisible()
  await expect(guest.getByText('We are full today. Please come tomorrow.')).toBeVisible()
  await expect(waitingList(host).getByText('Nobody waits.')).toBeVisible()

  await guest.getByRole('button', { name: 'Ask to join again' }).click()
  await expect(composerOf(guest)).toHaveValue('Please!')
  await host.getByRole('button', { name: 'Admit Pia' }).click()
  await expect(guest.getByText('In the room', { exact: true })).toBeVisible()
})
