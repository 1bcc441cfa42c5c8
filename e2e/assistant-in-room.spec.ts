/*
 * Brings Oxa into a live room and checks what she does there with speech and chat. Notes spoken in
 * the first test must survive the end of the meeting, so it reads them on stage, then on the notes
 * page, then in the history. The second test shows that a guest's request waits for a host.
 */
import { expect, test } from './support/test'

test('Oxa takes notes and draws a diagram, and her recap stands on the notes page and in the history', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.enters()
  await hana.opensTab('Oxa')
  await hana.presses('Invite Oxa')
  await expect(hana.button('Open Oxa')).toContainText('Taking notes')

  await hana.speaks('We decided to launch in May.')
  await hana.speaks('Hey Oxa, draw a flowchart of idea, draft and launch.')
  await hana.speaks('Oxa, show everyone the notes.')
  await expect(hana.page.locator('[data-oxa-stage]')).toContainText('We decided to launch in May.')

  await hana.endsForAll()
  await hana.isOnExitPage('ended')
  await hana.opens('/MeetingNotes')
  // Three sentences were spoken, but only the one about launching in May counts as a decision.
  await hana.presses(/notes of this meeting hold 1 decision/)
  await hana.reads('We decided to launch in May.')

  await hana.opens('/Dashboard?tab=meeting-history')
  await hana.presses(/^demo.*Today/)
  await expect(hana.page.getByRole('region', { name: 'Recap from Oxa' })).toContainText(
    'notes of this meeting hold 1 decision',
  )
})

test('a guest asks Oxa for a poll, and it goes on stage when the host says yes', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  const gus = await person('Gus')
  await hana.enters()
  await hana.opensTab('Oxa')
  await hana.presses('Invite Oxa')
  await gus.enters()

  await gus.says('@Oxa make a poll: Lunch at noon? Pizza or sushi')
  await gus.readsInChat('I need a go-ahead from a host')
  // Checked after the chat has answered Gus, so the button's absence means that he can't approve
  // his own request.
  await expect(gus.button('Yes, do it')).toHaveCount(0)
  await hana.presses('Yes, do it')
  await gus.readsInChat('Put a poll on stage')
  await expect(gus.page.getByRole('main', { name: 'Stage' })).toContainText('Lunch at noon?')
})
