/*
 * Checks which kind a session gets and what people from outside meet while it runs. The first
 * table tests the choice of a kind by itself; the rest drives a local platform through its HTTP
 * routes and through pages that join rooms. The big table plays a script of moments for one host,
 * sends strangers by after each of them, and compares short phrases of what they met. The later
 * tests hold one thing after another in the same room, and look at what newcomers find of what was
 * there before. Steps build on the room state left by earlier ones, so their order is part of what
 * is tested.
 */
import { expect, it } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { fakeBrowsers } from '../../services/recorder/testing/fakeBrowsers'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'
import { chooseMeetingType } from './kinds'

/**
 * The helpers below reach the platform through this same object, so they act on the rooms of the
 * test that calls them.
 */
const test = startLiveTest()

// The first two rows set a plan against a room and a page that agree on the other kind, and the
// plan wins. In the third there is no plan, and the room's 'live_stream' beats the page's
// 'meeting'. Inputs are loosely spelled, while the result is the one spelling of the type:
// 'live_stream' comes out as 'livestream'.
it.each([
  ['meeting', 'webinar', 'webinar', 'meeting'],
  ['webinar', 'meeting', 'meeting', 'webinar'],
  [null, 'live_stream', 'meeting', 'livestream'],
  [null, 'podcast', 'Live Stream', 'livestream'],
  [null, 'auction', 'meeting', 'meeting'],
  [null, undefined, '', 'meeting'],
] as const)('planned %s, in a room for %s, asked for %s: %s', (planned, ofRoom, asked, kind) => {
  expect(chooseMeetingType(planned, ofRoom, asked)).toBe(kind)
})

/** What becomes of somebody who comes by the Studio's door, and of somebody who comes to watch; and what the event says. */
async function comeFromOutside(webinarId: string): Promise<string> {
  // Gus asks at the door and does not join, so looking at one moment adds no participant to the
  // room for the next.
  const { platform, page } = test
  const door = (await page('Gus').askDoor()).body
  // A new viewer id on every call makes Vera a newcomer at each moment, and not somebody who was
  // admitted at an earlier one.
  const link = { viewerSessionId: crypto.randomUUID(), name: 'Vera', webinarId }
  const seat = (await platform.call('POST', '/api/webinar-viewer/demo/admit', { body: link })).body
  const told = (await platform.call('GET', `/api/webinar-viewer/demo/status?webinarId=${webinarId}`)).body
  // The pages that wait are told the same as those that come.
  if (seat.status) expect(told.status).toBe(seat.status)
  // The event's record is read with a signed-in token, unlike the two questions above, which are
  // asked as a stranger would.
  const token = await platform.signIn()
  const event =
    webinarId && (await platform.call('GET', `/api/entities/scheduled-meeting/${webinarId}`, { token })).body
  // Anything but a subscriber counts as speaking, also an answer without a role. That is why the
  // next line looks at the refusal code first.
  const inside = door.rtcRole === 'subscriber' ? 'listens' : 'speaks'
  // The order is fixed: the door for Gus, the seat for Vera, the status of the event. The parts
  // may differ: 'waits, waiting, live' is a planned live stream that has paused while its event
  // goes on. Without an event the third part drops out, so rows without a plan have two.
  return [door.code ? 'waits' : inside, seat.status, event && event.currentStatus].filter(Boolean).join(', ')
}

/**
 * `tell` brings no answer to wait for, so the helper waits until the host hears of the change.
 * Otherwise the next question could overtake it and be answered from the state before.
 */
const stream = async (host: TestPage, isLiveStreaming: boolean) => {
  host.tell('meeting-state:livestream-update', { isLiveStreaming })
  await host.next('meeting-state:livestream-changed')
}
/**
 * This one asks and returns the answer, so a caller who awaits it knows that the platform has
 * dealt with the start.
 */
const launch = (host: TestPage) => host.ask('meeting-state:session-update', { webinarStarted: true })
/**
 * Ends the broadcast over HTTP, not over the page's connection, with the grant of the page as its
 * admission. The host stays in the room: stories can still end it for all afterwards, and other
 * tests let the hosts receive guests.
 */
const endWebinar = ({ settings: { token }, grant }: TestPage) =>
  test.platform.call('POST', '/api/agora/force-end-meeting/demo', {
    token,
    headers: { 'X-Halvo-Admission': grant ?? '' },
    body: { webinarEnd: true },
  })
/**
 * The keys are the vocabulary of the stories. `satisfies` checks the functions but keeps the
 * literal keys, so that a story with a misspelled moment does not compile. The first moment does
 * nothing, as the test has brought the host in before the story begins.
 */
const MOMENTS = {
  'the host is in': () => null,
  'it starts': launch,
  'it goes on air': (host: TestPage) => stream(host, true),
  'the platform has started again': async (host: TestPage) => {
    // The same story goes on after the restart, so an unchanged phrase, such as 'listens, live,
    // live' before and after, shows that the kind and the progress of the session have outlived
    // the process.
    await test.platform.restart()
    // The host comes back before strangers are sent by, so the phrase tells of a room that is held
    // and not of an empty one.
    await host.enter()
  },
  'it stops for a moment': (host: TestPage) => stream(host, false),
  'its host loads the page anew': (host: TestPage) => host.enter(),
  'it goes on': (host: TestPage) => stream(host, true),
  'the audience is sent home': endWebinar,
  'it ends for all': (host: TestPage) => host.ask('meeting-state:end'),
} satisfies Record<string, (host: TestPage) => unknown>

type Moment = keyof typeof MOMENTS
/**
 * One row of the table. With `planned`, an event is created and the host comes for it; without it,
 * the type of the room is what there is to go by.
 */
interface Day {
  /**
   * Spelled as the room's settings have it, such as 'Live Stream'.
   */
  roomType: string
  /**
   * Spelled as the `session_type` of an event, such as 'live_stream'.
   */
  planned?: string
  /** What happens to people who come at these moments, one after the other. */
  story: Partial<Record<Moment, string>>
}

// Read a story from top to bottom, as one course in one room. A planned webinar in a room for
// meetings gives 'waits, waiting, scheduled' while its host prepares, 'listens, live, live' once
// it starts, and 'waits, ended, ended' when the audience has gone. A webinar without a plan is
// back at 'waits, waiting' after its end, as it has no event that could be over.
it.each<[string, Day]>([
  [
    'a planned meeting in a room for webinars',
    {
      roomType: 'Webinar',
      planned: 'meeting',
      story: {
        'the host is in': 'speaks, live, live',
        'the platform has started again': 'speaks, live, live',
        'it ends for all': 'waits, ended, ended',
      },
    },
  ],
  [
    'a meeting that goes out to a channel',
    {
      roomType: 'Meeting',
      story: {
        'the host is in': 'speaks, live',
        'it goes on air': 'speaks, live',
        'it stops for a moment': 'speaks, live',
        'it ends for all': 'waits, waiting',
      },
    },
  ],
  [
    'a planned webinar in a room for meetings',
    {
      roomType: 'Meeting',
      planned: 'webinar',
      story: {
        'the host is in': 'waits, waiting, scheduled',
        'it starts': 'listens, live, live',
        'the platform has started again': 'listens, live, live',
        'the audience is sent home': 'waits, ended, ended',
        'it ends for all': 'waits, ended, ended',
      },
    },
  ],
  [
    'a webinar',
    {
      roomType: 'Webinar',
      story: {
        'the host is in': 'waits, waiting',
        'it starts': 'listens, live',
        'the audience is sent home': 'waits, ended',
        'it ends for all': 'waits, waiting',
      },
    },
  ],
  [
    'a planned live stream in a room for meetings',
    {
      roomType: 'Meeting',
      planned: 'live_stream',
      story: {
        'the host is in': 'waits, waiting, scheduled',
        'it goes on air': 'listens, live, live',
        'the platform has started again': 'listens, live, live',
        'it stops for a moment': 'waits, waiting, live',
        'its host loads the page anew': 'waits, waiting, live',
        'it goes on': 'listens, live, live',
        'it ends for all': 'waits, ended, ended',
      },
    },
  ],
  [
    'a live stream',
    {
      roomType: 'Live Stream',
      story: {
        'the host is in': 'listens, live',
        'it goes on air': 'listens, live',
        'it stops for a moment': 'listens, live',
        'it ends for all': 'waits, waiting',
      },
    },
  ],
  [
    'an event without a plan',
    { roomType: 'Event', story: { 'the host is in': 'listens, live', 'it ends for all': 'waits, waiting' } },
  ],
])('%s', async (_, { roomType, planned, story }) => {
  const { platform, host } = test
  const token = await platform.signIn()
  // The room must exist already. The `!` merely satisfies the compiler: without a record, taking
  // `id` from undefined would throw here.
  const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
  // The type is set before the host enters, because a session without a plan takes its kind from
  // the room.
  await platform.call('POST', `/api/rooms/${roomId}`, { token, body: { roomType } })
  const plan = { title: 'Show', room_id: 'demo', session_type: planned, scheduled_start: new Date() }
  // Rows without a plan create no event. The missing id becomes null in the host's join below, and
  // makes `comeFromOutside` leave the event out of its phrase.
  const id = planned
    ? (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body.id
    : ''
  const hana = await host({ join: { scheduledMeetingId: id || null } }).enter()
  const seen: Day['story'] = {}
  // String keys come in the order in which they are written, which makes the object a script. A
  // key that looks like a whole number would jump to the front, so moments need names in words.
  for (const moment of Object.keys(story) as Moment[]) {
    await MOMENTS[moment](hana)
    seen[moment] = await comeFromOutside(id)
  }
  // Compared as a whole after the last moment, so that a failure shows the entire course and not
  // just the first phrase that differs.
  expect(seen).toEqual(story)
})

it('holds the event for which its host has come, even if they were in a room of another kind before', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  // An hour ahead (3,600,000 ms): the event counts because the host comes for it, not because its
  // time has come.
  const scheduled_start = new Date(Date.now() + 3_600_000)
  const plan = { title: 'Kick-off', room_id: 'show', session_type: 'meeting', scheduled_start }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  await host({ room: 'show' }).enter()
  // The refusal shows that the room, left to itself, holds something with an audience. Without
  // this check, the 'meeting' at the end could be the room's own kind.
  expect((await page('Gus', { room: 'show' }).askDoor()).body.code).toBe('WEBINAR_BROADCAST_NOT_LIVE')
  // The same room is entered again, now with the id of the event. This is the step that has to
  // turn the session into a meeting.
  await host({ room: 'show', join: { scheduledMeetingId: id } }).enter()
  const gus = await page('Gus', { room: 'show' }).enter()
  expect((await gus.snapshot()).body.snapshot).toMatchObject({ sessionType: 'meeting' })
})

it('tells a host who opens the room again whether it is on air', async () => {
  const { platform, host } = test
  const hana = await host().enter()
  const token = await platform.signIn()
  const lookUp = async () =>
    (await platform.call('GET', '/api/element/meeting-by-name?name=demo', { token })).body.meeting.isOnAir
  // Asked before the stream as well, so that the later `true` must come from going on air.
  expect(await lookUp()).toBe(false)
  await stream(hana, true)
  expect(await lookUp()).toBe(true)
})

it('tells registrants to wait while their host has a call in the room before', async () => {
  const { platform, host } = test
  const token = await platform.signIn()
  const plan = { title: 'Show', room_id: 'demo', session_type: 'webinar', scheduled_start: new Date() }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  // The host comes without naming the event, so what begins is a call and not the webinar.
  await host().enter()
  // The three parts disagree, and should: Gus may speak, as the running call is a meeting; Vera
  // waits, as her link names a webinar that has not begun; and the record of that webinar is
  // untouched.
  expect(await comeFromOutside(id)).toBe('speaks, waiting, scheduled')
})

/** Guests are told apart by their browser. */
async function ask(name: string) {
  // The name serves as the id of the browser too, so guests with different names count as
  // different browsers.
  const guest = test.page(name, { door: { registrationDevice: name } })
  // This makes the helper a check in itself: a guest who would be let straight in fails here. Some
  // tests call it for that alone.
  expect((await guest.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  await guest.connect()
  // The device must be the same as at the door, since it is what tells this guest from others.
  guest.tell('join-waiting-room', { odId: guest.participantId, odName: name, registrationDevice: name })
  // Waits until the guest is on the list, as a host cannot well admit somebody who has not arrived
  // there.
  await guest.next('waiting-room-join-complete')
  return guest
}
/**
 * Takes a guest who has come through `ask`, and returns them inside the session. The host signs on
 * to the waiting room first, and the update that comes back shows that this has arrived before
 * anybody is admitted.
 */
async function letIn(host: TestPage, guest: TestPage) {
  host.tell('host-join', { hostId: host.participantId, authToken: host.settings.token })
  await host.next('waiting-room-update')
  await host.ask('admit-participant', { odId: guest.participantId })
  return guest.enter()
}
/**
 * The text doubles as the id of the message. Texts must therefore differ within a chat, and a test
 * can pin or feature a message by its text.
 */
const say = (from: TestPage, message: string) =>
  from.ask('meeting-state:chat-message', { message: { id: message, message } })
/**
 * The kind, and the texts of the chat in order. Comparing the pair exactly catches a message too
 * many as well as one that is missing.
 */
async function readSession(page: TestPage) {
  const { sessionType, chatMessages } = (await page.snapshot()).body.snapshot
  return [sessionType, chatMessages.map(({ message }: { message: string }) => message)]
}

it('lets hosts who stay after their webinar receive a guest by the plain link, and shows the guest nothing of it', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  const plan = { title: 'Show', room_id: 'demo', session_type: 'webinar', scheduled_start: new Date() }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  const hana = await host({ join: { scheduledMeetingId: id } }).enter()
  await launch(hana)
  const vera = await page('Vera').enter()
  // Written during the broadcast, while the line after its end is written among the hosts. Ada's
  // chat is later compared exactly, so either of them would show.
  await say(vera, 'Thank you')
  await endWebinar(hana)
  await say(hana, 'Nobody has bought')

  // The inner call finishes first: Ada has met the waiting room and is on its list before the host
  // signs on to let her in.
  const ada = await letIn(hana, await ask('Ada'))
  await say(ada, 'Good morning')
  expect(await readSession(ada)).toEqual(['meeting', ['Good morning']])
  // The webinar's people must not get the recording of this call.
  const browsers = fakeBrowsers()
  const record = (action: string, more: object = {}) =>
    platform.call('POST', `/api/recording/${action}`, { token, body: { meetingId: 'demo', ...more } })
  // The steps depend on each other: starting brings up the fake browser, whose token the 'ready'
  // call must carry, and only then is there something to capture. Before the start the list of
  // browsers is empty.
  await record('start')
  await record('ready', { readyToken: browsers[0]?.readyToken })
  browsers[0]?.captures(1)
  expect(platform.records.of(RECORDINGS).find({ status: 'recording' })).toMatchObject({ eventId: null })
  // People of the webinar's audience who open the link again have to wait, also after the host's
  // connection was lost.
  await ask('Vera')
  // The host's page still names the webinar in its join, so coming back after the cut is a chance
  // for the room to turn into a webinar again. Ada's snapshot shows that it does not.
  hana.cut()
  await hana.enter()
  expect((await ada.snapshot()).body.snapshot.sessionType).toBe('meeting')
  // The plain door has a waiting room for Gus, while the webinar is over for Vera and in its
  // record. The call that goes on changes nothing about that.
  expect(await comeFromOutside(id)).toBe('waits, ended, ended')
})

it.each(['meeting', 'webinar', 'live_stream'])(
  'holds a planned meeting as one after a %s in which a colleague has stayed, and tells its guest nothing of that',
  async (former) => {
    const { platform, host, page } = test
    const token = await platform.signIn()
    // Plans an event for now and brings a host page in for it. Called twice, it makes two events
    // and two pages of the same host in one room.
    const comeFor = async (session_type: string, title: string) => {
      const body = { title, room_id: 'demo', session_type, scheduled_start: new Date() }
      const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
      return host({ join: { scheduledMeetingId: id, sessionName: title } }).enter()
    }
    const say = (from: TestPage, message: string) =>
      from.ask('meeting-state:chat-message', { message: { id: message, message } })
    const hana = await comeFor(former, 'What we pay Gus')
    const ada = await page('Ada', { token: await platform.signIn('ada@example.com') }).enter()
    // Just the webinar is started and ended here. The planned live stream never goes on air, so
    // its messages belong to a rehearsal.
    if (former === 'webinar') await launch(hana)
    await say(ada, 'He takes less')
    // The message is pinned and featured as well, so that the check also covers one to which the
    // room gives a special place.
    await hana.ask('meeting-state:message-pin', { messageId: 'He takes less', isPinned: true })
    await hana.ask('meeting-state:comment-feature', { messageId: 'He takes less' })
    if (former === 'webinar') await endWebinar(hana)
    await comeFor('meeting', 'Gus')
    const gus = await page('Gus').enter()
    // Ada writes without having entered again: she has been carried over into the second event
    // with her page open.
    await say(ada, 'Welcome')
    const { sessionType, sessionName, chatMessages } = (await gus.snapshot()).body.snapshot
    // 'Gus' is the title of the second event as well as the name of the guest. The title of the
    // first and the message written in it must both be gone.
    expect([
      sessionType,
      sessionName,
      chatMessages.map(({ message }: { message: string }) => message),
    ]).toEqual(['meeting', 'Gus', ['Welcome']])
  },
)

it('lets hosts prepare a webinar even if they have had another meeting before', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  const plan = async (session_type: string): Promise<string> => {
    const body = { title: 'Show', room_id: 'demo', session_type, scheduled_start: new Date() }
    return (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body.id
  }
  await host({ join: { scheduledMeetingId: await plan('meeting') } }).enter()
  // Ada stays, so the webinar is prepared in a room that still has somebody from the meeting in
  // it.
  await page('Ada', { token: await platform.signIn('ada@example.com') }).enter()
  const webinarId = await plan('webinar')
  await host({ join: { scheduledMeetingId: webinarId } }).enter()
  // 'waits' means that Gus is not let in to Ada as if the meeting went on; 'waiting, scheduled'
  // means that coming for the webinar has not started it.
  expect(await comeFromOutside(webinarId)).toBe('waits, waiting, scheduled')
})

it('continues the event for which its host came last, even if their laptop wakes up with the one before', async () => {
  const { platform, host, page, moveClock } = test
  const token = await platform.signIn()
  const comeBy = async (title: string) => {
    const body = { title, room_id: 'demo', session_type: 'meeting', scheduled_start: new Date() }
    const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    return host({ join: { scheduledMeetingId: id, sessionName: title } }).enter()
  }
  const laptop = await comeBy('Panel')
  // Kept from before the cut, as a sleeping laptop would keep it, and handed back when the page
  // joins again.
  const { sessionId } = (await laptop.snapshot()).body.snapshot
  const ada = await page('Ada', { token: await platform.signIn('ada@example.com') }).enter()
  laptop.cut()
  // The platform must have noticed the broken connection before the clock moves, or the time would
  // pass for a laptop that still counts as connected.
  await ada.next('meeting-state:participant-connection')
  await moveClock(20_000)
  const phone = await comeBy('Bea')
  // The phone goes, but Ada stays, so the room with Bea's event is still held when the laptop
  // wakes up.
  await phone.ask('meeting-state:leave', { leftOnPurpose: true })
  await laptop.askDoor()
  await laptop.connect()
  // The laptop is let in, though its session id and its event are those of 'Panel'. Being let in
  // must not bring that event back.
  expect(await laptop.join({ resumeSessionId: sessionId })).toBe('in')
  const { body } = await platform.call('GET', '/api/entities/scheduled-meeting', { token })
  // All live events are collected, so the check fails if 'Panel' is live again and also if two
  // events are live at once.
  const live = body.filter((event: { currentStatus: string }) => event.currentStatus === 'live')
  expect(live.map(({ title }: { title: string }) => title)).toEqual(['Bea'])
})

it.each(['the plain link', 'the link of another event'])(
  'makes guests of an event wait as its host has chosen, even if they were in the room by %s before',
  async (former) => {
    const { platform, host, page } = test
    const token = await platform.signIn()
    const plan = async (more: object): Promise<string> => {
      const body = { title: 'Show', room_id: 'demo', session_type: 'meeting', scheduled_start: new Date() }
      const answer = await platform.call('POST', '/api/entities/scheduled-meeting', {
        token,
        body: { ...body, ...more },
      })
      return answer.body.id
    }
    // Null stands for the plain link: the host then comes without any event. The other case gets
    // an event with polls switched off, which is looked for again at the end.
    const before = former === 'the plain link' ? null : await plan({ allow_polls: false })
    const first = await host({ join: { scheduledMeetingId: before } }).enter()
    await page('Ada', { token: await platform.signIn('ada@example.com') }).enter()
    const early = page('Early')
    // Early passes the door while no waiting room is asked for, but does not connect yet. The pass
    // is used after the event has changed.
    expect((await early.askDoor()).status).toBe(200)
    const helper = await page('Gus').enter()
    // Gus has been co-host and has left. Neither that role nor his earlier visit may spare him the
    // waiting room of the next event.
    await first.ask('meeting-state:cohost-set', { participantId: helper.participantId, isCohost: true })
    await helper.ask('meeting-state:leave', { leftOnPurpose: true })
    if (before) await first.ask('meeting-state:host-controls-update', { controls: { meetingLocked: true } })
    const hana = await host({
      join: { scheduledMeetingId: await plan({ waitingRoomEnabled: true }) },
    }).enter()
    expect((await page('Gus').askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
    await early.connect()
    // A pass from before the change is not enough to join: the page is told that the door has
    // changed, and has to ask anew.
    expect(await early.join()).toBe('door_changed')
    // Without an event before, it is still the same meeting.
    if (before)
      expect((await helper.askDoor({ freshRoomEntry: true })).body.code).toBe('WAITING_ROOM_REQUIRED')
    const { hostControls } = (await hana.snapshot()).body.snapshot
    // Polls were off in the former event. A missing setting counts as not off, so the check fails
    // just when the old choice has been carried over.
    expect(hostControls.pollsOff ?? false).toBe(false)
  },
)

it('asks people who come to the hosts after their webinar for no registration', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  const plan = { title: 'Show', room_id: 'demo', session_type: 'webinar', requireRegistration: true }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  const hana = await host({ join: { scheduledMeetingId: id } }).enter()
  // A new name each time, so that nobody is let through for having been there before.
  const codeFor = async (name: string) => (await page(name).askDoor()).body.code
  await launch(hana)
  expect(await codeFor('Gus')).toBe('WEBINAR_REGISTRATION_REQUIRED')
  await endWebinar(hana)
  expect(await codeFor('Ada')).toBe('WAITING_ROOM_REQUIRED')
  // The same webinar is started a second time, and registration is asked for again. The waiting
  // room applies between the broadcasts, not for good after the first.
  await launch(hana)
  expect(await codeFor('Bea')).toBe('WEBINAR_REGISTRATION_REQUIRED')
})

// `refusal` is what Gus hears while the event still holds the room. `led` is a field in the answer
// about the room that must be there for the same time and gone afterwards.
it.each([
  ['meeting', 'WEBINAR_REGISTRATION_REQUIRED', 'door'],
  ['live_stream', 'WEBINAR_BROADCAST_NOT_LIVE', 'forward'],
])(
  'lets hosts who stay after a planned %s receive a guest when its time is up',
  async (kind, refusal, led) => {
    const { platform, host, page, moveClock } = test
    const token = await platform.signIn()
    const isMeeting = kind === 'meeting'
    // Begins at minute 10 and lasts 30 minutes, so the planned time is up at minute 40. The clock
    // is set to 60, 0, 35 and 45, each counted from the start of the test.
    const scheduled_start = new Date(Date.now() + 10 * MINUTE_MS)
    const more = { scheduled_start, duration_minutes: 30, requireRegistration: isMeeting }
    const body = { title: 'Kiln', room_id: 'demo', session_type: kind, ...more }
    const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    const hana = await host({ join: { scheduledMeetingId: id } }).enter()
    // A planned live stream keeps its audience waiting until it is on air, so Vera could not enter
    // without this.
    if (!isMeeting) await stream(hana, true)
    await say(hana, 'Welcome')
    const registered = { meetingId: id, firstName: 'Vera', email: 'vera@example.org' }
    await platform.call('POST', '/api/auth/pre-register', { body: registered })
    const [{ text }] = (await platform.call('GET', '/local/outbox')).body
    // The token is cut out of the link in the mail: what follows `r=`, up to the next `&` or
    // space. Vera comes with it as a registered guest would.
    const registrationToken = /[?&]r=([^&\s]+)/.exec(text)?.[1]
    const vera = await page('Vera', { door: { registrationToken, webinarId: id } }).enter()
    await say(vera, 'Thank you')
    await hana.ask('meeting-state:comment-feature', { messageId: 'Thank you' })
    if (!isMeeting) await stream(hana, false)
    await say(hana, 'Nobody has bought')
    // `in` asks whether the field is there at all, whatever its value.
    const look = async () => {
      const found = (await platform.call('GET', '/api/element/meeting-by-name?name=demo')).body
      return [(await page('Gus').askDoor()).body.code, led in found]
    }
    // It takes longer than planned.
    await moveClock(60 * MINUTE_MS)
    // Minute 60 is past the planned end at 40, but Vera is still there, so the event goes on and
    // Gus is refused as before.
    expect(await look()).toEqual([refusal, true])
    await moveClock(0)
    await vera.ask('meeting-state:leave', { leftOnPurpose: true })
    // Its people may still come back.
    await moveClock(35 * MINUTE_MS)
    // Now Vera has gone, but minute 35 lies before the end at 40, so the room is still kept for
    // the event.
    expect(await look()).toEqual([refusal, true])

    await moveClock(45 * MINUTE_MS)
    // At minute 45 both conditions are met: the time is up and nobody from the audience is left.
    // The door now has the waiting room of an ordinary meeting.
    expect(await look()).toEqual(['WAITING_ROOM_REQUIRED', false])
    const ada = await letIn(hana, await ask('Ada'))
    await say(ada, 'Good morning')
    expect(await readSession(ada)).toEqual(['meeting', ['Good morning']])
    await ask('Vera')
    await ask('Gus')
    const event = (await platform.call('GET', `/api/entities/scheduled-meeting/${id}`, { token })).body
    expect(event.currentStatus).toBe('ended')
  },
)
