/*
 * Checks a clip that plays on the way into a room: Hana lets it run out, while Gus skips it.
 */
import { expect, test } from './support/test'

test.use({ settings: { JOIN_INTRO_URL: '/video/backgrounds/flower.webm' } })

test("an installation's clip covers the way into a room, can be skipped, and plays once", async ({
  person,
}) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  const introOf = ({ page }: typeof hana) => page.getByRole('dialog', { name: 'Room intro' })

  await hana.knocks()
  const playedSeconds = () =>
    introOf(hana)
      .locator('video')
      .evaluate((video: HTMLVideoElement) => video.currentTime)
  await expect.poll(playedSeconds).toBeGreaterThan(0)
  await expect(introOf(hana)).toBeHidden({ timeout: 20_000 })

  await gus.knocks()
  await expect(gus.button('Skip intro')).toBeFocused()
  // Clicking on the clip itself can take the focus from the skip button, and Escape must work even
  // then.
  await introOf(gus).click({ position: { x: 20, y: 20 } })
  await gus.page.keyboard.press('Escape')
  await expect(introOf(gus)).toBeHidden()
  // After the reload Gus must reach the room without meeting the clip again.
  await gus.page.reload()
  await gus.sees('Hana')
  await expect(introOf(gus)).toBeHidden()
})
