/*
 * Follows clips from a recording to a video that plays. The first test cuts by typed times, shares
 * the clip under a password, has a stranger watch it, and then revokes the link and looks at the
 * analytics. The second makes clips from chosen transcript lines and from a moment found by the
 * AI. Both begin at the list of recordings and give the slower steps a longer wait, because a
 * saved clip still has to be processed before it can be used.
 */
import { expect, test } from './support/test'

/**
 * The longer limit, in milliseconds, goes both to a click and to expectations that depend on a
 * clip being processed.
 */
const CUTTING = { timeout: 30_000 }

test.use({ seed: 'checks' })

test('a recording is clipped and shared; a stranger watches with the password until the link is revoked', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  await hana.opens('/Dashboard?tab=recordings')
  await hana.button('Create Clip').first().click()
  await page.getByRole('menuitem', { name: 'Manual Clip Editor' }).click()
  await hana.fills('Clip start time', '10.4')
  await hana.fills('Clip end time', '0:20')
  // Escape drops the typed "0:20" and brings back "1:00". The next value is given in plain
  // seconds, so the clip runs from 10.4 to 40.4, which makes the 30 seconds measured in the player
  // below.
  await hana.field('Clip end time').press('Escape')
  await expect(hana.field('Clip end time')).toHaveValue('1:00')
  await hana.fills('Clip end time', '40.4')
  await hana.fills('Clip Title *', 'Thirty good seconds')
  await hana.presses('Save Clip Draft')
  await hana.reads('Clip draft saved for processing.')

  await hana.opens('/Dashboard?tab=clips')
  const card = page.getByRole('listitem').filter({ hasText: 'Thirty good seconds' })
  // The click itself waits until the button can be pressed, which may take as long as the
  // processing does.
  await card.getByRole('button', { name: 'Share' }).click(CUTTING)
  await page.getByRole('combobox', { name: 'Access Level' }).click()
  await page.getByRole('option', { name: 'Password Protected' }).click()
  await hana.fills('Password', 'open sesame')
  await hana.presses('Create Share Link')
  const link = new URL(await hana.field('Share link').inputValue()).pathname

  const gus = await person('Gus')
  await gus.opens(link)
  await gus.fills('Enter password...', 'guess')
  await gus.presses('View Clip')
  await gus.reads('Incorrect password')
  await gus.doesNotRead('Thirty good seconds')
  await gus.fills('Enter password...', 'open sesame')
  await gus.presses('View Clip')
  // Each call reads the video element afresh, so polling it sees the position move.
  const playing = () =>
    gus.page
      .locator('video')
      .evaluate(({ currentTime, duration, src }: HTMLVideoElement) => ({ currentTime, duration, src }))
  await gus.presses('Play')
  await expect.poll(async () => (await playing()).currentTime, CUTTING).toBeGreaterThan(0.5)
  const { duration, src } = await playing()
  // A precision of 1 allows the length to be off by less than 0.05 seconds.
  expect(duration).toBeCloseTo(30, 1)
  // The wait for the answer starts together with the press. Started afterwards, it could miss an
  // answer that had already come. The analytics row read later needs a percentage watched.
  await Promise.all([gus.page.waitForResponse(/progress/), gus.presses('Pause')])

  await hana.presses('Revoke link')
  await hana.reads('No active share links yet')
  // `src` was taken while the link still worked. Asking for it directly checks that the video file
  // is refused too, and not just the page around it.
  expect((await gus.page.request.get(src)).status()).toBe(404)
  await gus.page.reload()
  await gus.reads('Unable to Load')

  await hana.presses('Close')
  await page.getByRole('tab', { name: 'Analytics' }).click()
  await expect(page.getByRole('row', { name: /Thirty good seconds/ })).toContainText(/\d%/)
  await hana.reads('Cut more clips about onboarding.')
})

test('clips are made from lines of the transcript, for another network, and from moments that the AI finds', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  // A part of the label is enough to find a checkbox, so long transcript lines need not be written
  // out.
  const tick = (name: RegExp) => page.getByRole('checkbox', { name }).click()
  await hana.opens('/Dashboard?tab=recordings')
  await hana.button('Create Clip').first().click()
  await page.getByRole('menuitem', { name: 'From Transcript' }).click()
  await tick(/I will rewrite/)
  await tick(/In the pricing test/)
  await hana.reads('2 segments selected · Duration: 0:19')
  await hana.presses('Create & Repurpose')
  for (const name of [/Key insight/, /Full story/, /YouTube/, /Instagram/, /TikTok/]) await tick(name)
  await hana.presses('Prepare 1 Draft Plan')
  await hana.presses('Save 1 Draft')
  await hana.reads('Repurposed clips created!')
  await hana.presses('Cancel')

  await hana.button('Create Clip').first().click()
  await page.getByRole('menuitem', { name: 'AI Clip Generator' }).click()
  await hana.presses('Find Clip-Worthy Moments')
  // Clearing the selection first leaves exactly the one moment ticked below, which is the 1 in
  // "Make My Clips (1)".
  await hana.presses('Select none')
  await tick(/annual plans won/)
  await hana.presses('Make My Clips (1)')
  await hana.presses('View My Clips')
  await hana.reads('What we learned: Clip from Spring launch review')
  await expect(hana.button('Play')).toHaveCount(6, CUTTING)
})
