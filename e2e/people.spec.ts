/*
 * Checks how hosts act on other people and how their powers pass on. Hosts either use the page or,
 * where a test needs exact requests and participant ids, speak to the platform through a TestPage
 * without any interface. Guests use real pages, so the effect of a request is read where a person
 * would notice it. The green room test compares media counters over time instead of trusting the
 * tiles.
 */
import { TestPage } from '../local-platform/live/TestPage'
import { callPlatform } from '../local-platform/startTestPlatform'
import { Crowd } from './support/crowd/Crowd'
import { countReceived, probeMedia } from './support/mediaProbe'
import { expect, test } from './support/test'

test('a host admits a guest, mutes, labels and spotlights him, and is removed by him after handing over', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const gus = await person('Gus')
  await hana.enters()
  await hana.presses(/waiting room/i)
  // The waiting room must have finished changing before Gus knocks, or he might walk straight in.
  await expect(hana.button(/waiting room/i)).not.toHaveAttribute('aria-busy')
  await gus.knocks()
  await expect(hana.button('Admit Gus into the call')).toBeVisible()
  // Count does not wait, so the button above is awaited first. Exactly one notice may be there at
  // that moment.
  expect(await hana.page.getByText('Gus is waiting to join').count(), 'he is announced once').toBe(1)
  await hana.admits('Gus')
  await gus.isInside()

  await hana.actsOn('Gus', 'Mute')
  await expect(gus.button('Unmute')).toBeVisible()
  await hana.actsOn('Gus', 'Spotlight')
  await expect(hana.rowOf('Gus').getByRole('img', { name: 'Spotlighted' })).toBeVisible()

  await hana.actsOn('Gus', 'Category', 'VIP')
  await expect(hana.rowOf('Gus')).toContainText('VIP')
  await hana.presses('Manage roles')
  await hana.page.getByRole('tab', { name: 'Categories' }).click()
  await hana.presses('Add Category')
  await hana.fills('Category name', 'Alumni')
  await hana.presses('Create Category')
  await hana.presses('Close')
  // This choice is also the value to which the refused change below must fall back.
  await hana.actsOn('Gus', 'Category', 'Alumni')
  await expect(hana.rowOf('Gus')).toContainText('Alumni')
  await platform.fault({ on: 'meeting-state:category-assign', status: 403, code: 'not_allowed' })
  await hana.actsOn('Gus', 'Category', 'Press')
  // The error is awaited before the row is read. The row says Alumni from the start, so an earlier
  // look would pass before anything was refused.
  await expect(hana.page.locator('[data-sonner-toast][data-type=error]')).toBeVisible({ timeout: 20_000 })
  await expect(hana.rowOf('Gus'), 'a refused category is taken back').toContainText('Alumni')

  await hana.actsOn('Gus', 'Make host')
  await gus.opensPeople()
  await expect(gus.rowOf('Gus')).toContainText('Host')
  // The former host is removed by the new one, which shows that the role has moved and was not
  // just copied.
  await gus.actsOn('Hana', 'Remove from meeting')
  await expect(gus.rowOf('Hana')).toHaveCount(0)
})

test('a removed guest hears when the room opens again, and comes back to run it, but not without its owner', async ({
  person,
  platform,
}) => {
  const gus = await person('Gus')
  // Ties the platform's address to the call as its first argument, so a TestPage can call without
  // knowing it.
  const door = { origin: platform.origin, call: callPlatform.bind(null, platform.origin) }
  const { token } = await platform.signIn()
  const host = await new TestPage(door, 'Hana', { room: 'demo', token }).enter()
  // Takes his id from the notice of his joining. It is asked for again after he comes back, so
  // that the handover goes to the participant of the second visit.
  const findGus = async () => (await host.next('meeting-state:participant-joined')).participantId
  await gus.enters()
  await host.ask('meeting-state:kick', { participantId: await findGus() })
  await gus.isOnExitPage('removed')
  await gus.reads('You can rejoin at')

  // Six minutes, or 360,000 ms. The platform and the page move ahead by the same amount, otherwise
  // one would open the door while the other still counts down. The page gets its clock before the
  // reload, so it starts up with the later time.
  const aheadMs = 6 * 60_000
  await platform.call('POST', '/local/clock', { aheadMs })
  await gus.page.clock.install({ time: Date.now() + aheadMs })
  await gus.page.reload()
  await gus.page.getByRole('link', { name: 'Rejoin session' }).click()
  await gus.joins()
  await gus.isInside()
  host.tell('meeting-state:host-transfer', { newHostParticipantId: await findGus() })

  await gus.opensPeople()
  await expect(gus.rowOf('Gus')).toContainText('Host')
  // Gus runs the room now, yet the owner stays out of his reach. That he can end the meeting
  // afterwards shows that the refusal concerned the ban and not his role.
  await gus.actsOn('Hana', 'Ban')
  await gus.reads('The owner of this room cannot be banned.')
  await gus.endsForAll()
  await gus.reads('You ended this meeting')
  host.close()
})

test('somebody in the green room is neither seen nor heard by attendees', async ({ person, platform }) => {
  const crowd = await Crowd.gather((await person('Crowd')).page, platform.origin)
  const gus = await person('Gus')
  const door = { origin: platform.origin, call: callPlatform.bind(null, platform.origin) }
  const host = await new TestPage(door, 'Hana', {
    room: 'demo',
    token: (await platform.signIn()).token,
  }).enter()
  await crowd.growTo(1)
  // Guests are counted from zero, so this is the one just added. Gus needs somebody who sends
  // sound as well as a picture.
  await crowd.speak(0)
  await probeMedia(gus.page)
  await gus.enters()
  // Tells for one second whether the counters grow. If pictures go from 40 to 55 and sound stays
  // at 10, he sees but does not hear. The polls repeat it until both answers fit at once.
  const arrivals = async () => {
    const before = await countReceived(gus.page)
    // Waits for a fixed time, because only that shows whether media arrive.
    await gus.page.waitForTimeout(1_000)
    const after = await countReceived(gus.page)
    return { sees: after.pictures > before.pictures, hears: after.sound > before.sound }
  }
  await expect.poll(arrivals, { timeout: 20_000 }).toEqual({ sees: true, hears: true })

  const { participantId } = crowd.guest(0)
  await host.ask('meeting-state:green-room', { participantId, inGreenRoom: true })
  await gus.doesNotSee('Amara')
  await expect.poll(arrivals, { timeout: 20_000 }).toEqual({ sees: false, hears: false })

  // Bringing the guest back proves that the green room caused the silence, and not a guest who had
  // stopped sending.
  await host.ask('meeting-state:green-room', { participantId, inGreenRoom: false })
  await expect.poll(arrivals, { timeout: 20_000 }).toEqual({ sees: true, hears: true })
  host.close()
})
