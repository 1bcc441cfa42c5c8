/*
 * Checks what a host can do with meetings that are over. One test holds a meeting first and then
 * looks for it, while the other uses a recorded meeting that the seed supplies.
 */
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

test('a meeting is held, found in the history by a guest’s name, and opened', async ({ person }) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  await hana.enters()
  await gus.enters()
  await gus.says('Good morning')
  await gus.asks('When do we launch?')
  await hana.endsForAll()

  await hana.opens('/Dashboard?tab=sessions')
  await hana.page.getByRole('searchbox', { name: 'Search meetings...' }).fill('gus')
  // Cards are recognised by the relative time in their name. The count of one shows that the
  // search left a single meeting.
  const cards = hana.page.getByRole('listitem').getByRole('button', { name: /ago|Today|Yesterday/ })
  await expect(cards).toHaveCount(1)
  // Gus asked one question during the meeting, hence the 1.
  await cards.filter({ hasText: '0 / 1 Q&A' }).click()
  const dialog = hana.page.getByRole('dialog')
  await expect(dialog.getByText('When do we launch?')).toBeVisible()
  await expect(dialog.getByText('Gus', { exact: true })).toBeVisible()
})

test('a recorded meeting is watched, shared, and loses its transcript', async ({ person }) => {
  const [hana, stranger] = [await person('Hana', { signedIn: true }), await person('Sam')]
  await hana.opens('/Dashboard?tab=meeting-history')
  await hana.presses(/^Spring launch review/)
  await hana.presses('Watch recording')
  await expect(hana.page.locator('video')).toHaveJSProperty('paused', false)
  await hana.page.keyboard.press('Escape')

  await hana.presses('Copy share link')
  // Sam is not signed in, so the shared link alone must open the recording.
  await stranger.opens(await hana.field('Share link').inputValue())
  await stranger.reads('Spring launch review')

  await hana.presses('Delete transcript')
  // The confirming button has the same name as the one that opened the dialog, so the search is
  // limited to the dialog.
  await hana.page.getByRole('alertdialog').getByRole('button', { name: 'Delete transcript' }).click()
  await hana.reads('No transcript segments found.')
})
