/*
 * Checks what a registration link is worth once it has been passed on. Each test begins with
 * `launch`, which puts a webinar on air and takes Rita's token out of her mail; several pages or
 * bare viewer requests then compete for the one seat behind it. Who is who depends on
 * `registrationDevice`, which is built from the name, so two names with the same link count as two
 * devices. The answers to tell apart are `WEBINAR_REGISTRATION_REQUIRED`, when no seat is known,
 * and `REGISTRATION_SEAT_IN_USE`, when another device holds it.
 */
import { expect, it } from 'vitest'
import { sessionsIn } from '../events/eventRecords'
import { registrationsIn } from '../events/registrations/registration'
import { TestLine } from '../live/media/TestLine'
import { QUESTIONS } from '../live/questions/questions'
import { startLiveTest } from '../live/startLiveTest'
import { readMessages } from '../testMailbox'
import { ROOMS } from '../workspace/rooms/roomRecord'

const test = startLiveTest()
const room = 'show'

/** A webinar for registered people, on air, and the link that Rita has passed on to everybody. */
async function launch() {
  const event = sessionsIn(test.platform)
    .list({})
    .find(({ title }) => title === 'Product tour')!
  const [mail] = await readMessages(test.platform, 'rita@example.com')
  // Reads the `r` parameter wherever it stands in the link: `?a=1&r=abc.d-2` gives `abc.d-2`.
  const registrationToken = /[?&]r=([\w.-]+)/.exec(mail?.text ?? '')?.[1] ?? ''
  const hana = await test.host({ room, join: { scheduledMeetingId: event.id } }).enter()
  // The host has to be inside first, since this goes over the host's own connection. From here on
  // the webinar counts as started.
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const control = (controls: object) => hana.ask('meeting-state:host-controls-update', { controls })
  const guest = (name: string) =>
    test.page(name, { room, door: { registrationDevice: `browser-of-${name}` } })
  // Cancels Rita's registration with the host's token. The tests look at the effects afterwards,
  // not at the answer to this call.
  const cancel = () => {
    const { id } = registrationsIn(test.platform).find({
      webinarId: event.id,
      email: 'rita@example.com',
    })!
    const path = `/api/entities/webinar-registration/${id}`
    return test.platform.call('PUT', path, { token: hana.settings.token, body: { status: 'cancelled' } })
  }
  return { event, hana, link: { registrationToken }, control, guest, cancel }
}

// Being let through the waiting room is not the same as having a seat. All three get in, yet at
// the door only Rita, who shows the link, is accepted; Fred used the link while waiting but does
// not send it again.
it('lets nobody in without a seat after everybody who waited was let in', async () => {
  const { link, control, guest } = await launch()
  await control({ waitingRoomEnabled: true })
  const wait = async (name: string, more: object) => {
    const page = await guest(name).connect()
    page.tell('join-waiting-room', { odId: page.participantId, ...page.settings.door, ...more })
    await page.next('waiting-room-join-complete')
    return page
  }
  const [rita, friend, stranger] = [await wait('Rita', link), await wait('Fred', link), await wait('Sid', {})]
  // Switched on only after all three are waiting, so it has to work on people who are already
  // there. It covers the two with the link; Sid gets in only when the waiting room closes.
  await control({ autoAdmitRegistered: true })
  for (const page of [rita, friend]) await page.next('admission-response', ({ admitted }) => admitted)
  await control({ waitingRoomEnabled: false })
  await stranger.next('admission-response', ({ admitted }) => admitted)
  const needsSeat = { code: 'WEBINAR_REGISTRATION_REQUIRED' }
  expect((await friend.askDoor()).body).toMatchObject(needsSeat)
  expect((await stranger.askDoor()).body).toMatchObject(needsSeat)
  expect((await rita.askDoor(link)).status).toBe(200)
})

it('gives a seat to somebody who only watches, too, and ends what they see and hear with their registration', async () => {
  const { link, hana, guest, cancel } = await launch()
  const rita = guest('Rita')
  const door = await rita.askDoor(link)
  await rita.connect()
  // The grant from the door together with the participant id is what a viewer shows. The same
  // object is sent again after the cancellation and must then be refused.
  const seat = { viewerSessionId: rita.participantId, admissionGrant: rita.grant }
  expect(await rita.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: true })
  // Sound and picture run over a line of their own, opened with the door's answer. Ending the
  // socket's access alone would leave this line open, so it is checked separately.
  const ears = new TestLine(test.platform.origin)
  expect(await ears.join(door.body)).toBe(true)
  expect((await guest('Fred').askDoor(link)).body).toMatchObject({ code: 'REGISTRATION_SEAT_IN_USE' })
  await cancel()
  // Said after the cancellation, so Rita must not receive it.
  await hana.ask('meeting-state:chat-message', { message: { id: 'next', message: 'Among us' } })
  expect(await rita.all('meeting-state:chat-message-broadcast')).toEqual([])
  // Polled, because the line is closed some time after the cancellation was answered.
  await expect.poll(() => ears.isPutOut).toBe(true)
  expect(await rita.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: false })
})

// Rita and Fred take turns on one seat. Rita comes back without the link: she is refused while
// Fred sits there and accepted once he has left, so the server still knows which seat her device
// belongs to. After the cancellation neither gets in.
it('lets people back only on their own seat, even if they no longer send its link', async () => {
  const { link, guest, cancel } = await launch()
  const [first, second] = [guest('Rita'), guest('Fred')]
  await first.askDoor(link)
  await first.connect()
  await first.join()
  first.tell('meeting-state:leave')
  await first.all('')
  await second.askDoor(link)
  await second.connect()
  await second.join()
  expect((await first.askDoor()).body).toMatchObject({ code: 'REGISTRATION_SEAT_IN_USE' })
  second.tell('meeting-state:leave')
  await second.all('')
  expect((await first.askDoor()).status).toBe(200)
  await cancel()
  for (const page of [first, second]) expect((await page.askDoor()).status).toBe(403)
})

it('gives one attendee a seat by a link, even after another one has closed the page', async () => {
  const { link } = await launch()
  // Speaks to the viewer routes directly, without a page or a socket. The device follows from the
  // viewer id, so `rita` and `fred` are different devices.
  const post = async (action: string, viewerSessionId: string, more: object) => {
    const body = { viewerSessionId, registrationDevice: `browser-of-${viewerSessionId}`, ...more }
    return (await test.platform.call('POST', `/api/webinar-viewer/${room}/${action}`, { body })).body
  }
  const { admissionToken } = await post('admit', 'rita', link)
  // The token that `admit` returned as `admissionToken` goes back as `viewerAdmissionToken`.
  // Leaving frees the seat, which Fred then takes with the same link.
  await post('leave', 'rita', { viewerAdmissionToken: admissionToken })
  expect(await post('admit', 'fred', link)).toMatchObject({ admitted: true })
  // Without the link the answer is still that the seat is in use, not that a registration is
  // missing: her earlier visit is remembered.
  expect(await post('admit', 'rita', {})).toMatchObject({ code: 'REGISTRATION_SEAT_IN_USE' })
})

it('lets nobody listen on whose seat a friend has taken, watching under the same id', async () => {
  const { link, guest } = await launch()
  const rita = guest('Rita')
  const door = await rita.askDoor(link)
  await rita.connect()
  expect(await rita.join()).toBe('in')
  const ears = new TestLine(test.platform.origin)
  expect(await ears.join(door.body)).toBe(true)
  // The switch names the friend's own device and takes the seat over, whereas Fred was refused
  // above when he asked without it. The viewer id stays Rita's, so her line must be ended because
  // of the device, even though the id is unchanged.
  const friend = { registrationDevice: 'browser-of-Fred', registrationSwitch: 'browser-of-Fred' }
  const body = { viewerSessionId: rita.participantId, ...friend, ...link }
  const { status } = await test.platform.call('POST', `/api/webinar-viewer/${room}/admit`, { body })
  expect(status).toBe(200)
  await expect.poll(() => ears.isPutOut).toBe(true)
})

it('stays open only for its own people when the event moves to another room while they watch', async () => {
  const { event, hana, link, guest } = await launch()
  const watch = async (viewerSessionId: string, more: object) => {
    const body = { viewerSessionId, registrationDevice: `browser-of-${viewerSessionId}`, ...more }
    return (await test.platform.call('POST', `/api/webinar-viewer/${room}/admit`, { body })).body
  }
  const rita = { ...link, webinarId: event.id }
  const { admissionToken } = await watch('rita', rita)
  const rooms = test.platform.records.of(ROOMS)
  const elsewhere = rooms.find({ roomPermalink: 'customer-academy' })!
  const path = `/api/entities/scheduled-meeting/${event.id}`
  const { token } = hana.settings
  const change = (body: object) => test.platform.call('PUT', path, { token, body })
  // Moves the event away while Rita watches. The requests below still go to the old room, which
  // has to admit her by her token and refuse Sid on both ways in.
  await change({ roomId: elsewhere.id })
  expect(await watch('rita', { ...rita, viewerAdmissionToken: admissionToken })).toMatchObject({
    admitted: true,
  })
  const needsSeat = { code: 'WEBINAR_REGISTRATION_REQUIRED' }
  expect(await watch('sid', {})).toMatchObject(needsSeat)
  expect((await guest('Sid').askDoor()).body).toMatchObject(needsSeat)
  // The old room has to follow the event's co-hosts in both directions, when one is added and when
  // the list is emptied again.
  for (const coHostEmails of [['cole@example.com'], []]) {
    await change({ coHostEmails })
    expect(rooms.find({ roomPermalink: room })?.sessionCoHosts).toEqual(coHostEmails)
  }
})

it('stores no question under the address of another registered person', async () => {
  const { link, guest } = await launch()
  const rita = guest('Rita')
  await rita.askDoor(link)
  await rita.connect()
  await rita.join()
  const ask = async (asker_email: string) => {
    const body = { folder_id: room, question: 'Why?', asker_name: 'Rita', asker_email }
    const headers = { 'X-Halvo-Admission': rita.grant ?? '' }
    const { id } = (await test.platform.call('POST', '/api/entities/webinar-question', { body, headers }))
      .body
    // Looks at the stored record instead of the answer, because the address that was kept is what
    // counts.
    return test.platform.records.of(QUESTIONS).need(id).askerEmail
  }
  // It is known who sits there, whatever address they type.
  for (const typed of ['rita@example.com', 'paul@example.com', ''])
    expect(await ask(typed)).toBe('rita@example.com')
})
