/*
 * Works through the room and preset pages of the dashboard as four different accounts: a new host,
 * a co-host, an admin and an established host. Except for the co-host, who can change nothing, a
 * second visitor then enters the room and shows whether the settings have taken effect there. The
 * tests build on seeded data that they do not create, such as the room at /demo, the shared room
 * Team Standup and the preset Customer webinar.
 */
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

const PASSWORD = 'Harbor-Sunrise-7'

test('a new host creates a protected room with a lobby, and a guest comes in by the copied link', async ({
  person,
}) => {
  const olga = await person('Olga', { signedIn: 'other@example.com' })
  // The copied link is read back from the clipboard below, which needs the permission.
  await olga.context.grantPermissions(['clipboard-read', 'clipboard-write', 'camera', 'microphone'])
  await olga.opens('/Dashboard?tab=rooms')
  await olga.reads('No rooms yet')
  await olga.button('Create Room').first().click()
  // One field is refused for two different reasons, a reserved address and a taken one, before a
  // free name goes through.
  await olga.fills('Room name', 'Dashboard')
  await olga.reads('That room URL is reserved. Try another one.')
  await olga.fills('Room name', 'Demo')
  await olga.reads('That room URL is already in use. Try another one.')
  await olga.fills('Room name', 'Morning Flow')
  await expect(olga.page.getByRole('switch', { name: 'Waiting room' })).toBeChecked()
  await olga.page.getByRole('switch', { name: 'Require a password' }).click()
  await olga.fills('Room password', 'short')
  // Five characters must not submit the form: it has to stay open, or the next password would have
  // no field to go into.
  await olga.page.keyboard.press('Enter')
  await olga.reads('At least 10 characters')
  await olga.fills('Room password', PASSWORD)
  await olga.page.keyboard.press('Enter')

  await olga.presses('Copy link for Morning Flow')
  await olga.reads('Copied')
  // Gus follows what was really copied, not an address built from the room's name, so a wrong link
  // fails the test.
  const link = await olga.page.evaluate(() => navigator.clipboard.readText())
  await olga.presses('Launch')
  await olga.joins()
  await olga.isInside()

  const gus = await person('Gus')
  await gus.page.goto(link)
  await gus.fills('Room password', PASSWORD)
  await gus.presses('Join room')
  await gus.joins()
  // The waiting room was on from the start, so Gus cannot see Olga until she lets him in. The name
  // is matched by its beginning, and `first` keeps Playwright from refusing the click if several
  // buttons match.
  await olga
    .button(/^Admit/)
    .first()
    .click()
  await gus.sees('Olga')
})

test('a co-host sees only their rooms, and can change none', async ({ person }) => {
  const cole = await person('Cole', { signedIn: 'cole@example.com' })
  await cole.opens('/Dashboard?tab=rooms')
  await cole.reads('No rooms yet')
  await expect(cole.button('Create Room')).toBeHidden()
  await cole.presses('Show shared rooms')
  // A list of one pattern also demands exactly one row, so somebody else's room in the table would
  // fail here.
  await expect(cole.page.locator('tbody tr')).toHaveText([/Team Standup.*Co-host/])
  await expect(cole.button('Start')).toBeEnabled()
  // toBeHidden passes for an element that does not exist yet, too. The checks for absence
  // therefore come after the row and its Start button have appeared.
  await expect(cole.button('Edit Room')).toBeHidden()
  await expect(cole.page.getByRole('switch')).toBeHidden()
})

test("an admin changes a shared room's background, and its guests are offered it", async ({ person }) => {
  const ada = await person('Ada', { signedIn: 'ada@example.com' })
  await ada.opens('/Dashboard?tab=other-rooms')
  // The row is picked by the room's address first, because other rows may have a button of the
  // same name.
  await ada.page
    .getByRole('row', { name: /\/demo/ })
    .getByRole('button', { name: 'Edit Room' })
    .click()
  await ada.page.getByRole('switch', { name: 'Room background' }).click()
  await ada.fills('Room color', '#336699')
  await ada.presses('Save changes')
  // Waits for the dialog to close before Gus opens the room, so that he does not arrive ahead of
  // the change.
  await expect(ada.page.getByRole('dialog')).toBeHidden()

  const gus = await person('Gus')
  await gus.opens('/demo')
  await gus.presses('Background and touch-up')
  await expect(gus.button('Use room background')).toBeVisible()
})

test('a preset is made, given to a room, and holds in its session', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.opens('/Dashboard?tab=presets')
  await hana.reads('Customer webinar')
  // Name and type are those of a proper JSON file. Only the content, a single brace, is broken, so
  // the refusal has to come from parsing it.
  const broken = { name: 'preset.json', mimeType: 'application/json', buffer: Buffer.from('{') }
  await hana.page.locator('input[type=file]').setInputFiles(broken)
  await hana.reads('That file is not valid JSON.')

  await hana.presses('New preset')
  await hana.presses(/^Meeting/)
  await hana.fills('Preset name', 'Quiet room')
  // The three choices made here come back one by one in Gus's session: Focus as the checked
  // layout, the host-only chat as the notice in his Chat tab, and the mute on entry as his Unmute
  // button.
  await hana.presses('Focus')
  await hana.presses('Chat: Host only')
  await hana.page.getByRole('switch', { name: 'Mute on entry' }).click()
  await hana.presses('Save preset')
  await expect(hana.page.getByRole('article', { name: 'Quiet room' })).toContainText('Meeting · Focus')

  await hana.opens('/Dashboard?tab=rooms')
  await hana.button('Create Room').first().click()
  await hana.fills('Room name', 'Library')
  // Switches the waiting room off, as it starts switched on. Otherwise Gus would be held in the
  // lobby, with nobody to admit him.
  await hana.page.getByRole('switch', { name: 'Waiting room' }).click()
  await hana.page.getByRole('combobox', { name: 'Preset' }).click()
  await hana.page.getByRole('option', { name: 'Quiet room' }).click()
  await hana.field('Room name').press('Enter')
  await expect(hana.page.getByRole('dialog')).toBeHidden()

  await hana.enters('library')
  const gus = await person('Gus')
  await gus.enters('library')
  await expect(gus.button('Unmute')).toBeVisible()
  await gus.presses('Layout')
  await expect(gus.page.getByRole('menuitemcheckbox', { name: 'Focus' })).toBeChecked()
  // Closes the layout menu, which could otherwise get in the way of the tabs.
  await gus.page.keyboard.press('Escape')
  await gus.opensTab('Chat')
  await gus.reads('Chat is disabled by the host.')
})
