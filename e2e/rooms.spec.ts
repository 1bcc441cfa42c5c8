import { expect, test } from './support/test'

test.use({ platformOptions: { seed: 'checks' } })
test.beforeEach(({ platform }) => platform.reset())

const PASSWORD = 'Harbor-Sunrise-7'

test('a new host creates a protected room with a lobby, and a guest comes in by the copied link', async ({
  person,
}) => {
  const olga = await person('Olga', { signedIn: 'other@example.com' })
  await olga.context.grantPermissions(['clipboard-read', 'clipboard-write', 'camera', 'microphone'])
  await olga.opens('/Dashboard?tab=rooms')
  await olga.reads('No rooms yet')
  await olga.button('Create Room').first().click()
  await olga.fills('Room name', 'Dashboard')
  await olga.reads('That room URL is reserved. Try another one.')
  await olga.fills('Room name', 'Demo')
  await olga.reads('That room URL is already in use. Try another one.')
  await olga.fills('Room name', 'Morning Flow')
  await expect(olga.page.getByRole('switch', { name: 'Waiting room' })).toBeChecked()
  await olga.page.getByRole('switch', { name: 'Require a password' }).click()
  await olga.fills('Room password', 'short')
  await olga.page.keyboard.press('Enter')
  await olga.reads('At least 10 characters')
  await olga.fills('Room password', PASSWORD)
  await olga.page.keyboard.press('Enter')

  await olga.presses('Copy link for Morning Flow')
  await olga.reads('Copied')
  const link = await olga.page.evaluate(() => navigator.clipboard.readText())
  await olga.presses('Launch')
  await olga.joins()
  await olga.isInside()

  const gus = await person('Gus')
  await gus.page.goto(link)
  await gus.fills('Room password', PASSWORD)
  await gus.presses('Join room')
  await gus.joins()
  await olga
    .button(/^Admit/)
    .first()
    .click()
  await gus.sees('Olga')
})

test('a co-host sees only their rooms, and can change none', async ({ person }) => {
  const cole = await person('Cole', { signedIn: 'cole@example.com' })
  await cole.opens('/Dashboard?tab=other-rooms')
  await expect(cole.page.locator('tbody tr')).toHaveText([/Team Standup.*Co-host/])
  await expect(cole.button('Start')).toBeEnabled()
  await expect(cole.button('Edit Room')).toBeHidden()
  await expect(cole.page.getByRole('switch')).toBeHidden()
})
