/*
 * Checks what a viewer sees on the stage while a crowd of guests, all run from one other page,
 * speaks, shares and raises hands. Pictures are judged by measuring and counting tiles in the
 * page, not by asking the application for its layout. The first test stays with four people on a
 * desk screen; the second needs enough people to fill more than one page on a phone.
 */
import { Crowd, guestName } from './support/crowd/Crowd'
import { expect, type Person, test } from './support/test'

const tiles = ({ page }: Person) => page.locator('[data-tile-root]')

/** The name on the widest tile, or "nobody" while all are alike. */
const featuredName = (person: Person) =>
  tiles(person).evaluateAll((all) => {
    // Featured means more than twice as wide as the runner-up: 900 beside 200 counts, 900 beside
    // 450 does not. A tile on its own is compared with 0 and so counts as featured.
    const [first, second] = all.toSorted((one, other) => other.clientWidth - one.clientWidth)
    return first && first.clientWidth > 2 * (second?.clientWidth ?? 0) ? first.ariaLabel : 'nobody'
  })

async function expectPictures(person: Person, count: number) {
  await expect(tiles(person).locator('video')).toHaveCount(count)
  await expect(tiles(person).locator('[data-tile-identity-fallback]')).toHaveCount(0)
}

test('layouts, a pin and a share move the same pictures around', async ({ person, platform }) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.enters('demo')
  const crowd = await Crowd.gather((await person('Crowd')).page, platform.origin)
  await crowd.growTo(3)
  await expectPictures(hana, 4)
  // These handles stay with the very elements of this moment. If a layout replaced a video, its
  // handle would point to a detached element and the check after the share would fail.
  const videos = await tiles(hana).locator('video').elementHandles()

  // With Hana muted, guest 1 is the only one who sends sound, as guests have no audio track until
  // they speak.
  await hana.presses(/^Mute/)
  await crowd.speak(1)
  await hana.reads(`${guestName(1)} is speaking`)
  await hana.picks('Layout', 'Speaker Top')
  await expect.poll(() => featuredName(hana)).toBe(guestName(1))

  const stopSharing = await crowd.share(0)
  await expect(hana.page.getByRole('region', { name: 'Shared screen' }).locator('video')).toBeVisible()
  await hana.doesNotRead(/Loading .*screen/)
  await expect.poll(() => featuredName(hana)).toBe('nobody')
  await stopSharing()
  // Guest 1's tone has gone on during the share, so the speaker's tile must grow again by itself.
  await expect.poll(() => featuredName(hana)).toBe(guestName(1))

  for (const video of videos)
    expect(await video.evaluate((element: HTMLVideoElement) => element.isConnected && !element.paused)).toBe(
      true,
    )

  await hana.tileOf(guestName(2)).getByRole('button', { name: 'Pin this participant' }).click()
  await expect.poll(() => featuredName(hana)).toBe(guestName(2))
  await hana.presses('Unpin this participant')
  await expectPictures(hana, 4)
})

test('spotlights and hands show on a phone, whose gallery has pages', async ({ person, platform }) => {
  const crowd = await Crowd.gather((await person('Crowd')).page, platform.origin)
  const host = await crowd.seatHost((await platform.signIn()).token)
  const gus = await person('Gus', { phone: true })
  await gus.enters('demo')
  await crowd.growTo(7)

  // Host, Gus and seven guests make nine people: six tiles here, three on the next page.
  await gus.reads('1 / 2')
  await expect(tiles(gus)).toHaveCount(6)
  await gus.presses('Next page')
  await expectPictures(gus, 3)
  await crowd.guest(6).ask('meeting-state:hand-raise')
  await expect(gus.tileOf(guestName(6)).getByRole('img', { name: 'Hand Raised' })).toBeVisible()

  const { participantId, name } = crowd.guest(0)
  await host.ask('meeting-state:spotlight', { participantId, name, action: 'spotlight' })
  await expectPictures(gus, 1)
  await expect(gus.tileOf(name).getByRole('img', { name: 'Spotlight' })).toBeVisible()
})
