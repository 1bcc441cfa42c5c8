/*
 * Checks what a webinar speaker's personal link allows, from the host's invitation to the role in
 * the live meeting. A test usually posts a person to the speakers' API, opens a page with the link
 * that comes back, and asks the door or enters. The host's page then starts, ends or changes the
 * meeting, and the test reads the door's answer or the roles in the snapshot. The webinar's id and
 * the host's token are shared and set anew before each test.
 */
import { beforeEach, expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'
import { readMessages } from '../../testMailbox'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { sessionsIn } from '../eventRecords'

const test = startLiveTest()
/**
 * The room of the webinar, so that a host who enters it meets the people who come by a speaker's
 * link.
 */
const room = 'show'
/**
 * The extra spaces and capitals are needed: the first test expects the stored name and address to
 * be tidied.
 */
const SAM = { name: ' Sam  Ito ', email: 'Sam@Example.com' }

/** A webinar that is for registered guests only. */
let webinarId: string
let hostToken: string

// The webinar is found by its title, because its id is known only once it has been created.
beforeEach(async () => {
  hostToken = await test.platform.signIn()
  const { data } = (await test.platform.call('GET', '/api/rooms/webinars', { token: hostToken })).body
  webinarId = data.find(({ title }: { title: string }) => title === 'Product tour').id
})

/**
 * The default token is read at each call, so it is the one that was set before the current test.
 * Passing undefined as the token also means the host.
 */
const call = (method: string, path = '', body?: object, token = hostToken) =>
  test.platform.call(method, `/api/webinar-speakers/${webinarId}${path}`, { body, token })

/**
 * The device follows from the name: two pages with the same name count as one browser, and another
 * name stands for somebody else's browser with the same link.
 */
const onLink = (link: string, name = 'Sam') =>
  test.page(name, {
    room,
    door: { registrationDevice: `device of ${name}`, registrationToken: new URL(link).searchParams.get('r') },
  })

it('keeps one speaker for each address, for the host only', async () => {
  const { speaker, existed } = (await call('POST', '', SAM)).body
  expect([speaker.name, speaker.email, existed]).toEqual(['Sam Ito', 'sam@example.com', false])
  // The address alone decides who is the same speaker: another name and other capitals still lead
  // to the first record.
  const again = await call('POST', '', { name: 'S.', email: 'sam@example.com' })
  expect(again.body).toMatchObject({ speaker: { id: speaker.id }, existed: true })
  // An address without a domain is refused and leaves no record, so the list below still has one
  // speaker.
  expect((await call('POST', '', { name: 'Kim', email: 'kim' })).status).toBe(400)
  expect((await call('GET')).body.speakers).toHaveLength(1)

  // This person is signed in but has no part in the webinar, so the answer is 403 for reading as
  // well as for removing.
  const stranger = await test.platform.signIn('nora@example.com')
  expect((await call('GET', '', undefined, stranger)).status).toBe(403)
  expect((await call('DELETE', `/${speaker.id}`, undefined, stranger)).status).toBe(403)
})

it('brings one person on stage before the start, until the host removes them', async () => {
  const hana = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  const { id, link } = (await call('POST', '', SAM)).body.speaker
  const sam = await onLink(link).enter()
  // Asking for the role that Sam should have already is the check: the answer says that nothing
  // changed, so entering by the link was enough.
  const assigned = await hana.ask('meeting-state:role-assign', {
    participantId: sam.participantId,
    role: 'presenter',
  })
  expect(assigned, 'Sam is a presenter already').toMatchObject({ unchanged: true })
  // Sam is in the room with this link, and Friend's page has another device, so the seat counts as
  // taken.
  expect((await onLink(link, 'Friend').askDoor()).body.code).toBe('REGISTRATION_SEAT_IN_USE')

  await call('DELETE', `/${id}`)
  // The device is Sam's own again, so the refusal comes from the removal and not from a taken
  // seat.
  expect((await onLink(link).askDoor()).body.code).toBe('WEBINAR_REGISTRATION_NOT_APPROVED')
})

it('keeps the place of a speaker who has not joined yet from all who read their id', async () => {
  // Without registration, a stranger can get in with no link. Otherwise the door would turn them
  // away before the id mattered.
  sessionsIn(test.platform).update(webinarId, { requireRegistration: false })
  const hana = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const sam = onLink((await call('POST', '', SAM)).body.speaker.link)
  // This is a function because Sam's id is read at each call: the first stranger takes the old id,
  // and the later one tries the new id.
  const stranger = () =>
    test.page('Mal', {
      room,
      participantId: sam.participantId,
      door: { registrationDevice: 'another browser' },
    })
  // A tab keeps its id for the next session, so somebody may bring it to the door before its owner.
  const early = await stranger().enter()
  expect((await sam.askDoor()).body.code).toBe('PARTICIPANT_ID_IN_USE')
  sam.beginAsAnother()
  // Asking the door is enough to reserve the new id, before Sam has connected or joined. The
  // stranger's next attempt depends on that.
  await sam.askDoor()
  expect((await stranger().askDoor()).body.code).toBe('PARTICIPANT_ID_IN_USE')
  await sam.connect()
  expect(await sam.join()).toBe('in')
  // Sam's role is under the new id. The stranger who came early with the old one must have none.
  const { roleAssignments } = (await hana.snapshot()).body.snapshot
  expect([roleAssignments[sam.participantId], roleAssignments[early.participantId]]).toEqual([
    'presenter',
    undefined,
  ])
})

it('has speakers knock once the webinar is over: its hosts may be among themselves', async () => {
  const hana = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  const { link } = (await call('POST', '', SAM)).body.speaker
  // Sam gets in with this link first, so the later answer is due to the end of the webinar and not
  // to a bad link.
  await onLink(link).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const body = { webinarEnd: true }
  await test.platform.call('POST', `/api/agora/force-end-meeting/${room}`, { token: hostToken, body })
  expect((await onLink(link).askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
})

it('leads speakers on to the room to which their webinar has moved, until the host removes them', async () => {
  const { id, link } = (await call('POST', '', SAM)).body.speaker
  // Does what the link's page would ask: the room in the address becomes the name to look up, and
  // the other parameters, including the personal token, go along unchanged.
  const lookUp = (address = link) => {
    const { room: name = '', ...query } = Object.fromEntries(new URL(address).searchParams)
    const path = `/api/element/meeting-by-name?${new URLSearchParams({ ...query, name })}`
    return test.platform.call('GET', path)
  }
  // A door is named only when the webinar is elsewhere. Here the link still leads to the right
  // room.
  expect((await lookUp()).body.door).toBeUndefined()
  const rooms = test.platform.records.of(ROOMS)
  const { id: room_id } = rooms.find({ roomPermalink: 'demo' })!
  const path = `/api/entities/scheduled-meeting/${webinarId}`
  await test.platform.call('PUT', path, { token: hostToken, body: { room_id } })
  const [listed] = (await call('GET')).body.speakers
  // The door comes without the origin, so that is added before comparing. The old link must lead
  // to exactly the link that the host's list shows now.
  expect(test.platform.origin + (await lookUp()).body.door).toBe(listed.link)
  expect((await lookUp(listed.link)).body).toMatchObject({ meeting: { isElsewhere: false } })
  expect((await lookUp(listed.link)).body.door).toBeUndefined()

  await call('DELETE', `/${id}`)
  expect((await lookUp()).body.door).toBeUndefined()
  const again = (await call('POST', '', SAM)).body.speaker
  // The room is taken out of the records directly, while the webinar still points to it.
  rooms.remove(room_id)
  expect((await lookUp(again.link)).status, 'a link to a room that is gone leads nowhere').toBe(400)
})

it('mails a removed speaker no new link when the webinar changes', async () => {
  const change = (body: object) =>
    test.platform.call('PUT', `/api/entities/scheduled-meeting/${webinarId}`, { token: hostToken, body })
  await change({ presenterEmails: ['sam@example.com', 'kim@example.com'] })
  const { speakers } = (await call('GET')).body
  await call('DELETE', `/${speakers.find(({ email }: typeof SAM) => email === 'sam@example.com').id}`)
  await change({ title: 'Another title' })
  const mailsTo = async (email: string) => (await readMessages(test.platform, email)).length
  // Both were mailed when they were named as presenters. The new title brings a second mail to Kim
  // only, hence 1 and 2.
  expect([await mailsTo('sam@example.com'), await mailsTo('kim@example.com')]).toEqual([1, 2])
})

it('mails speakers who got their link from the host when the webinar moves or is cancelled', async () => {
  const { link } = (await call('POST', '', SAM)).body.speaker
  // Relies on the newest message being first, because each check below reads the mail of the
  // change just made.
  const latestMail = async () => (await readMessages(test.platform, 'sam@example.com'))[0]
  const change = (body: object) =>
    test.platform.call('PUT', `/api/entities/scheduled-meeting/${webinarId}`, { token: hostToken, body })
  // A change that doesn't matter to speakers sends nothing. The empty mailbox also shows that the
  // invitation itself sent no mail: the host got the link.
  await change({ show_attendee_count: false })
  expect(await latestMail()).toBeUndefined()
  // The webinar was planned 24 hours ahead, so 50 hours is surely another time. The mail must
  // contain the same link as before.
  await change({ scheduled_start: new Date(Date.now() + 50 * 3_600_000).toISOString() })
  expect(await latestMail()).toMatchObject({ text: expect.stringContaining(link) })
  await change({ status: 'cancelled' })
  expect((await latestMail())?.subject).toBe('Cancelled: Product tour')
  expect((await call('GET')).body.speakers).toHaveLength(1)
})

it('leaves a removed speaker no other page that brings them on stage', async () => {
  // With registration off and the webinar started, the door still admits both pages after the
  // removal. So the test can check the role they get, not just a refusal.
  sessionsIn(test.platform).update(webinarId, { requireRegistration: false })
  const hana = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  const { id, link } = (await call('POST', '', SAM)).body.speaker
  // Both have the same name and so the same device, which keeps the second from being refused as a
  // taken seat.
  const [phone, laptop] = [onLink(link), onLink(link)]
  expect((await phone.askDoor()).body).toMatchObject({ rtcRole: 'publisher' })
  // The laptop enters while the phone has only asked the door, so the removal has to reach a page
  // in either state.
  await laptop.enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await call('DELETE', `/${id}`)
  for (const page of [phone, laptop])
    expect((await page.askDoor({ registrationToken: '' })).body).toMatchObject({ rtcRole: 'subscriber' })
})

it('brings nobody on stage by the link of a co-host who was banned', async () => {
  const hana = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  // The host makes both links. Nora comes in by the first, and the second shows later that the
  // host's other speakers keep their place.
  const [own, known] = [
    (await call('POST', '', SAM)).body,
    (await call('POST', '', { ...SAM, email: 's@b.co' })).body,
  ]
  const token = await test.platform.signIn('nora@example.com')
  const nora = onLink(own.speaker.link, 'Nora')
  Object.assign(nora.settings, { token })
  await nora.enter()
  await hana.ask('meeting-state:cohost-set', { participantId: nora.participantId, isCohost: true })
  const invite = async (email: string) =>
    (await call('POST', '', { name: 'Sue', email }, token)).body.speaker.link
  // One link is used before the ban and the other only after it, when the person who made it has
  // lost her part.
  const [before, after] = [await invite('sue@example.com'), await invite('sid@example.com')]
  expect((await onLink(before, 'Sue').askDoor()).status).toBe(200)
  expect(await hana.ask('meeting-state:ban', { participantId: nora.participantId })).toMatchObject({
    ok: true,
  })
  // The webinar hasn't started, so a speaker would get in and an ordinary guest is told that it
  // isn't live. Sid is now treated as a guest.
  expect((await onLink(after, 'Sid').askDoor()).body.code).toBe('WEBINAR_BROADCAST_NOT_LIVE')
  expect((await onLink(known.speaker.link).askDoor()).status).toBe(200)

  // The next webinar of a series doesn't keep speakers whom a guest has invited, only the host's.
  await call('POST', '', { name: 'Sid', email: 'sid@example.com' })
  await hana.ask('meeting-state:end')
  const left = (await call('GET')).body.speakers.map(({ email }: { email: string }) => email)
  // Sid stays because the host has invited the same address too. Sue was invited only by Nora, so
  // she is gone.
  expect(left.toSorted()).toEqual(['s@b.co', 'sam@example.com', 'sid@example.com'])
})

it('brings nobody on stage by the own link of a co-host who was removed, also once they may come back', async () => {
  sessionsIn(test.platform).update(webinarId, { requireRegistration: false })
  const hana = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const token = await test.platform.signIn('nora@example.com')
  const { participantId } = await test.page('Nora', { room, token }).enter()
  await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
  const { link } = (await call('POST', '', SAM, token)).body.speaker
  await hana.ask('meeting-state:kick', { participantId })
  // Six minutes are enough for somebody who was put out to be let in again, so the answer below is
  // about the role and not about the kick.
  await test.moveClock(6 * 60_000)
  expect((await onLink(link).askDoor()).body.rtcRole).toBe('subscriber')
})

it('keeps a speaker an attendee after the host has made them one and put them out', async () => {
  const hana = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  const { link } = (await call('POST', '', SAM)).body.speaker
  const { participantId } = await onLink(link).enter()
  await hana.ask('meeting-state:role-assign', { participantId, role: 'attendee' })
  await hana.ask('meeting-state:kick', { participantId })
  await test.moveClock(6 * 60_000)
  // This is a new page with the same link, so the attendee role has to be remembered for the
  // link's owner and not just for the page that was put out.
  const again = await onLink(link).enter()
  const { snapshot } = (await hana.snapshot()).body
  expect(snapshot.roleAssignments[again.participantId]).toBe('attendee')
})

it('keeps a speaker an attendee whom the host has taken off the stage, whichever tab they use', async () => {
  const hana = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  const { link } = (await call('POST', '', SAM)).body.speaker
  // The second tab is made now but enters only after the first has lost its role.
  const [first, second] = [await onLink(link).enter(), onLink(link)]
  await hana.ask('meeting-state:role-assign', { participantId: first.participantId, role: 'attendee' })
  await second.enter()
  // A tab may ask the door, and get no further.
  for (const page of [first, second]) await page.askDoor()
  const { participantId } = await onLink(link).enter()
  const { snapshot } = (await hana.snapshot()).body
  // The comparison is exact: only the newest tab has an entry, and those of the two earlier tabs
  // are gone.
  expect(snapshot.roleAssignments).toEqual({ [participantId]: 'attendee' })
})

it('shows a guest who helps to run the webinar only links of speakers that they have made themselves', async () => {
  const presenterEmails = ['sam@example.com']
  sessionsIn(test.platform).update(webinarId, { requireRegistration: false, presenterEmails })
  const hana = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const { link } = (await call('POST', '', SAM)).body.speaker
  const token = await test.platform.signIn('nora@example.com')
  const { participantId } = await test.page('Nora', { room, token }).enter()
  await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
  // The host has invited this address already, but Nora gets a speaker of her own and isn't told
  // that another exists.
  const { speaker: own, existed } = (await call('POST', '', SAM, token)).body
  const linksFor = async (reader?: string) =>
    (await call('GET', '', undefined, reader)).body.speakers.map((one: { link: string }) => one.link)
  // Called without a reader, the list is the host's and has both links. Nora's has only her own.
  expect([existed, await linksFor(token), await linksFor()]).toEqual([false, [own.link], [own.link, link]])

  await onLink(own.link).enter()
  await onLink(link, 'The real Sam').enter()
  const { guests } = await hana.ask('meeting-state:meeting-guests')
  const addressOf = (called: string) => guests.find(({ name }: { name: string }) => name === called).email
  // Both links are for the same address, but only the host's counts as proof of it. Whoever comes
  // by Nora's link is shown without an address.
  expect([addressOf('Sam'), addressOf('The real Sam')], 'proved addresses').toEqual([null, 'sam@example.com'])

  const { id } = (await call('GET')).body.speakers.find((one: { link: string }) => one.link === link)
  const remove = async (speakerId: string) => (await call('DELETE', `/${speakerId}`, undefined, token)).status
  // For the host's speaker Nora gets 404, the answer for something that doesn't exist, and 200 for
  // the one she made.
  expect([await remove(id), await remove(own.id)]).toEqual([404, 200])
  // Removing Nora's speaker must not take the same address off the host's list of presenters.
  expect(sessionsIn(test.platform).get(webinarId)).toMatchObject({ presenterEmails })
})

it('treats somebody who spoke in the room before like any other guest', async () => {
  const { link } = (await call('POST', '', SAM)).body.speaker
  const first = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  await first.ask('meeting-state:session-update', { webinarStarted: true })
  await onLink(link).enter()
  await first.ask('meeting-state:end')
  // The host comes back without naming the webinar, so this is another meeting in the same room.
  // Having been on stage in the last one must not count here.
  await test.host({ room }).enter()
  expect((await onLink(link).askDoor()).body.code).toBe('WEBINAR_BROADCAST_NOT_LIVE')
})

it('has speakers wait whose host is in the room the day before, at the door as in the waiting room', async () => {
  // No webinar is named, and the one planned here starts 24 hours later, so the host's presence
  // must not open it for speakers.
  await test.host({ room }).enter()
  const sam = await onLink((await call('POST', '', SAM)).body.speaker.link).connect()
  expect((await sam.askDoor()).body.code).toBe('WEBINAR_BROADCAST_NOT_LIVE')
  await sam.knock()
  // "Admitted" would send the page back to the door, without end.
  expect(sam.everHeard).toMatchObject([{ event: 'waiting-room-session-pending' }])
})

it('lets nobody past the waiting room of a call that the host has in the same room before the webinar', async () => {
  const scheduled_start = new Date(Date.now() + 3_600_000).toISOString()
  const path = `/api/entities/scheduled-meeting/${webinarId}`
  await test.platform.call('PUT', path, { token: hostToken, body: { room_id: 'demo', scheduled_start } })
  // The helper always sets the first room, so the room is replaced while the link's token and
  // device are kept.
  const onStage = { ...onLink((await call('POST', '', SAM)).body.speaker.link).settings, room: 'demo' }
  const controls = { waitingRoomEnabled: true }
  // With null the host holds a separate call, and with the webinar's id the webinar itself. All
  // other steps are the same, so only this can explain different answers.
  const enter = async (scheduledMeetingId: string | null) => {
    const hana = await test.host({ join: { scheduledMeetingId } }).enter()
    await hana.ask('meeting-state:host-controls-update', { controls })
    const { status } = await test.page('Sam', onStage).askDoor()
    // The meeting must end here, or the second run would join the first one's meeting.
    await hana.ask('meeting-state:end')
    return status
  }
  // The two runs happen one after the other, in this order: the call refuses the speaker with 403,
  // and the webinar admits them with 200.
  expect([await enter(null), await enter(webinarId)]).toEqual([403, 200])
})

it('lets a speaker in who uses the tab of the one before, though others wait for the host', async () => {
  const hana = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const linkOf = async (name: string) =>
    (await call('POST', '', { name, email: `${name}@example.com` })).body.speaker.link
  const sam = await onLink(await linkOf('Sam')).enter()
  await sam.ask('meeting-state:leave', { leftOnPurpose: true })
  // These three values identify the tab, and Kim's page takes them over below together with her
  // own link.
  const { participantId, clientSessionId, grant } = sam
  const kim = onLink(await linkOf('Kim'), 'Kim')
  const inTab = test.page('Kim', { ...kim.settings, participantId, clientSessionId, grant: grant ?? '' })
  // The first round of door and join isn't checked, because the page may be sent back to the door.
  // Only the second has to succeed.
  await inTab.askDoor()
  await inTab.connect()
  await inTab.join()
  // The page asks the door again when it is told to.
  await inTab.askDoor()
  expect(await inTab.join()).toBe('in')
  const { snapshot } = (await hana.snapshot()).body
  // The id was Sam's before, so this shows that whoever takes over the tab is a presenter by their
  // own link.
  expect(snapshot.roleAssignments[participantId]).toBe('presenter')
})
