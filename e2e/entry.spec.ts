/*
 * Checks how attendees get into a webinar or meeting, with each person driven in a browser of
 * their own. Most scenarios start from the seeded mail to Rita, whose link yields the event id and
 * her token, and then switch between the host's page and the attendee's. Event state is changed
 * either through the platform's API or by the host in the interface, and the attendee's page has
 * to notice it. The order of steps matters, since a guest who is meant to wait must arrive before
 * the host opens the room.
 */
import { linkIn, readMessage } from './support/outbox'
import type { PlatformProcess } from './support/platform'
import { expect, type Person, test } from './support/test'

test.use({ seed: 'checks' })
// Pages ask for admission only every few seconds, and several people come and go.
test.setTimeout(90_000)

/** The link that Rita found in her mail, and the event that it leads to. */
async function readPersonalLink(platform: PlatformProcess) {
  // The mail comes from the seeded data, so this works only under the 'checks' seed set above.
  const link = linkIn(await readMessage(platform, 'rita@example.com'), '/Viewer')
  const { searchParams } = new URL(link)
  // A parameter that is absent from the link becomes an empty string instead of null, so callers
  // get plain strings.
  const [eventId, token] = ['webinarId', 'r'].map((name) => searchParams.get(name) ?? '')
  return { link, eventId: eventId ?? '', token: token ?? '' }
}

async function changeEvent(platform: PlatformProcess, id: string, change: object) {
  // Signs in afresh for each change, so a test can alter the event before any host has a page
  // open.
  const { token } = await platform.signIn()
  await platform.call('PUT', `/api/entities/scheduled-meeting/${id}`, change, token)
}

async function openEvent(hana: Person, eventId: string) {
  await hana.opensWebinar(eventId)
  await hana.startsWebinar()
  await hana.opensPeople()
}

/**
 * Use this only where entry is expected at once. It waits for the chat field as proof of being
 * inside, so a guest who is held back would make it fail after 15 seconds.
 */
async function join(attendee: Person) {
  await attendee.presses(/^Join/)
  await expect(attendee.field('Chat message')).toBeVisible({ timeout: 15_000 })
}

test('who comes too early gets in when the event opens, and back in after leaving', async ({
  person,
  platform,
}) => {
  const { link, eventId, token } = await readPersonalLink(platform)
  // The event has to be a draft before Rita opens the link, or she would never meet the first
  // waiting page.
  await changeEvent(platform, eventId, { status: 'draft' })
  const rita = await person('Rita')
  await rita.opens(link)

  await test.step('the page waits until the host publishes the event, then until it starts', async () => {
    await rita.reads('This event has not been published yet.')
    await expect(rita.page).toHaveTitle('Draft')
    await changeEvent(platform, eventId, { status: 'scheduled' })
    // The tab's visibility does not really change here. The event is dispatched by hand and
    // reaches only the listeners on window.
    await rita.page.evaluate(() => window.dispatchEvent(new Event('visibilitychange')))
    await expect(rita.field('Your name')).toHaveValue('Rita')
    // The new name differs from the prefilled 'Rita', so the later checks can tell the name she
    // typed from the one she registered with.
    await rita.fills('Your name', 'Rita B.')
    await rita.presses(/^Join/)
    await rita.reads("The host hasn't opened this session yet.")
  })

  const hana = await person('Hana', { signedIn: true })
  await openEvent(hana, eventId)
  // Rita presses nothing between the waiting page and this line, so the page itself must take her
  // in once Hana has started.
  await rita.watches('channel')
  await expect(hana.rowOf('Rita B.')).toBeVisible({ timeout: 15_000 })

  await test.step('she leaves, and comes back to the same seat under the same name', async () => {
    await rita.leaves()
    // The personal token must not stay in the address bar after she has left.
    expect(rita.page.url()).not.toContain(token)
    // Waiting until the host's list has dropped her makes the return a real second entry.
    await expect(hana.rowOf('Rita B.')).toHaveCount(0, { timeout: 15_000 })
    await rita.follows('Rejoin session')
    await expect(rita.field('Your name')).toHaveValue('Rita B.')
    await join(rita)
    // After a reload she is expected in the channel without pressing Join again.
    await rita.page.reload()
    await rita.watches('channel')
  })

  await test.step('after the end there is no way back, and the link leads to the replay', async () => {
    await platform.call('POST', '/api/agora/force-end-meeting/show', {}, hana.token)
    await rita.isOnExitPage('ended')
    await rita.doesNotRead('Rejoin session')
    await rita.opens(link)
    // Only the presence of r is checked, not its value.
    await rita.page.waitForURL(`**/PostEventReplay?webinar_id=${eventId}&r=*`)
  })
})

test('a registered guest of a planned meeting waits for its start, and needs nobody to be let in', async ({
  person,
  platform,
}) => {
  const [hana, ruth] = [await person('Hana', { signedIn: true }), await person('Ruth')]
  // The start lies 600,000 ms ahead, so at 12:00 it is set to 12:10, and Ruth arrives while the
  // meeting is still only planned.
  const meeting = {
    title: 'Quarterly review',
    session_type: 'meeting',
    room_id: 'demo',
    scheduled_start: new Date(Date.now() + 600_000),
    require_registration: true,
  }
  const { id } = await platform.call<{ id: string }>(
    'POST',
    '/api/entities/scheduled-meeting',
    meeting,
    hana.token,
  )
  const registration = { meetingId: id, email: 'ruth@example.com', firstName: 'Ruth', lastName: 'Doe' }
  await platform.call('POST', '/api/auth/pre-register', registration)
  await ruth.opens(linkIn(await readMessage(platform, 'ruth@example.com'), 'r='))
  await ruth.presses(/^Join/)
  await ruth.reads("The host hasn't opened this session yet.")
  await ruth.reads('Quarterly review')
  await ruth.reads('Scheduled start')

  // Hana only enters and admits nobody, yet Ruth must see her.
  await hana.enters()
  await ruth.sees('Hana')
})

test('a personal link is one seat, which moves to the device that its owner wants', async ({
  person,
  platform,
}) => {
  const { link, eventId, token } = await readPersonalLink(platform)
  await openEvent(await person('Hana', { signedIn: true }), eventId)
  // Both are the same person on two devices, and they compete for the seat of one link.
  const [laptop, phone] = [await person('Rita'), await person('Rita')]
  await laptop.opens(link)
  await join(laptop)

  await phone.opens(link)
  // The helper join() would not do here, because it expects the chat field, while the phone must
  // first be told that the seat is taken.
  await phone.presses(/^Join/)
  await phone.reads('This seat is in use on another device')
  expect(phone.page.url()).not.toContain(token)

  await phone.follows('Use it here')
  await phone.watches('channel')
  // The seat moves twice, from laptop to phone and back, and each time the device that lost it
  // must say so.
  await laptop.reads('You opened this session elsewhere')
  await laptop.presses('Switch back')
  await laptop.watches('channel')
  await phone.reads('You opened this session elsewhere')
})

test('a stranger is led to the registration, by either link', async ({ person, platform }) => {
  // Only the event id is used. Sid's address carries no r, which is what makes him a stranger.
  const { eventId } = await readPersonalLink(platform)
  await openEvent(await person('Hana', { signedIn: true }), eventId)
  const sid = await person('Sid')
  await sid.opens(`/Viewer?room=show&webinarId=${eventId}`)
  await sid.fills('Your name', 'Sid')
  await sid.presses(/^Join/)
  await sid.follows('Register for this webinar')
  await sid.page.waitForURL(`**/Register?webinar_id=${eventId}`)
  // The room's own link, which hosts hand to their audience, leads there too.
  await sid.opens('/Studio?roomId=show&guest=true')
  await sid.page.waitForURL(`**/Register?webinar_id=${eventId}`)
})

test('an attendee gives the password once, and waits until the host lets them in', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.enters('secret')
  // The waiting room is switched on before Gus arrives, so that he is held there and not let
  // straight in.
  await hana.presses(/lobby|waiting room/i)
  const gus = await person('Gus')
  await gus.opens('/WaitingRoom?room=secret&type=webinar')
  await gus.fills('Room password', 'open sesame')
  await gus.presses('Join room')
  // The form for the name follows the password directly, and the password is not asked for again.
  await gus.fills('Your name', 'Gus')
  await gus.presses('Join')
  await gus.reads('The host will let you in soon')
  await hana.opensPeople()
  await hana.admits('Gus')
  await gus.watches('channel')
})
