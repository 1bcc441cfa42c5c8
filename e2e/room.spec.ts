import type { Page } from '@playwright/test'
import { expect, type Person, test } from './support/test'

const AWAY_MS = 20_000

async function enterRoom({ page, name }: Person): Promise<Page> {
  await page.goto(`/__room?name=${name}`)
  await page.getByRole('textbox', { name: 'Your name' }).fill(name)
  await page.getByRole('button', { name: 'Enter' }).click()
  await expect(page.getByText('In the room', { exact: true })).toBeVisible()
  return page
}

async function say(page: Page, text: string) {
  await page.getByRole('textbox', { name: 'Message' }).fill(text)
  await page.keyboard.press('Enter')
}

const people = (page: Page) => page.getByRole('region', { name: 'People' }).getByRole('listitem')
const messages = (page: Page) => page.getByRole('list', { name: 'Messages' }).getByRole('listitem')

/** Each message stands there once, whoever wrote it and whatever happened meanwhile. */
async function expectInStep(pages: readonly Page[], said: readonly string[]) {
  for (const page of pages) {
    await expect(page.getByText('In the room', { exact: true })).toBeVisible({ timeout: 30_000 })
    await expect(page.getByLabel('Connection lost')).toHaveCount(0, { timeout: 30_000 })
    await expect(people(page)).toHaveCount(pages.length)
    await expect(messages(page)).toHaveCount(said.length, { timeout: 20_000 })
    for (const text of said) await expect(page.getByText(text, { exact: true })).toHaveCount(1)
  }
}

test('three people stay in one room over lost links, closed connections and a new start of the server', async ({
  person,
  platform,
}) => {
  test.setTimeout(150_000)
  const hana = await enterRoom(await person('Hana', { signedIn: true }))
  const ben = await enterRoom(await person('Ben'))
  const cleo = await enterRoom(await person('Cleo'))
  const pages = [hana, ben, cleo]
  let loads = 0
  for (const page of pages) page.on('load', () => (loads += 1))
  const said = ['Good morning', 'Morning!']
  await say(hana, 'Good morning')
  await say(ben, 'Morning!')
  await expectInStep(pages, said)

  await test.step('one of them is cut off for 20 seconds', async () => {
    await cleo.context().setOffline(true)
    await platform.call('POST', '/local/faults', [{ switch: 'room.close', abrupt: true }])
    await expect(hana.getByLabel('Connection lost')).toHaveCount(1)
    await say(cleo, 'Written without a link')
    await say(ben, 'Cleo is away')
    await cleo.waitForTimeout(AWAY_MS)
    await cleo.context().setOffline(false)
    said.push('Written without a link', 'Cleo is away')
    await expectInStep(pages, said)
  })

  await test.step('the server closes all connections', async () => {
    await platform.call('POST', '/local/faults', [{ switch: 'room.close' }])
    await say(hana, 'Still there?')
    said.push('Still there?')
    await expectInStep(pages, said)
  })

  await test.step('the server starts anew', async () => {
    await Promise.all([platform.restart(), say(ben, 'What was that?')])
    said.push('What was that?')
    await expectInStep(pages, said)
  })

  await test.step('the host still runs the room', async () => {
    await hana.getByRole('switch', { name: 'Guests may raise a hand' }).click()
    for (const guest of [ben, cleo])
      await expect(guest.getByRole('button', { name: 'Raise hand' })).toBeDisabled()
  })
  await test.step('whoever leaves is gone at once', async () => {
    await cleo.getByRole('button', { name: 'Leave' }).click()
    for (const page of [hana, ben]) await expect(people(page)).toHaveCount(2)
  })
  expect(loads).toBe(0)
})
