/*
 * Follows one request from the search palette to a finished room, and the chat it left behind from
 * the list to its deletion. The wording of the request matters: "Weekly Standup" names the room
 * and also finds the chat.
 */
import { expect, test } from './support/test'

test('a host asks Oxa from the palette, lets her create a room, and finds the chat again', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  const drawer = page.getByRole('dialog', { name: 'Ask Oxa' })
  await hana.opens('/Dashboard?tab=rooms')
  await hana.presses(/^Search sessions/)
  await page.getByRole('dialog').getByRole('combobox').fill('Create a room called Weekly Standup')
  await page.keyboard.press('Enter')
  // The request alone isn't enough: Oxa waits until the host agrees.
  await hana.reads('Waiting for your go-ahead')
  await hana.presses('Yes, do it')
  await hana.reads('Your AI teammate')
  await hana.presses('Close')
  await expect(page.getByRole('main')).toContainText('Weekly Standup')

  await page.keyboard.press('e')
  await hana.presses('New chat')
  await hana.presses('Your chats')
  // Searched within the drawer, because the page behind it now shows a room of the same name.
  await drawer.getByRole('button', { name: /Weekly Standup/ }).click()
  await expect(drawer.getByRole('log')).toContainText('Create a room called Weekly Standup')
  await hana.presses('Your chats')
  await hana.presses('Delete chat')
  await hana.presses('Tap again to delete')
  await hana.reads('No chats yet')
  await page.keyboard.press('Escape')
  await hana.reads('How can I help?')
})
