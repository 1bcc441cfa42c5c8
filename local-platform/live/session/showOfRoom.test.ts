/*
 * Checks how a planned event takes over the room 'demo' after a host has opened it, often without
 * saying for which event, and whom it lets in, keeps or removes. A test plans events over the HTTP
 * API, brings in hosts and guests as test pages, moves the clock, and then reads a page's
 * snapshot, the door's answer or the event's record. The times given to `moveClock` count from the
 * start of the test, not from the last move. The helpers plan an event, hand out personal links,
 * go on air and look at the event as its audience does, so the tests mainly differ in who is there
 * and when.
 */
import { expect, it } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { sessionsIn } from '../../events/eventRecords'
import { registrationsIn } from '../../events/registrations/registration'
import { fakeBrowsers } from '../../services/recorder/testing/fakeBrowsers'
import { readMessages } from '../../testMailbox'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()

/**
 * Plans an event in 'demo' and returns its id. Without `more` it is a webinar for anybody that
 * begins in 10 minutes, which is why tests move the clock to minute 8 or 9 for "before" and to 11
 * for "after".
 */
async function planShow(more: object = {}) {
  const { platform } = test
  const token = await platform.signIn()
  const scheduled_start = new Date(Date.now() + 10 * MINUTE_MS)
  const plan = { title: 'Show', room_id: 'demo', session_type: 'webinar', require_registration: false }
  // `more` is spread last, so that a test's own `scheduled_start`, kind or room wins over the
  // defaults.
  const body = { ...plan, scheduled_start, ...more }
  return (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body.id
}
/** Invites a speaker, and returns the token of their own link. */
async function inviteSpeaker(webinarId: string) {
  const { platform } = test
  const asked = { token: await platform.signIn(), body: { name: 'Sam', email: 'sam@example.com' } }
  const { speaker } = (await platform.call('POST', `/api/webinar-speakers/${webinarId}`, asked)).body
  // The personal token is the link's parameter `r`. Tests pass it on as `registrationToken`
  // together with the event's id, because a page's door settings take both.
  return new URL(speaker.link).searchParams.get('r')
}
/** What becomes of somebody in the audience, and what the event's own page says. */
async function watch(webinarId: string) {
  // Asks for a seat without any personal token and returns the seat's status before the event's.
  // So ['waiting', 'published'] means that the audience may wait while the event isn't on, and
  // ['live', 'live'] that both agree it has begun.
  const { platform } = test
  const body = { viewerSessionId: 'vera', name: 'Vera', webinarId }
  const seat = (await platform.call('POST', '/api/webinar-viewer/demo/admit', { body })).body
  const event = (await platform.call('GET', `/api/auth/webinar/${webinarId}/public?stateOnly=true`)).body
  return [seat.status, event.status]
}
/**
 * Reads the kind from the page's own snapshot. Sessions say 'livestream' where events say
 * 'live_stream', so tests have to translate between the two when they compare them.
 */
const kindOf = async (page: TestPage) => (await page.snapshot()).body.snapshot.sessionType
async function start(host: TestPage) {
  // A webinar is launched by a session update, whose handler answers once the launch is done. The
  // handler counts it as a launch only while `webinarLaunchedAt` is null.
  if ((await kindOf(host)) !== 'livestream')
    return host.ask('meeting-state:session-update', { webinarStarted: true })
  // The handler for live streams returns no answer. The test therefore waits for the notice that
  // follows; without that, a look at the event right afterwards could come too early.
  host.tell('meeting-state:livestream-update', { isLiveStreaming: true })
  await host.next('meeting-state:livestream-changed')
}

// The last column says what happens before the start: 'alone' leaves the host by themselves past
// the planned time, 'after a talk' has a guest stay beyond it, and 'in a hurry' has the host start
// before it. The room's type needn't match the event's kind.
it.each([
  ['webinar', 'Meeting', 'alone'],
  ['webinar', 'Webinar', 'in a hurry'],
  ['webinar', 'Live Stream', 'in a hurry'],
  ['live_stream', 'Meeting', 'after a talk'],
  ['live_stream', 'Live Stream', 'in a hurry'],
])(
  'lets in the audience of a %s whose host has only opened its room, of type %s, %s',
  async (kind, type, how) => {
    const { platform, host, page, moveClock } = test
    const token = await platform.signIn()
    const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
    await platform.call('POST', `/api/rooms/${roomId}`, { token, body: { roomType: type } })
    const id = await planShow({ session_type: kind })
    const hana = await host().enter()
    // Minute 8 is two minutes before the planned start, and nothing here waits for the session to
    // change its kind. Going on air must bring the event by itself, which both handlers do through
    // `bringLaunchedEvent`.
    if (how === 'in a hurry') await moveClock(8 * MINUTE_MS)
    else {
      const gus = how === 'alone' ? null : await page('Gus').enter()
      await moveClock(11 * MINUTE_MS)
      if (gus) {
        // It is minute 11, one minute past the start, but Gus is still talking with the host. The
        // event may take over only after he has left, which the test looks for from minute 12 on.
        expect(await kindOf(gus), 'the talk is theirs').toBe('meeting')
        await gus.ask('meeting-state:leave', { leftOnPurpose: true })
        await moveClock(12 * MINUTE_MS)
      }
      // The room changes by itself and not in answer to a request, so the test has to poll for it.
      await expect.poll(() => kindOf(hana)).toBe(kind === 'webinar' ? 'webinar' : 'livestream')
    }
    // Opening the room, even past the start, is not going on air: the audience waits until the
    // host starts.
    expect(await watch(id)).toEqual(['waiting', 'published'])
    await start(hana)
    expect(await watch(id)).toEqual(['live', 'live'])
  },
)

it('holds no meeting that is for another guest by now because the former one comes with an old link', async () => {
  const { platform, host, page } = test
  const plan = { session_type: 'meeting', scheduled_start: new Date(), invitees: [{ email: 'bob@x.io' }] }
  const id = await planShow({ ...plan, title: 'Bob' })
  // The event passes from Bob to Ann under the same id, so Bob's link still carries the earlier
  // title. `isLinkTo` accepts an earlier title only for events that aren't for one person;
  // otherwise Bob would be received under Ann's name.
  const changed = { title: 'Ann', invitees: [{ email: 'ann@x.io' }] }
  const token = await platform.signIn()
  await platform.call('PUT', `/api/entities/scheduled-meeting/${id}`, { token, body: changed })
  const hana = await host().enter()
  await page('Bob', { join: { sessionName: 'Bob' } }).enter()
  expect((await hana.snapshot()).body.snapshot.sessionName).not.toBe('Ann')
  // The name alone would not be enough: the event must also stay 'scheduled', as Ann's meeting
  // would otherwise count as begun before she has come.
  expect(sessionsIn(platform).need(id).currentStatus).toBe('scheduled')
})

it('calls a meeting as it is called now, also if its host comes with a link from before', async () => {
  const { platform, host } = test
  const token = await platform.signIn()
  const plan = { session_type: 'meeting', scheduled_start: new Date() }
  const ids = [await planShow({ ...plan, title: 'Bob' }), await planShow({ ...plan, title: 'Bea' })]
  // Enters as a host whose link names the event by id but still has the old title, and returns
  // what the session is called then. The id has to win over the title.
  const nameFor = async (id: string | undefined, name: string) => {
    const hana = await host({
      join: { scheduledMeetingId: id, launchScheduledMeetingId: id, sessionName: name },
    }).enter()
    return (await hana.snapshot()).body.snapshot.sessionName
  }
  // The titles go by position: 'Ann' replaces 'Bob' and 'Amy' replaces 'Bea'. Both events begin at
  // the same time, so the time alone can't tell which of them the host means.
  for (const [index, title] of ['Ann', 'Amy'].entries())
    await platform.call('PUT', `/api/entities/scheduled-meeting/${ids[index]}`, { token, body: { title } })
  const moved = await planShow({ ...plan, title: 'Cem' })
  const other = await platform.call('POST', '/api/rooms', { token, body: { roomName: 'Other' } })
  const place = { token, body: { room_id: other.body.data.id } }
  await platform.call('PUT', `/api/entities/scheduled-meeting/${moved}`, place)
  // This event has been moved to another room, so its link gives 'demo' no title and the room
  // keeps its own name. It is tried first, before the other two links name the session.
  expect(await nameFor(moved, 'Cem')).toBe('demo')
  expect(await nameFor(ids[0], 'Bob')).toBe('Ann')
  expect(await nameFor(ids[1], 'Bea')).toBe('Amy')
})

it('holds an ordinary meeting, with its recording, when its first guest comes to hosts who have only opened the room', async () => {
  const { platform, host, page } = test
  const plan = { session_type: 'meeting', auto_record: true, scheduled_start: new Date() }
  const id = await planShow({ ...plan, title: 'First talk' })
  // The guest's invitation names the meeting as it was called then.
  const renamed = { token: await platform.signIn(), body: { title: 'Coaching' } }
  await platform.call('PUT', `/api/entities/scheduled-meeting/${id}`, renamed)
  const hana = await host().enter()
  const walkIn = await page('Walt', { join: { sessionName: 'demo' } }).enter()
  // Walt has come by the room's plain link, so the event's `auto_record` must not record him. A
  // snapshot without the setting counts as false.
  expect((await hana.snapshot()).body.snapshot.hostControls.recordsByItself ?? false).toBe(false)
  await walkIn.ask('meeting-state:leave', { leftOnPurpose: true })
  // Ends Walt's session, so that the next guest is the first one of a new session and not a later
  // one of this.
  await hana.ask('meeting-state:end')
  const again = await host().enter()
  // Ada is a signed-in colleague and not a guest. She is there before Gus, and he must still count
  // as the first guest who begins the meeting.
  await page('Ada', { token: await platform.signIn('ada@example.com') }).enter()
  const gus = await page('Gus', { join: { sessionName: 'First talk' } }).enter()
  const { snapshot } = (await again.snapshot()).body
  // Gus's link says 'First talk', but the session shows the present title 'Coaching'. The
  // recording setting shows that the event itself has begun and not merely lent its name.
  expect(snapshot).toMatchObject({ sessionName: 'Coaching', hostControls: { recordsByItself: true } })
  expect(Object.keys(snapshot.participants)).toHaveLength(3)
  expect((await gus.snapshot()).status).toBe(200)
  expect(sessionsIn(platform).need(id).currentStatus).toBe('live')
  expect(await again.ask('meeting-state:end'), 'at the first press').toMatchObject({ ended: true })
})

// The room's type would suggest an audience, while the planned event is a meeting. The flags say
// whether Kim has a personal link from registering and whether the waiting room is on.
it.each([
  ['Webinar', false, false],
  ['Live Stream', false, false],
  ['Webinar', false, true],
  ['Webinar', true, true],
])(
  'makes a guest of a meeting no audience if its host has only opened its room, of type %s (registered %s, waits %s)',
  async (roomType, require_registration, waitingRoomEnabled) => {
    const { platform, host, page } = test
    const token = await platform.signIn()
    const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
    await platform.call('POST', `/api/rooms/${roomId}`, { token, body: { roomType, waitingRoomEnabled } })
    const id = await planShow({ session_type: 'meeting', require_registration })
    const hana = await host().enter()
    // Without registration, only the title in Kim's link tells that she has come for this event.
    const kim = require_registration
      ? await register(id, 'Kim')
      : page('Kim', { join: { sessionName: 'Show' } })
    if (waitingRoomEnabled) {
      // This second connection stands for the host's view of the waiting room: it uses the host's
      // id, token and admission grant, and so receives the list of those who wait.
      const lobby = await page('Lobby').connect()
      lobby.tell('host-join', { hostId: hana.participantId, authToken: token, admissionGrant: hana.grant })
      await kim.connect()
      kim.tell('join-waiting-room', { odId: kim.participantId, odName: 'Kim', ...kim.settings.door })
      // Kim on the waiting list is the whole proof here: she waits for the host as a guest of a
      // meeting does. The checks below are for rooms that she may enter straight away.
      await lobby.next('waiting-room-update', ({ waitingList }) => waitingList?.[0]?.odName === 'Kim')
      return
    }
    // The role is checked at the door already, as somebody who came as audience would not get
    // 'publisher' there.
    expect((await kim.askDoor()).body).toMatchObject({ rtcRole: 'publisher' })
    await kim.enter()
    expect((await hana.snapshot()).body.snapshot).toMatchObject({
      sessionType: 'meeting',
      sessionName: 'Show',
    })
  },
)

it('makes speakers who were there before its time no audience of their webinar, and holds it with them', async () => {
  const { host, page, moveClock } = test
  const id = await planShow()
  const registrationToken = await inviteSpeaker(id)
  const hana = await host().enter()
  const sam = await page('Sam', { door: { registrationToken, webinarId: id } }).enter()
  await moveClock(11 * MINUTE_MS)
  // Sam came while the session was still a meeting. When the webinar takes over at its time, he
  // has to be told his new role, and it must be the one his personal link gives him.
  expect(await sam.next('meeting-state:role-changed')).toMatchObject({ role: 'presenter' })
  expect((await hana.snapshot()).body.snapshot).toMatchObject({ sessionType: 'webinar', sessionName: 'Show' })
  await start(hana)
  expect(await watch(id)).toEqual(['live', 'live'])
  const { participants } = (await sam.snapshot()).body.snapshot
  // Starting the webinar applies the roles anew to everybody in the room, so Sam's is checked once
  // more after the launch.
  expect(participants[sam.uid]).toMatchObject({ role: 'presenter' })
  // The lock shows that the door still knows Sam as a speaker: he gets 200 although the meeting is
  // closed to newcomers.
  await hana.ask('meeting-state:host-controls-update', { controls: { meetingLocked: true } })
  expect((await sam.askDoor()).status, 'who loads the page anew is still a speaker').toBe(200)
})

it('keeps a speaker backstage who was put there in the open room and whose laptop sleeps as the webinar begins', async () => {
  const { host, page, moveClock } = test
  const id = await planShow()
  const hana = await host().enter()
  const door = { registrationToken: await inviteSpeaker(id), webinarId: id }
  const sam = await page('Sam', { door }).enter()
  const { participantId } = sam
  await hana.ask('meeting-state:green-room', { participantId, inGreenRoom: true })
  // The connection just breaks off, without the 'leave' message of somebody who goes on purpose.
  // Sam is away for a minute first, and is still away when the webinar takes over.
  sam.close()
  await moveClock(MINUTE_MS)
  await moveClock(11 * MINUTE_MS)
  await expect.poll(() => kindOf(hana)).toBe('webinar')
  // He comes back with the same `participantId`. The list of people backstage holds these ids, so
  // a new one would not be found in it.
  await page('Sam', { door: { ...door, freshRoomEntry: true }, participantId }).enter()
  expect((await hana.snapshot()).body.snapshot.greenRoomParticipants).toEqual([participantId])
})

it('begins a webinar in the open room when the first person registers, even if only after its start', async () => {
  const { platform, host, moveClock } = test
  const webinarId = await planShow({ require_registration: true })
  const hana = await host().enter()
  await moveClock(11 * MINUTE_MS)
  // The start was at minute 10, and a webinar that needs registration has nobody to begin for yet.
  // The room stays the host's own until Rita registers.
  expect(await kindOf(hana), 'nobody has registered').toBe('meeting')
  const body = { meetingId: webinarId, email: 'rita@example.com', firstName: 'Rita' }
  await platform.call('POST', '/api/auth/pre-register', { body })
  // The registration at minute 11 comes after the start, so the room has to look again later and
  // not only at the planned time.
  await moveClock(13 * MINUTE_MS)
  await expect.poll(() => kindOf(hana)).toBe('webinar')
})

it.each([
  ['has only opened the room', null],
  ['is in a call that runs over', { title: 'Call', session_type: 'meeting', scheduled_start: new Date() }],
])('makes the audience of an open live stream wait for it when its host %s', async (_, call) => {
  const { platform, host, page, moveClock } = test
  const id = await planShow({ session_type: 'live_stream' })
  const scheduledMeetingId = call ? await planShow(call) : null
  await moveClock(MINUTE_MS)
  await host({ join: { scheduledMeetingId } }).enter()
  // Asks where a link with the room's name and an event's title leads. `forward` has the event's
  // id if the audience is to wait for it, and is undefined if the link leads into the room as
  // usual.
  const look = async (title: string) =>
    (await platform.call('GET', `/api/element/meeting-by-name?name=demo&eventName=${title}`)).body.forward
  expect(await look('Show')).toMatchObject({ webinarId: id })
  // A title that belongs to no event here must not be forwarded, or the host's other guests would
  // end up in the audience.
  expect(await look('Somebody')).toBeUndefined()
  await page('Gus').enter()
  await host({ join: { scheduledMeetingId: id } }).enter()
  // The host has now come for the show, but Gus keeps the room in a call. The audience must still
  // be sent to wait and not into his conversation.
  expect(await look('Show'), 'a guest of the call before is still there').toMatchObject({ webinarId: id })
})

it('leads people who come long before an open live stream to where its audience waits', async () => {
  const { platform, host } = test
  const id = await planShow({
    session_type: 'live_stream',
    scheduled_start: new Date(Date.now() + 90 * MINUTE_MS),
  })
  const look = async () =>
    (await platform.call('GET', '/api/element/meeting-by-name?name=demo&eventName=Show')).body.forward
  expect(await look()).toMatchObject({ webinarId: id, onNow: false })
  await host().enter()
  // The stream is 90 minutes away. While the room is empty, its title leads to the waiting
  // audience; once a host is there, the same link leads to the host.
  expect(await look(), 'they may mean the host who is there').toBeUndefined()
})

it.each([
  ['open', false],
  ['closed', true],
])(
  'lets in the audience of a webinar that is %s when its co-host has joined the host early in the open room',
  async (_, require_registration) => {
    const { platform, host, page, moveClock } = test
    const webinarId = await planShow({ coHostEmails: ['silvia@example.com'], require_registration })
    // Rita registers in both cases. The closed webinar needs somebody who is registered before it
    // can begin by itself, and the open one has to let her in just as well.
    const rita = await register(webinarId, 'Rita')
    const hana = await host().enter()
    await moveClock(MINUTE_MS)
    const token = await platform.signIn('silvia@example.com')
    // Silvia has no speaker's link. Her account's address is among `coHostEmails`, and that must
    // make her a publisher even before the webinar has begun.
    const silvia = page('Silvia', { token, door: { webinarId } })
    expect((await silvia.askDoor()).body).toMatchObject({ rtcRole: 'publisher' })
    await (await silvia.connect()).join()
    await moveClock(11 * MINUTE_MS)
    await expect.poll(() => kindOf(hana)).toBe('webinar')
    const { participants } = (await silvia.snapshot()).body.snapshot
    expect(participants[silvia.uid]).toMatchObject({ role: 'admin' })
    // The co-host starts it and not the host, which shows that her role allows that. Rita can then
    // pass the door.
    await start(silvia)
    expect((await rita.askDoor()).status).toBe(200)
  },
)

// The second column overrides the defaults for the earlier event, so an empty one leaves it a
// webinar.
it.each([
  ['class', { session_type: 'meeting' }],
  ['webinar', {}],
])('lets in the audience of a webinar when its hosts have stayed after the %s before', async (_, before) => {
  const { host, moveClock } = test
  const earlier = await planShow({
    title: 'Earlier',
    duration_minutes: 20,
    scheduled_start: new Date(),
    ...before,
  })
  const id = await planShow({ scheduled_start: new Date(Date.now() + 20 * MINUTE_MS) })
  const hana = await host({ join: { scheduledMeetingId: earlier } }).enter()
  const kindBefore = await kindOf(hana)
  // A webinar is put on air and ended at minute 15, five minutes early. The class needs neither
  // step: its hosts just stay until the next event is due.
  if (kindBefore === 'webinar') {
    await start(hana)
    await moveClock(15 * MINUTE_MS)
    const token = hana.settings.token
    await test.platform.call('POST', '/api/agora/force-end-meeting/demo', {
      token,
      body: { webinarEnd: true },
    })
  }
  await moveClock(19 * MINUTE_MS)
  // The earlier event lasts from minute 0 to 20, and the next begins at 20. At minute 19 the
  // session may not have the next name yet, even when the webinar before it is over.
  expect((await hana.snapshot()).body.snapshot.sessionName).not.toBe('Show')
  await moveClock(21 * MINUTE_MS)
  // The reset tells the host's page that the room now belongs to the next event. Only then does
  // `start` launch that one.
  await hana.next('meeting-state:session-reset')
  expect(await watch(id)).toEqual(['waiting', 'published'])
  await start(hana)
  expect(await watch(id)).toEqual(['live', 'live'])
})

it('continues with the next live stream soon after the end of one that has run over, even if its speaker stays', async () => {
  const { host, page, moveClock } = test
  const first = { title: 'First', duration_minutes: 20, scheduled_start: new Date() }
  const firstId = await planShow({ session_type: 'live_stream', ...first })
  const scheduled_start = new Date(Date.now() + 20 * MINUTE_MS)
  const id = await planShow({ session_type: 'live_stream', scheduled_start })
  const hana = await host({ join: { scheduledMeetingId: firstId } }).enter()
  await page('Sam', { door: { registrationToken: await inviteSpeaker(firstId), webinarId: firstId } }).enter()
  await start(hana)
  // The first stream is planned until minute 20 and goes off air 5 seconds later. With nothing
  // else on air, the handler then plans the next event; 25 seconds on, the reset must have come
  // although Sam is still there.
  await moveClock(20 * MINUTE_MS + 5_000)
  hana.tell('meeting-state:livestream-update', { isLiveStreaming: false })
  await hana.next('meeting-state:livestream-changed')
  await moveClock(20 * MINUTE_MS + 30_000)
  await hana.next('meeting-state:session-reset')
  await start(hana)
  expect(await watch(id)).toEqual(['live', 'live'])
})

it.each(['by its link', 'by opening the room'])(
  "starts the next live stream, not the colleague's that has just ended, for a host who has come %s",
  async (way) => {
    const { platform, host, page, moveClock } = test
    const first = { title: 'First', duration_minutes: 20, scheduled_start: new Date() }
    const firstId = await planShow({ session_type: 'live_stream', ...first })
    const scheduled_start = new Date(Date.now() + 20 * MINUTE_MS)
    const id = await planShow({ session_type: 'live_stream', scheduled_start })
    const own = { token: await platform.signIn('ada@example.com'), join: { scheduledMeetingId: firstId } }
    const ada = await page('Ada', own).enter()
    const door = { registrationToken: await inviteSpeaker(firstId), webinarId: firstId }
    await page('Sam', { door }).enter()
    await start(ada)
    await moveClock(15 * MINUTE_MS)
    // Hana comes at minute 15, while Ada's stream is on air, either with the next event's link or
    // with no event named. Both ways have to lead to the same stream.
    const hana = await host(way === 'by its link' ? { join: { scheduledMeetingId: id } } : {}).enter()
    await moveClock(21 * MINUTE_MS)
    ada.tell('meeting-state:livestream-update', { isLiveStreaming: false })
    await ada.next('meeting-state:livestream-changed')
    // Sends the launch itself without `start`, which would choose the message by the session's
    // kind at that moment. The clock doesn't move after Ada's end, so the launch has to bring the
    // event that is due since minute 20.
    await hana.ask('meeting-state:session-update', { webinarStarted: true })
    expect(await watch(id)).toEqual(['live', 'live'])
  },
)

it.each([
  ['webinar', 'Webinar'],
  ['live_stream', 'Live Stream'],
])(
  'begins the %s with what its host has on air since long before its time, even if somebody watches',
  async (kind, type) => {
    const { platform, host, page, moveClock } = test
    const token = await platform.signIn()
    const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
    await platform.call('POST', `/api/rooms/${roomId}`, { token, body: { roomType: type } })
    const id = await planShow({ session_type: kind, scheduled_start: new Date(Date.now() + 15 * MINUTE_MS) })
    // The host goes on air 15 minutes early without naming an event. What is on air then isn't the
    // event yet, but it has to become the event at its time without another start.
    await start(await host().enter())
    await page('Gus').enter()
    expect((await watch(id))[1], 'they may only try it out').toBe('published')
    await moveClock(16 * MINUTE_MS)
    await expect.poll(() => watch(id)).toEqual(['live', 'live'])
  },
)

it.each(['webinar', 'live_stream'])(
  'begins a %s when the earlier guest of the call has gone in which its host has come for it',
  async (kind) => {
    const { host, page, moveClock } = test
    const id = await planShow({ session_type: kind })
    await host().enter()
    const gus = await page('Gus').enter()
    // The host comes back for the event while Gus is still in the call, so the room must wait for
    // him to go.
    const hana = await host({ join: { scheduledMeetingId: id } }).enter()
    expect(await kindOf(hana)).toBe('meeting')
    await gus.ask('meeting-state:leave', { leftOnPurpose: true })
    // Minute 1 is long before the planned start at 10. The room changes because the host has come
    // for this event and their guest has gone, not because it is time.
    await moveClock(MINUTE_MS)
    await expect.poll(() => kindOf(hana)).toBe(kind === 'webinar' ? 'webinar' : 'livestream')
    await start(hana)
    expect(await watch(id)).toEqual(['live', 'live'])
  },
)

// Only the first case stops before the planned start, at minute 9. The others go on to minute 11,
// so something other than the time must keep the event from taking over.
it.each([
  ['before its time', {}, 9 * MINUTE_MS],
  ['for which nobody has registered', { require_registration: true }, 11 * MINUTE_MS],
  ['that was called off', { status: 'cancelled' }, 11 * MINUTE_MS],
  ['in another room', { room_id: 'lobby' }, 11 * MINUTE_MS],
])("keeps the room for a host's own guests when there is a webinar %s", async (_, more, aheadMs) => {
  const { host, page, moveClock } = test
  // Writes the fields into the event's record as well, so that the status and the room hold there
  // whatever the planning request has made of them.
  sessionsIn(test.platform).update(await planShow(more), more)
  const hana = await host().enter()
  await moveClock(aheadMs)
  expect(await kindOf(hana)).toBe('meeting')
  expect((await page('Gus').askDoor()).status).toBe(200)
})

it('begins no date of a weekly webinar again that its host has ended early, when they are back in the room', async () => {
  const { host, page, moveClock } = test
  // The series runs for 30 more days, given as a plain date such as 2030-01-31: the first ten
  // characters of the ISO text.
  const recurrenceEndDate = new Date(Date.now() + 30 * 86_400_000).toISOString().slice(0, 10)
  const series = { recurringEvent: true, frequency: 'weekly', recurrenceEndDate }
  const id = await planShow({ scheduled_start: new Date(), ...series })
  const hana = await host({ join: { scheduledMeetingId: id } }).enter()
  await start(hana)
  await moveClock(20 * MINUTE_MS)
  await hana.ask('meeting-state:end')
  const again = await host().enter()
  // The date was ended at minute 20. Five minutes later it must not come back for the host who has
  // opened the room again, and Gus may pass the door as for an ordinary meeting.
  await moveClock(25 * MINUTE_MS)
  expect(await kindOf(again)).toBe('meeting')
  expect((await page('Gus').askDoor()).status).toBe(200)
})

it.each([
  ['webinar', 'Webinar'],
  ['live_stream', 'Live Stream'],
])('removes people without a personal link from a %s that its host had on air early', async (kind, type) => {
  const { platform, host, page, moveClock } = test
  const token = await platform.signIn()
  const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
  await platform.call('POST', `/api/rooms/${roomId}`, { token, body: { roomType: type } })
  const more = { require_registration: true, scheduled_start: new Date(Date.now() + 15 * MINUTE_MS) }
  const id = await planShow({ session_type: kind, ...more })
  const rita = await register(id, 'Rita')
  const hana = await host().enter()
  await start(hana)
  // While the early broadcast isn't the event yet, Gus may be there without a personal link. From
  // minute 15 on the event's own rule holds, and he has to go.
  const gus = await page('Gus').enter()
  await moveClock(16 * MINUTE_MS)
  const why = { reason: 'registration_link_invalid', webinarId: id }
  expect(await gus.next('meeting-state:force-disconnect')).toMatchObject(why)
  // The notice alone would only ask the page to leave. His snapshot must be refused, too, while
  // the host stays and Rita can enter with her link.
  expect((await gus.snapshot()).status).not.toBe(200)
  expect((await hana.snapshot()).status).toBe(200)
  await rita.enter()
  expect((await rita.snapshot()).status).toBe(200)
})

it('removes people who were in the open room from a live stream for registered people when it goes on air', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
  await platform.call('POST', `/api/rooms/${roomId}`, { token, body: { roomType: 'Live Stream' } })
  const webinarId = await planShow({ session_type: 'live_stream', require_registration: true })
  await register(webinarId, 'Rita')
  const hana = await host().enter()
  const gus = await page('Gus').enter()
  // The clock stands still in this test, ten minutes before the planned start. So it is going on
  // air that brings the event and its rule for registered people, not the time.
  await start(hana)
  const why = { reason: 'registration_link_invalid', webinarId }
  expect(await gus.next('meeting-state:force-disconnect')).toMatchObject(why)
  expect((await gus.snapshot()).status).not.toBe(200)
})

it.each(['Webinar', 'Live Stream'])(
  "keeps a %s for anybody on air for its audience while a colleague prepares next week's webinar in that room",
  async (type) => {
    const { platform, host, page } = test
    const token = await platform.signIn()
    const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
    await platform.call('POST', `/api/rooms/${roomId}`, { token, body: { roomType: type } })
    const scheduled_start = new Date(Date.now() + 7 * 1440 * MINUTE_MS)
    const scheduledMeetingId = await planShow({ require_registration: true, scheduled_start })
    await start(await host().enter())
    const gus = await page('Gus').enter()
    // Ada's link names an event that is a week away (7 × 1440 minutes). Her coming must not turn
    // the broadcast that is on now into that event, which would shut out Gus and later viewers.
    await page('Ada', {
      token: await platform.signIn('ada@example.com'),
      join: { scheduledMeetingId },
    }).enter()
    expect((await gus.snapshot()).status).toBe(200)
    expect((await page('Late').askDoor()).status).toBe(200)
    expect(sessionsIn(platform).need(scheduledMeetingId).currentStatus).not.toBe('live')
  },
)

it.each(['Webinar', 'Live Stream'])(
  'keeps a %s for anybody on air for its audience until the time of the next webinar, even if people are early',
  async (type) => {
    const { platform, host, page, moveClock } = test
    const token = await platform.signIn()
    const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
    await platform.call('POST', `/api/rooms/${roomId}`, { token, body: { roomType: type } })
    const scheduled_start = new Date(Date.now() + 15 * MINUTE_MS)
    const id = await planShow({ require_registration: true, scheduled_start })
    const rita = await register(id, 'Rita')
    await start(await host().enter())
    const viewer = { viewerSessionId: 'max', name: 'Max' }
    const { admissionToken } = (
      await platform.call('POST', '/api/webinar-viewer/demo/admit', { body: viewer })
    ).body
    const max = await page('Max').connect()
    // Joins as a viewer with the admission from before, so that asking again shows whether it
    // still holds. Inside this test it hides the helper of the same name.
    const watch = async () => (await max.ask('meeting-state:viewer-join', { ...viewer, admissionToken })).ok
    expect(await watch()).toBe(true)
    await moveClock(8 * MINUTE_MS)
    // Rita knocks at minute 8, seven minutes before the webinar for which she is registered. That
    // must not end the broadcast that Max watches.
    await rita.askDoor()
    expect(await max.all('meeting-state:ended')).toEqual([])
    expect(await watch()).toBe(true)
  },
)

it('lets nobody into a class for registered people because the door let them in while the host was alone', async () => {
  const { host, page, moveClock } = test
  const id = await planShow({ session_type: 'meeting', require_registration: true })
  const rita = await register(id, 'Rita')
  await host().enter()
  const early = page('Early')
  // The door says yes while no event holds the room. Since it may answer differently by the time
  // somebody joins, joining has to check again: once Rita's class is on, the old answer gives
  // 'door_changed'.
  expect((await early.askDoor()).status).toBe(200)
  await moveClock(11 * MINUTE_MS)
  await rita.enter()
  await early.connect()
  expect(await early.join()).toBe('door_changed')
})

/** Somebody with a link of their own to an event. */
async function register(webinarId: string, firstName: string) {
  const email = `${firstName.toLowerCase()}@example.com`
  await test.platform.call('POST', '/api/auth/pre-register', {
    body: { meetingId: webinarId, email, firstName },
  })
  const [mail] = await readMessages(test.platform, email)
  // The token is whatever follows `&r=` in the mail up to the next white space. Without a mail or
  // a match it is undefined, and the page would come to the door with no personal link.
  const [, registrationToken] = /&r=(\S+)/.exec(mail?.text ?? '') ?? []
  return test.page(firstName, { door: { registrationToken, webinarId } })
}

it('holds a class even if all its people have come long before its time', async () => {
  const { host, moveClock } = test
  const id = await planShow({ session_type: 'meeting', require_registration: true })
  const isLive = () => sessionsIn(test.platform).need(id).currentStatus === 'live'
  await host().enter()
  // A negative time turns the clock back to 15 minutes before the start. Ivy is then the only
  // registrant and already there, so nobody else's coming can begin the class at its time.
  await moveClock(-5 * MINUTE_MS)
  await (await register(id, 'Ivy')).enter()
  expect(isLive()).toBe(false)
  await moveClock(11 * MINUTE_MS)
  await expect.poll(isLive).toBe(true)
})

it('holds a class for its registrants when its host has only opened the room, and for nobody else', async () => {
  const { platform, host, page, moveClock } = test
  const id = await planShow({ session_type: 'meeting', require_registration: true })
  const comeBy = async (name: string) => (await register(id, name)).enter()
  const isLive = () => sessionsIn(platform).need(id).currentStatus === 'live'
  await host().enter()
  const client = await page('Cem').enter()
  await moveClock(5 * MINUTE_MS)
  const early = await comeBy('Ivy')
  // Ivy has come for the class, but Cem is still in his own talk with the host, so her coming may
  // not begin it.
  expect(isLive(), 'the host still talks to somebody else').toBe(false)
  await client.ask('meeting-state:leave', { leftOnPurpose: true })
  await comeBy('Rita')
  // It is still minute 5. With Cem gone, the next registrant begins the class at once, so the test
  // needs neither a later time nor polling.
  expect(isLive()).toBe(true)
  expect((await early.snapshot()).status).toBe(200)
  expect((await page('Sid').askDoor()).body.code).toBe('WEBINAR_REGISTRATION_REQUIRED')
})

it('holds a class from its time on even if somebody without a personal link was in the open room first', async () => {
  const { platform, host, page, moveClock } = test
  const id = await planShow({ session_type: 'meeting', require_registration: true })
  const isLive = () => sessionsIn(platform).need(id).currentStatus === 'live'
  await host().enter()
  const walkIn = await page('Pia').enter()
  await moveClock(8 * MINUTE_MS)
  await (await register(id, 'Rita')).enter()
  await moveClock(9 * MINUTE_MS)
  expect(isLive(), 'before its time Pia has the host for herself').toBe(false)
  await moveClock(12 * MINUTE_MS)
  await expect.poll(isLive).toBe(true)
  // Pia was there before the class and may stay, while Sid, who also has no personal link, is
  // refused now. The rule binds those who come, not those who are already in.
  expect((await walkIn.snapshot()).status).toBe(200)
  expect((await page('Sid').askDoor()).body.code).toBe('WEBINAR_REGISTRATION_REQUIRED')
})

it('keeps the door shut for early registrants when the hosts have shut it after a guest before', async () => {
  const { host, page, moveClock } = test
  const id = await planShow({ session_type: 'meeting', require_registration: true })
  const hana = await host().enter()
  const client = await page('Cem').enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  await client.ask('meeting-state:leave', { leftOnPurpose: true })
  await moveClock(5 * MINUTE_MS)
  // The hosts turned the waiting room on during the talk with Cem. His leaving doesn't undo that,
  // so even a personal link leads Ivy to the waiting room.
  expect((await (await register(id, 'Ivy')).askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  expect((await hana.snapshot()).body.snapshot.hostControls).toMatchObject({ waitingRoomEnabled: true })
})

it('holds the next class for all its people even if somebody stays who takes both', async () => {
  const { platform, host, moveClock } = test
  const isClass = { session_type: 'meeting', require_registration: true, duration_minutes: 30 }
  const first = await planShow({ ...isClass, scheduled_start: new Date() })
  const next = await planShow({ ...isClass, scheduled_start: new Date(Date.now() + 30 * MINUTE_MS) })
  const hana = await host({ join: { scheduledMeetingId: first } }).enter()
  const rita = await (await register(first, 'Rita')).enter()
  // Rita now takes both classes, and stays in the room from one to the next. This page isn't used,
  // as she is already in with her first link.
  await register(next, 'Rita')
  const browsers = fakeBrowsers()
  const record = (action: string, more: object = {}) =>
    platform.call('POST', `/api/recording/${action}`, {
      token: hana.settings.token,
      body: { meetingId: 'demo', ...more },
    })
  await record('start')
  // The recorder's browser has to report with its own token before the recording runs. The newest
  // browser is the one that has just been started.
  await record('ready', { readyToken: browsers.at(-1)?.readyToken })
  browsers.at(-1)?.captures(2)
  const rob = await register(next, 'Rob')
  await moveClock(29 * MINUTE_MS)
  // At minute 29 the first class still has the room, so Rob is refused although he is registered
  // for the next one. At 31 he may enter, with Rita still there.
  expect((await rob.askDoor()).body.code).toBe('WEBINAR_OCCURRENCE_ACTIVE')
  await moveClock(31 * MINUTE_MS)
  await rob.enter()
  expect((await rita.snapshot()).status).toBe(200)
  const listRecorded = () => {
    // Captures something more at each poll, as a recording for the next class may have begun in a
    // new browser since the last look.
    browsers.at(-1)?.captures(1)
    const recordings = platform.records.of(RECORDINGS).list({}, { orderBy: 'startedAt' })
    return recordings.map(({ eventId }) => eventId).filter((id) => id === first || id === next)
  }
  // Two entries in this order mean that the recording was divided at the change of classes, one
  // part for each event, although neither the host nor Rita has left.
  await expect.poll(listRecorded, { timeout: 10_000 }).toEqual([first, next])
  await hana.ask('meeting-state:end')
  const attended = registrationsIn(platform).list({ webinarId: next }, { orderBy: 'email' })
  // Rita never entered with her registration for the second class. She has to count as present
  // there because she stayed, just as Rob does who came for it.
  expect(attended.map(({ status }) => status)).toEqual(['attended', 'attended'])
})

it.each([
  ['for the class before, whose people stay', true],
  ['for nothing, while its host had only opened the room', false],
])('removes people who watch when a class begins, if they were there %s', async (_, isAfterAnother) => {
  const { platform, host, moveClock, page } = test
  const isClass = { session_type: 'meeting', require_registration: true, duration_minutes: 30 }
  const first = isAfterAnother ? await planShow({ ...isClass, scheduled_start: new Date() }) : null
  const next = await planShow({ ...isClass, scheduled_start: new Date(Date.now() + 30 * MINUTE_MS) })
  const hana = await host({ join: { scheduledMeetingId: first } }).enter()
  if (first) await (await register(first, 'Rita')).enter()
  await register(next, 'Rita')
  // For the class before, Max needs a registration of his own to watch. With no class there is no
  // `door`, and spreading undefined adds nothing to the request.
  const { door } = first ? (await register(first, 'Max')).settings : {}
  const viewer = { viewerSessionId: 'max', name: 'Max' }
  const path = '/api/webinar-viewer/demo/admit'
  const { admissionToken } = (await platform.call('POST', path, { body: { ...door, ...viewer } })).body
  const max = await page('Max').connect()
  const watch = async () => (await max.ask('meeting-state:viewer-join', { ...viewer, admissionToken })).ok
  expect(await watch()).toBe(true)
  await moveClock(31 * MINUTE_MS)
  await (await register(next, 'Rob')).enter()
  // The message is a probe: it goes to the room after the class has begun, so Max would have it if
  // he were still listening.
  await hana.ask('meeting-state:chat-message', { message: { id: 'm1', message: 'Welcome, Rob' } })
  expect(await max.all('meeting-state:chat-message-broadcast')).toEqual([])
  // Asking again with the former admission must fail, too, or he could get back in by loading the
  // page anew.
  expect(await watch()).toBe(false)
})

it.each([
  ['does not keep it from beginning', false, 11],
  ['does not hear it when it is for registered people', true, 5],
])('somebody who only watches a room before its webinar %s', async (_, isForRegistered, minutes) => {
  const { platform, host, moveClock, page } = test
  const id = await planShow({ require_registration: isForRegistered })
  if (isForRegistered) await register(id, 'Ria')
  const hana = await host().enter()
  const body = { viewerSessionId: 'max', name: 'Max' }
  const { admissionToken } = (await platform.call('POST', '/api/webinar-viewer/demo/admit', { body })).body
  const max = await page('Max').connect()
  expect(await max.ask('meeting-state:viewer-join', { ...body, admissionToken })).toMatchObject({
    ok: true,
  })
  // The open webinar is left to take over by itself at minute 11, past its start at 10. The one
  // for registered people is launched by its host at minute 5.
  await moveClock(minutes * MINUTE_MS)
  if (!isForRegistered) await expect.poll(() => kindOf(hana)).toBe('webinar')
  else await start(hana)
  // In the open case this is said before the launch, in the other one after it. Max must hear it
  // in neither.
  await hana.ask('meeting-state:chat-message', { message: { id: 'm1', message: 'Are we ready?' } })
  expect(await max.all('meeting-state:chat-message-broadcast')).toEqual([])
  if (!isForRegistered) await start(hana)
  expect(sessionsIn(platform).need(id).currentStatus).toBe('live')
})
