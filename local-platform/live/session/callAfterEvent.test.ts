/*
 * Plays the hours around an event with simulated pages, API calls and a clock that the tests move,
 * and checks which session people end up in and what of the chat, the recordings and the
 * admissions goes with them. Most cases plan events, bring in a host, end or outlast the event and
 * then let somebody in from the waiting room. That guest leaves a known chat message, by which a
 * new session can be told from the old one. Times given to moveClock count from the start of a
 * test, not from the last move.
 */
import { expect, it, vi } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { textOf } from '@protocol/fields'
import { USERS } from '../../accounts/users/users'
import { sessionsIn } from '../../events/eventRecords'
import { fakeBrowsers } from '../../services/recorder/testing/fakeBrowsers'
import { readMessages } from '../../testMailbox'
import { SAVED_SESSIONS } from '../../workspace/history/savedSessions'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()
/**
 * The device follows from the name alone, so the same name stands for the same browser whenever it
 * is used again, and another name for another browser.
 */
const browserOf = (name: string) => ({ registrationDevice: `browser of ${name}` })

async function call(method: string, path: string, body?: object, token?: string) {
  // Without a token the call is made by the account that signIn gives by default. A case that
  // needs somebody else's view has to pass that person's token.
  const asked = { token: token ?? (await test.platform.signIn()), body }
  return (await test.platform.call(method, `/api${path}`, asked)).body
}

/** Plans an event with a co-host from outside. A webinar gets a room of its own. */
async function plan(session_type: string, more: object = {}) {
  // The event starts now and lasts 30 minutes unless a case says otherwise: what is in `more`
  // comes last and replaces these values.
  const { id } = await call('POST', '/entities/scheduled-meeting', {
    title: 'Kiln',
    session_type,
    scheduled_start: new Date(),
    duration_minutes: 30,
    co_host_emails: ['other@example.com'],
    ...more,
  })
  // An event that has no room of its own is held in the demo room, where several events of one
  // test can meet.
  const room = textOf(sessionsIn(test.platform).need(id).roomId) || 'demo'
  return { id, settings: { room, join: { scheduledMeetingId: id } } }
}

/** Returns the token of their personal link. */
async function register(meetingId: string, firstName: string): Promise<string | undefined> {
  // The address follows from the name, so somebody who registers for two events gets both letters
  // in one mailbox. The first message read below must then be the newest one.
  const email = `${firstName.toLowerCase()}@example.com`
  await call('POST', '/auth/pre-register', { meetingId, email, firstName })
  const [mail] = await readMessages(test.platform, email)
  // The token runs up to the next white space. Without a letter, or without such a link in it, the
  // result is undefined.
  return /&r=(\S+)/.exec(mail?.text ?? '')?.[1]
}

/** Somebody comes by the room's plain link, or their own, and has to wait. */
async function knock({ room }: TestPage, name: string, link: { registrationToken?: string } = {}) {
  // The same door goes to the page and into the message below, so that both speak of one browser
  // and one registration.
  const door = { ...link, ...browserOf(name) }
  const guest = await test.page(name, { room, door }).connect()
  guest.tell('join-waiting-room', { odId: guest.participantId, odName: name, ...door })
  // Only after this answer is the guest on the list. A host who admits them sooner might find
  // nobody.
  await guest.next('waiting-room-join-complete')
  return guest
}

/** A host who has stayed lets in somebody who comes by the room's plain link. */
async function receive(hana: TestPage, name: string, link: { registrationToken?: string } = {}) {
  const guest = await knock(hana, name, link)
  // The host first signs on to the waiting room, and the list that comes back shows that this has
  // been dealt with. Telling gives no answer of its own, so the next line has to wait for it.
  hana.tell('host-join', { hostId: hana.participantId, authToken: hana.settings.token })
  await hana.next('waiting-room-update')
  expect(await hana.ask('admit-participant', { odId: guest.participantId })).toMatchObject({ ok: true })
  await guest.enter()
  // This message marks the session. Where it stands alone in the chat later, nothing has come over
  // from the event before.
  await guest.ask('meeting-state:chat-message', { message: { id: 'said', message: 'My divorce' } })
  return guest
}
/**
 * Reads the chat from the page's own snapshot, so the result is what this person may read, not
 * what the room has stored.
 */
const readChat = async (page: TestPage): Promise<string[]> => {
  const { chatMessages } = (await page.snapshot()).body.snapshot
  return chatMessages.map(({ message }: { message: string }) => message)
}

// Three people hold three kinds of right to the webinar: a speaker's personal link, a promotion by
// the host, and an account planned as co-host. None of them may carry over into the call.
it('lets nobody from a webinar into the call that its hosts have afterwards', async () => {
  const { page, host, moveClock, platform } = test
  const { id, settings } = await plan('webinar')
  const { room } = settings
  const hana = await host(settings).enter()
  // The webinar has to have begun, so that ending it below leaves a room whose event is over.
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const invited = { name: 'Sam', email: 'sam@example.com' }
  const { speaker } = await call('POST', `/webinar-speakers/${id}`, invited)
  const registrationToken = new URL(speaker.link).searchParams.get('r')
  const sam = await page('Sam', {
    room,
    door: { registrationToken, webinarId: id, ...browserOf('Sam') },
  }).enter()
  const cora = await page('Cora', { room, door: { webinarId: id, ...browserOf('Cora') } }).enter()
  await hana.ask('meeting-state:cohost-set', { participantId: cora.participantId, isCohost: true })
  const cole = await page('Cole', { ...settings, token: await platform.signIn('other@example.com') }).enter()
  // Their laptops are shut before the end.
  for (const one of [sam, cora, cole]) one.cut()
  await moveClock(MINUTE_MS)
  await call('POST', `/agora/force-end-meeting/${room}`, { webinarEnd: true })
  // Letting in this guest is what begins the call. Until then the room still holds the session of
  // the webinar.
  await receive(hana, 'Bea')
  await moveClock(20 * MINUTE_MS)
  // Each tries twice: with the page they had, whose place belongs to the former session, and then
  // at the door as if they were new, with the same link or account.
  for (const one of [sam, cora, cole]) {
    await one.connect()
    expect(await one.join(), one.name).not.toBe('in')
    const anew = { ...one.settings.door, freshRoomEntry: true }
    expect((await one.askDoor(anew)).body.code, one.name).toBe('WAITING_ROOM_REQUIRED')
  }
  const { chatMessages, webinarEndedAt } = (await hana.snapshot()).body.snapshot
  expect(chatMessages).toHaveLength(1)
  // By this, the hosts' pages say that the webinar has ended, and offer no second start.
  expect(webinarEndedAt).toBeGreaterThan(0)
  await moveClock(30 * MINUTE_MS)
  await hana.ask('meeting-state:end')
  const [ofCall] = platform.records.of(SAVED_SESSIONS).list({}, { orderBy: 'startedAt', descending: true })
  // The call begins at minute 1 and ends at minute 30, about 29 minutes later. A margin of 20
  // shows that its own saved session was kept up to date while it ran.
  expect(ofCall?.lastSeenAt).toBeGreaterThan(Number(ofCall?.startedAt) + 20 * MINUTE_MS)
})

// The next meeting is planned for minute 30. At minute 31 it is due, so letting somebody in begins
// it; at minute 25 it is not, and the same step gives a call without an event.
it.each([
  ['the next meeting, whose host has come and whose time it is', 31, true],
  ['a call before the time of the next meeting', 25, false],
])('is %s to which a host lets somebody in after a webinar', async (_, minute, isNext) => {
  const { platform, host, page, moveClock } = test
  const { settings } = await plan('webinar', { room_id: 'demo' })
  const next = await plan('meeting', {
    scheduled_start: new Date(Date.now() + 30 * MINUTE_MS),
    room_id: 'demo',
  })
  const hana = await host(settings).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  // The colleague arrives one minute before the webinar is ended, at minute 30 or 24, while the
  // room is still taken. They have come for the next meeting but cannot begin it yet.
  await moveClock((minute - 1) * MINUTE_MS)
  await page('Ada', { ...next.settings, token: await platform.signIn('ada@example.com') }).enter()
  await moveClock(minute * MINUTE_MS)
  await call('POST', '/agora/force-end-meeting/demo', { webinarEnd: true })
  await receive(hana, 'Bea')
  // Compares with the flag instead of naming a status, since the case with a mere call only
  // requires that the next meeting is not live.
  expect(sessionsIn(platform).need(next.id).currentStatus === 'live').toBe(isNext)
})

it("ends a call for the next webinar when only that one's speaker is there, let in by a host", async () => {
  const { host, moveClock } = test
  const { settings } = await plan('webinar', { room_id: 'demo' })
  const later = { room_id: 'demo', scheduled_start: new Date(Date.now() + 40 * MINUTE_MS) }
  const next = await plan('webinar', { ...later, title: 'Next' })
  const hana = await host(settings).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await moveClock(20 * MINUTE_MS)
  await call('POST', `/agora/force-end-meeting/demo`, { webinarEnd: true })
  const bea = await receive(hana, 'Bea')
  // The first guest leaves for good. Otherwise the call would still have somebody in it who does
  // not belong to the next webinar, and it could not give way.
  await bea.ask('meeting-state:leave', { leftOnPurpose: true })
  await moveClock(35 * MINUTE_MS)
  const { speaker } = await call('POST', `/webinar-speakers/${next.id}`, {
    name: 'Sam',
    email: 'sam@example.com',
  })
  await receive(hana, 'Sam', { registrationToken: new URL(speaker.link).searchParams.get('r') ?? '' })
  const nameNow = async () => (await hana.snapshot()).body.snapshot.sessionName
  // At minute 35 the webinar planned for minute 40 is not yet on, though its speaker is already
  // inside.
  expect(await nameNow()).not.toBe('Next')
  await moveClock(41 * MINUTE_MS)
  // The change comes from the passing of time and not as the answer to a request, so the name is
  // asked for until it appears.
  await expect.poll(nameNow).toBe('Next')
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const vera = { viewerSessionId: 'vera', name: 'Vera', webinarId: next.id }
  // A viewer who asks by the next webinar's id finds it live, so the session has taken on the
  // event itself and not just its title.
  expect(await call('POST', '/webinar-viewer/demo/admit', vera)).toMatchObject({ status: 'live' })
})

it.each([
  ['webinar', {}],
  ['meeting', { requireRegistration: true, room_id: 'demo' }],
])('gives the recording of a call after a planned %s to nobody who came to that', async (kind, more) => {
  const { host, moveClock, platform } = test
  const browsers = fakeBrowsers()
  const { id, settings } = await plan(kind, more)
  const { room } = settings
  const record = async () => {
    // The recording before may not be saved yet.
    await vi.waitUntil(
      async () => (await call('POST', '/recording/start', { meetingId: room })).success,
      20_000,
    )
    // Each recording gets a browser of its own, so the newest one in the list belongs to the
    // recording that was just started.
    await call('POST', '/recording/ready', { readyToken: browsers.at(-1)?.readyToken })
    browsers.at(-1)?.captures(2)
  }
  const hana = await host(settings).enter()
  if (kind === 'webinar') await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await record()
  // Only the webinar is ended by hand. The meeting was planned for 30 minutes and is simply over
  // by minute 60, so both ways of ending are covered.
  if (kind === 'webinar') await call('POST', `/agora/force-end-meeting/${room}`, { webinarEnd: true })
  await moveClock(60 * MINUTE_MS)
  await receive(hana, 'Bea')
  // The recording of the event has ended with it.
  await record()
  // The recording that runs now is the call's. With the event's id on it, whoever may open the
  // event's recordings would find this guest there.
  expect(platform.records.of(RECORDINGS).find({ status: 'recording' })).toMatchObject({ eventId: null })
  const ofEvent = platform.records
    .of(RECORDINGS)
    .list({})
    .filter(({ eventId }) => eventId === id)
  // Only the host was there while the event was recorded. The guest's name would show up here if
  // the call had been added to that recording.
  expect(ofEvent.flatMap(({ participants }) => participants.map(({ name }) => name))).toEqual(['Hana'])

  // A host who reloads the page comes by the event's link again, and that does not begin it
  // again.
  const again = await host(settings).enter()
  // The message from the call is still there, so the host has come back into the running call
  // instead of a new session of the event.
  expect(await readChat(again)).toEqual(['My divorce'])
  expect(sessionsIn(platform).need(id)).toMatchObject({ currentStatus: 'ended' })
  // The call keeps its waiting room on whatever the room itself is set to, so a stranger with the
  // plain link has to wait.
  expect((await test.page('Eve', { room }).askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
})

// The guests leave at minute 10 or 25 of a 30 minute meeting, and the next guest comes 3 minutes
// later, at 13 or 28. The first is still taken as part of the event, the second as a call of its
// own. In neither may the outside co-host get the later recording.
it.each([
  ['early, with one host', ['Hana'], 10],
  ['late, with two hosts', ['Hana', 'Alma'], 25],
])(
  'gives a co-host from outside no recording of guests whom hosts see after the event: %s',
  async (_, hosts, minute) => {
    const { host, page, moveClock, platform } = test
    const browsers = fakeBrowsers()
    const { id, settings } = await plan('meeting', { room_id: 'demo' })
    const hana = await host({ join: { ...settings.join, sessionName: 'Kiln' } }).enter()
    if (hosts.length > 1) {
      const rooms = platform.records.of(ROOMS)
      const alma = platform.records.of(USERS).find({ email: 'alma@example.com' })
      // The second host gets the right from the room's record, which has to be changed before they
      // come in.
      rooms.update(textOf(rooms.find({ roomPermalink: 'demo' })?.id), { coHostIds: [textOf(alma?.id)] })
      await page('Alma', { token: await platform.signIn('alma@example.com') }).enter()
    }
    const token = await platform.signIn('other@example.com')
    const cole = await page('Cole', { ...settings, token }).enter()
    const ada = await page('Ada', { door: browserOf('Ada') }).enter()
    const { sid } = await call('POST', '/recording/start', { meetingId: 'demo' })
    await call('POST', '/recording/ready', { readyToken: browsers.at(-1)?.readyToken })
    browsers.at(-1)?.captures(2)
    await moveClock(minute * MINUTE_MS)
    for (const one of [ada, cole]) {
      await one.closeTab()
      // Waits for the message about this very person, since two people go one after the other. The
      // clock may move only when the room knows that both have gone.
      await hana.next(
        'meeting-state:participant-connection',
        ({ participantId }) => participantId === one.participantId,
      )
    }
    await moveClock((minute + 3) * MINUTE_MS)
    const bea = await page('Bea', { door: browserOf('Bea') }).enter()
    browsers.at(-1)?.captures(2)
    // If the guest before has gone late, the session is not called after their event any more.
    const { sessionName } = (await bea.snapshot()).body.snapshot
    // The name is kept at minute 13 and dropped at minute 28, which the limit of 15 tells apart.
    expect(sessionName === 'Kiln').toBe(minute < 15)
    await call('POST', '/recording/stop', { meetingId: 'demo', sid })
    const all = () => platform.records.of(RECORDINGS).list({ eventId: id }, { orderBy: 'startedAt' })
    await vi.waitUntil(() => all().every(({ status }) => status === 'completed'), 20_000)
    // In the early case both parts still carry the event's id. In the late case the second part
    // has lost it, and one is left.
    expect(all()).toHaveLength(minute < 15 ? 2 : 1)
    const { recordings } = await call('GET', '/recording/user/list', undefined, token)
    // The list is in order of start, so the first entry is the part from when the co-host was
    // there. It is the only one they may see, even if the event has two.
    expect(recordings.map((one: { id?: string; _id?: string }) => one.id ?? one._id)).toEqual([all()[0]?.id])
  },
)

it('makes a co-host from outside who has only shut the laptop wait once hosts see the next guest', async () => {
  const { host, page, moveClock, platform } = test
  const rooms = platform.records.of(ROOMS)
  rooms.update(textOf(rooms.find({ roomPermalink: 'demo' })?.id), { waitingRoomEnabled: true })
  const { settings } = await plan('meeting', { room_id: 'demo' })
  const hana = await host(settings).enter()
  const token = await platform.signIn('other@example.com')
  const cole = await page('Cole', { ...settings, token }).enter()
  const ada = await receive(hana, 'Ada')
  await moveClock(20 * MINUTE_MS)
  for (const one of [ada, cole]) {
    // Cutting the connection is not leaving: the page could come straight back to its place. That
    // is why the next guest has to be what shuts the co-host out.
    one.cut()
    await hana.next(
      'meeting-state:participant-connection',
      ({ participantId }) => participantId === one.participantId,
    )
  }
  await moveClock(22 * MINUTE_MS)
  // Minute 22 is still within the 30 planned, so it is not the end of the event that makes the
  // difference, but that hosts now see somebody else.
  await receive(hana, 'Bea')
  await cole.connect()
  expect(await cole.join()).not.toBe('in')
  expect((await cole.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
})

it('ends the part of a co-host from outside in the webinar before, when they are banned from the call after it', async () => {
  const { host, page, platform } = test
  const { id, settings } = await plan('webinar')
  const hana = await host(settings).enter()
  const cole = await page('Cole', { ...settings, token: await platform.signIn('other@example.com') }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await call('POST', `/agora/force-end-meeting/${settings.room}`, { webinarEnd: true })
  await receive(hana, 'Ada')
  await hana.ask('meeting-state:ban', { participantId: cole.participantId })
  // The ban is spoken in the call, but the list that has to be empty is that of the webinar
  // before, which was planned with one co-host.
  expect(sessionsIn(platform).need(id)).toMatchObject({ coHostEmails: [] })
})

// The meeting is planned for 30 minutes and the guest leaves at minute 33. Back at 34, she finds
// what she wrote before; back at 53, she is in a new session with only her new message.
it.each([
  [1, 'goes on with it', ['My plan', 'My divorce']],
  [20, 'is a call of its own', ['My divorce']],
])('a guest who comes back %s min after a meeting that ran over %s', async (minutes, _, chat) => {
  const { host, page, moveClock } = test
  const { id, settings } = await plan('meeting', { requireRegistration: true, room_id: 'demo' })
  const registrationToken = await register(id, 'Rita')
  const hana = await host(settings).enter()
  // The first visit is from a laptop and the return from a browser with another name, so she is
  // known by her registration and not by the device.
  const rita = await page('Rita', {
    door: { registrationToken, webinarId: id, ...browserOf('laptop') },
  }).enter()
  await rita.ask('meeting-state:chat-message', { message: { id: 'plan', message: 'My plan' } })
  await moveClock(33 * MINUTE_MS)
  await rita.closeTab()
  await moveClock((33 + minutes) * MINUTE_MS)
  // Waits until her place has been given up, not merely until the connection is gone. Otherwise
  // she might return to the old place and the case would prove nothing.
  await hana.next('meeting-state:participant-left')
  // Rita's old tab does not let her in either.
  if (minutes > 5) expect((await rita.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  await receive(hana, 'Rita', { registrationToken })
  expect(await readChat(hana)).toEqual(chat)
})

// The next meeting is planned for minute 30 in each case. The guest is let in one minute after
// that, or at minute 27, three minutes early, when the first meeting was to last 25 minutes.
it.each([
  ['at their time', 30, 31, {}],
  ['a little early', 25, 27, {}],
  ['though nobody need wait for it', 30, 31, { waitingRoomEnabled: false }],
])(
  "begins the next client's own meeting when they have waited since the one before and are let in %s",
  async (_, length, at, nextDoor) => {
    const { host, moveClock, platform } = test
    const ofRoom = { room_id: 'demo', requireRegistration: true, waitingRoomEnabled: true }
    const first = await plan('meeting', { ...ofRoom, duration_minutes: length })
    const scheduled_start = new Date(Date.now() + 30 * MINUTE_MS)
    // What the case says about the next event's door comes after the room's settings and replaces
    // them. In the last case the guest thus waits only because of the meeting before.
    const next = await plan('meeting', { ...ofRoom, ...nextDoor, title: 'Ben', scheduled_start })
    const registrationToken = await register(next.id, 'Ben')
    const hana = await host(first.settings).enter()
    const ada = await receive(hana, 'Ada', { registrationToken: await register(first.id, 'Ada') })
    await moveClock(20 * MINUTE_MS)
    // The guest knocks at minute 20, while the first client is still inside, and is admitted
    // later. receive would do both at once, so the steps are taken one by one here.
    const ben = await knock(hana, 'Ben', { registrationToken })
    await ada.ask('meeting-state:leave', { leftOnPurpose: true })
    await moveClock(at * MINUTE_MS)
    expect(await hana.ask('admit-participant', { odId: ben.participantId })).toMatchObject({ ok: true })
    await ben.enter()
    // The first client left a message on being let in. An empty chat shows that the next one does
    // not get to read it.
    expect((await hana.snapshot()).body.snapshot).toMatchObject({ sessionName: 'Ben', chatMessages: [] })
    expect(sessionsIn(platform).need(next.id)).toMatchObject({ currentStatus: 'live' })
  },
)

// Both events are due from the start, and the colleague has come for the second one while the
// webinar is held.
it("ends no colleague's event when the host of the one before presses End", async () => {
  const { host, page, moveClock, platform } = test
  const show = await plan('webinar', { room_id: 'demo' })
  const next = await plan('meeting', { room_id: 'demo' })
  const hana = await host(show.settings).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const ada = await page('Ada', { ...next.settings, token: await platform.signIn('ada@example.com') }).enter()
  await call('POST', '/agora/force-end-meeting/demo', { webinarEnd: true })
  // An awaited event begins 20 seconds after the room has become free for it, in case somebody
  // left by mistake. 21 seconds are just enough.
  await moveClock(21_000)
  await ada.next('meeting-state:session-reset')
  // The first press is refused, because the host's page still meant the webinar, and the
  // colleague's meeting has to stay live.
  expect(await hana.ask('meeting-state:end')).toMatchObject({ code: 'end_for_another_run' })
  expect(sessionsIn(platform).need(next.id)).toMatchObject({ currentStatus: 'live' })
  // The page has told the host that another event has begun. Pressed again, the button ends that.
  expect(await hana.ask('meeting-state:end')).toMatchObject({ ended: true })
})

it('lets people in who wait after a live stream when it goes on air again', async () => {
  const { settings } = await plan('live_stream', { room_id: 'demo' })
  const hana = await test.host({ join: { ...settings.join, sessionType: 'livestream' } }).enter()
  const stream = async (isLiveStreaming: boolean) => {
    hana.tell('meeting-state:livestream-update', { isLiveStreaming })
    // Waits until the change has come back, so that the steps below find the stream in the state
    // that was asked for.
    await hana.next('meeting-state:livestream-changed')
  }
  await stream(true)
  await stream(false)
  // The plan was for 30 minutes, so by minute 60 the event is over and the guest has to wait
  // though the host is still there.
  await test.moveClock(60 * MINUTE_MS)
  const gus = await knock(hana, 'Gus')
  await stream(true)
  // No host admits the guest here. Going on air again is what lets them in.
  expect(await gus.next('admission-response')).toMatchObject({ admitted: true })
})

it('keeps nobody waiting who is registered for the next event, which has no waiting room, and lets in nobody else', async () => {
  const waits = await plan('meeting', { room_id: 'demo', waitingRoomEnabled: true })
  const next = await plan('meeting', { room_id: 'demo', requireRegistration: true })
  const registrationToken = await register(next.id, 'Cem')
  const hana = await test.host(waits.settings).enter()
  const [wanda, cem] = [await knock(hana, 'Wanda'), await knock(hana, 'Cem', { registrationToken })]
  // The host comes by the second event's link, which moves the room on to that event while two
  // people wait: one registered for it, one not.
  await test.host(next.settings).enter()
  await cem.next('waiting-room-session-pending')
  // Cem's page asks again.
  const door = { registrationToken, ...browserOf('Cem') }
  cem.tell('join-waiting-room', { odId: cem.participantId, odName: 'Cem', ...door })
  expect(await cem.next('admission-response')).toMatchObject({ admitted: true })
  // The registered guest has been told and let in by now, so a message for the other one would
  // have come as well.
  expect(await wanda.all('waiting-room-session-pending')).toEqual([])
  // Wanda does not come in either when her connection has been lost for a moment.
  wanda.tell('join-waiting-room', { odId: wanda.participantId, odName: 'Wanda', ...browserOf('Wanda') })
  await wanda.next('waiting-room-join-complete')
  // The answer to joining again is awaited first. An empty list before that would not show that
  // she has to stay outside.
  expect(await wanda.all('admission-response')).toEqual([])
})

it('automatically lets in only people who are registered for the event that is held now', async () => {
  const waitingRoom = { room_id: 'demo', waitingRoomEnabled: true }
  const former = await plan('meeting', { ...waitingRoom, requireRegistration: true })
  const next = await plan('meeting', { ...waitingRoom, requireRegistration: true })
  const registrationToken = await register(former.id, 'Cem')
  const cem = await knock(await test.host(former.settings).enter(), 'Cem', { registrationToken })
  const hana = await test.host(next.settings).enter()
  hana.tell('host-join', { hostId: hana.participantId, authToken: hana.settings.token })
  // The registration is real, but for the former event. What counts is the event that the room
  // holds now.
  expect((await hana.next('waiting-room-update')).waitingList).toMatchObject([{ isRegistered: false }])
  await hana.ask('meeting-state:host-controls-update', { controls: { autoAdmitRegistered: true } })
  // Switching the setting on is not enough to let anybody in: nobody on the list is registered for
  // this event, so the count is 0.
  expect(await hana.ask('auto-admit-registered')).toMatchObject({ count: 0 })
  expect(await cem.all('admission-response')).toEqual([])
  // Cem has a link for this event, too, and opens it where he waits.
  const nextLink = { registrationToken: await register(next.id, 'Cem'), ...browserOf('Cem') }
  cem.tell('join-waiting-room', { odId: cem.participantId, odName: 'Cem', ...nextLink })
  // An update may still show the old entry, so this waits for the one in which the new link has
  // been taken in.
  await hana.next('waiting-room-update', ({ waitingList }) => waitingList[0].isRegistered)
  expect(await hana.ask('auto-admit-registered')).toMatchObject({ count: 1 })
})

// The second change moves the start by 300 minutes, which is 5 hours. The table is worked out when
// the tests are loaded, a little before the event is planned.
it.each([
  ['was called off', { status: 'cancelled' }],
  ['begins some hours later', { scheduled_start: new Date(Date.now() + 300 * MINUTE_MS) }],
])('does not count people as registered whose event %s', async (_, change) => {
  const event = await plan('meeting', { room_id: 'demo', requireRegistration: true })
  const registrationToken = await register(event.id, 'Cem')
  // The change comes after the registration, so the token was good when it was given out and loses
  // its effect through the event alone.
  await call('PUT', `/entities/scheduled-meeting/${event.id}`, change)
  const hana = await test.host().enter()
  // The host has come without an event, so the waiting room has to be turned on by hand for the
  // guest to be listed at all.
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  await knock(hana, 'Cem', { registrationToken })
  hana.tell('host-join', { hostId: hana.participantId, authToken: hana.settings.token })
  expect((await hana.next('waiting-room-update')).waitingList).toMatchObject([{ isRegistered: false }])
})
