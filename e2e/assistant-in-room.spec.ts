import { expect, test } from './support/test'

test.beforeEach(({ platform }) => platform.reset())

test('Oxa is invited, takes notes, and puts a poll on stage after a go-ahead', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  const gus = await person('Gus')
  await hana.enters()
  await gus.enters()
  await hana.opensTab('Oxa')
  await hana.presses('Invite Oxa')
  await expect(gus.button('Open Oxa')).toContainText('Taking notes')

  await gus.speaks('We decided to launch in May.')
  await hana.speaks('Hey Oxa, show everyone the notes.')
  await expect(gus.page.locator('[data-oxa-stage]')).toContainText('We decided to launch in May.')
  await hana.page.locator('[data-oxa-stage]').getByRole('button', { name: 'Stop showing' }).click()

  await gus.says('@Oxa make a poll: Lunch at noon? Pizza or sushi')
  const card = hana.page.getByRole('dialog', { name: 'Oxa needs your go-ahead' })
  await expect(card).toContainText('Lunch at noon?')
  await expect(gus.button('Yes, do it')).toHaveCount(0)
  await card.getByRole('button', { name: 'Yes, do it' }).click()
  await gus.readsInChat('Put a poll on stage')
  await expect(gus.page.getByRole('main', { name: 'Stage' })).toContainText('Lunch at noon?')

  await hana.endsForAll()
  await hana.isOnExitPage('ended')
  await hana.opens('/MeetingNotes')
  await expect(hana.page.getByText('launch in May').first()).toBeVisible()
})
