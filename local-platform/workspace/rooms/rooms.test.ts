/*
 * Checks on a live test platform how changes to a room or its planned meeting reach the people
 * inside, and how the room list counts them. The tests bring in a host and mostly guests too, act
 * through HTTP calls or the host's own requests, and read the outcome from a pushed event, a
 * snapshot or the list. They use the seeded rooms "demo" and "show".
 */
import { expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'
import { ROOMS } from './roomRecord'

const test = startLiveTest()

it('names a running meeting after its room, even after that is renamed, unless its host has named it', async () => {
  const [hana, gus] = [test.host(), test.page('Gus')]
  await hana.enter()
  await gus.enter()
  const { id = '' } = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' }) ?? {}
  const rename = (roomName: string) =>
    test.platform.call('POST', `/api/rooms/${id}`, { token: hana.settings.token, body: { roomName } })
  // Waits for the next change that Gus is told of, so it fits only steps that do change the name.
  const nameSeen = async () => (await gus.next('meeting-state:session-changed')).sessionName
  await rename('Clay club')
  expect(await nameSeen()).toBe('Clay club')
  await hana.ask('meeting-state:session-update', { sessionName: 'Glazing' })
  expect(await nameSeen()).toBe('Glazing')
  await rename('Pottery')
  // The name should stay as it is here, so there may be no event to wait for; a snapshot shows it
  // at once.
  expect((await gus.snapshot()).body.snapshot.sessionName).toBe('Glazing')
})

it("takes the room's own button off the pages of guests who are there", async () => {
  const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  const { id = '' } = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' }) ?? {}
  const change = (body: object) =>
    test.platform.call('POST', `/api/rooms/${id}`, { token: hana.settings.token, body })
  const address = 'https://example.com/offer'
  await change({ customButtonEnabled: true, customButtonText: 'Offer', customButtonUrl: address })
  expect((await gus.next('meeting-state:room-button-changed')).button).toMatchObject({ enabled: true })
  // The text and address stay stored. The switch alone must make the button differ, or guests
  // wouldn't be told.
  await change({ customButtonEnabled: false })
  expect((await gus.next('meeting-state:room-button-changed')).button).toMatchObject({ enabled: false })
})

it('gives a running webinar its new title, and lets the guests of a meeting read nothing of the next ones', async () => {
  const { platform } = test
  const token = await platform.signIn()
  const path = '/api/entities/scheduled-meeting'
  // Plans a meeting under a misspelt title, starts it, lets the guests in and then corrects the
  // title. Returns the name that the host sees after that, and ends the meeting so that the next
  // call can start its own in the same room.
  const seenAfterNewTitle = async (plan: object, guests: string[] = [], more: object = {}) => {
    const body = { title: 'Glazign', room_id: 'demo', scheduled_start: new Date(), ...plan }
    const { id: scheduledMeetingId } = (await platform.call('POST', path, { token, body })).body
    const hana = await test.host({ join: { scheduledMeetingId, sessionName: 'Glazign' } }).enter()
    for (const guest of guests) await test.page(guest).enter()
    await platform.call('PUT', `${path}/${scheduledMeetingId}`, {
      token,
      body: { title: 'Glazing', ...more },
    })
    const { sessionName } = (await hana.snapshot()).body.snapshot
    await hana.ask('meeting-state:end')
    return sessionName
  }
  expect(await seenAfterNewTitle({ session_type: 'webinar' })).toBe('Glazing')
  const invitees = [{ email: 'gus@example.com' }]
  expect(await seenAfterNewTitle({ session_type: 'meeting', invitees }, ['Gus'])).toBe('Glazign')
  // With Gus as the only invitee the running meeting kept its old title; with a second person
  // invited, it takes the new one.
  const couple = [...invitees, { email: 'guste@example.com' }]
  expect(await seenAfterNewTitle({ session_type: 'meeting', invitees: couple }, ['Gus'])).toBe('Glazing')
  // Replaces the invitees together with the title. The new title then belongs to other people's
  // meeting, and Gus, who is still inside, must not read it.
  const next = { invitees: [{ email: 'ida@example.com' }, { email: 'ivo@example.com' }] }
  expect(await seenAfterNewTitle({ session_type: 'meeting', invitees: couple }, ['Gus'], next)).toBe(
    'Glazign',
  )
  // Before the guest has come, the former title may be that of somebody else.
  expect(await seenAfterNewTitle({ session_type: 'meeting', invitees })).toBe('Glazing')
})

it('counts the audience of a running webinar among the people in its room', async () => {
  const { platform } = test
  const hana = await test.host({ room: 'show' }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const asked = { viewerSessionId: 'secret', name: 'Gus' }
  await platform.call('POST', '/api/webinar-viewer/show/admit', { body: asked })
  const { body } = await platform.call('GET', '/api/rooms', { token: hana.settings.token })
  const show = body.data.find(({ roomPermalink }: { roomPermalink: string }) => roomPermalink === 'show')
  // Hana is the one participant and Gus the one viewer; the list adds both groups up to 2.
  expect(show.liveStats).toMatchObject({ attendees: 2 })
})
