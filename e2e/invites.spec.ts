/*
 * Follows one speaker invitation from start to end with two people in their own browsers. The host
 * finds the webinar, enters its studio, creates the link and copies it; the second person opens
 * what the host's clipboard holds. Once the host withdraws the invitation, that person must land
 * on the exit page and be gone from the stage.
 */
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

test('a speaker’s link leads on stage before the start, until the host withdraws it', async ({ person }) => {
  const hana = await person('Hana', {
    signedIn: true,
    permissions: ['camera', 'microphone', 'clipboard-read', 'clipboard-write'],
  })
  const sam = await person('Sam')
  const headers = { Authorization: `Bearer ${hana.token}` }
  const answer = await hana.page.request.get(`${hana.platform.origin}/api/rooms/webinars`, { headers })
  const webinars: { id: string; title: string }[] = (await answer.json()).data
  // The seeded data must hold this title: without it the id is undefined, and the address below
  // would carry that word.
  const webinarId = webinars.find(({ title }) => title === 'Product tour')?.id
  await hana.enters(`Studio?room=show&type=webinar&webinarId=${webinarId}`)

  // A webinar opens with the host alone on the stage.
  await hana.picks('Layout', 'Speaker Top')

  await hana.opensPeople()
  await hana.presses('Invite')
  await expect(hana.button('Copy guest link')).toBeFocused()
  await hana.fills('Speaker name', 'Sam')
  await hana.fills('Speaker email', 'sam@example.com')
  await hana.presses('Create speaker link')
  await hana.presses('Copy Sam’s speaker link')
  await hana.reads('Copied')
  const link = await hana.page.evaluate(() => navigator.clipboard.readText())

  await sam.page.goto(link)
  await sam.presses('Join')
  await sam.isInside()
  await hana.sees('Sam')

  await hana.presses('Remove Sam as a speaker')
  await hana.reads('Sam is no longer a speaker.')
  await expect(sam.page).toHaveURL(/ExitPage/)
  await hana.doesNotSee('Sam')
})
