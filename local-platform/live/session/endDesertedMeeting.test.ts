/*
 * Checks whether a room's session goes on or gives way to a new one when people leave, lose their
 * connection or come back. The tests drive simulated pages against one platform object, and they
 * stop time, restart it or cut pages to set the scene. The evidence is what a page sees
 * afterwards: chat left by `meet` and read by `readsIn`, the session's name, the viewer's status
 * or a stream flag. The order of steps matters, since a page must have entered or been noticed as
 * lost before the next person arrives.
 */
import { expect, it } from 'vitest'
import { USERS } from '../../accounts/users/users'
import { CLIENT_MEMBERS } from '../../workspace/members/clientMembers'
import { type Room, ROOMS } from '../../workspace/rooms/roomRecord'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()
/** Somebody presses Join; a page that is reloaded does not. */
const door = { freshRoomEntry: true }

/**
 * Writes to the stored room directly, without a request. The lookup is by the address `demo`, so
 * it throws once a test has given the room another one.
 */
function changeRoom(changes: Partial<Room>) {
  const rooms = test.platform.records.of(ROOMS)
  rooms.update(rooms.find({ roomPermalink: 'demo' })!.id, changes)
}

/**
 * The host enters first, because a guest at the door of a room without its host can be told
 * ROOM_NOT_STARTED. The guest's message then marks this session: whoever reads it later is still
 * in the same one.
 */
async function meet() {
  const hana = await test.host({ door }).enter()
  const gus = await test.page('Gus').enter()
  await gus.ask('meeting-state:chat-message', { message: { id: 'm', message: 'Our plan' } })
  return { hana, gus }
}
/**
 * An empty list means that the page is in a session without the earlier chat.
 */
const readsIn = async (page: TestPage): Promise<string[]> =>
  (await page.snapshot()).body.snapshot.chatMessages.map(({ message }: { message: string }) => message)
/**
 * A deliberate departure, in contrast to `cut` and `closeTab`, after which the tests expect a
 * meeting to be continued.
 */
const leave = (page: TestPage) => page.ask('meeting-state:leave', { leftOnPurpose: true })

it('begins the next meeting when all have left and a host presses Join, and then lets early guests in', async () => {
  const { hana, gus } = await meet()
  changeRoom({ waitingRoomEnabled: true })
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  // She connects without entering, and the wait for the reply puts her on the waiting list before
  // the others leave. Her waiting must not keep the old meeting going, yet must outlast it.
  const nia = await test.page('Nia').connect()
  nia.tell('join-waiting-room', { odId: nia.participantId, odName: 'Nia' })
  await nia.next('waiting-room-join-complete')
  await leave(gus)
  await leave(hana)
  // The host comes back in the same tab, with what it has kept.
  const { participantId, grant } = hana
  // The same participant and grant come back, so the empty chat below cannot be due to a new
  // identity.
  const again = await test.host({ door, participantId, grant: grant ?? undefined }).enter()
  expect(await readsIn(again)).toEqual([])
  again.tell('host-join', { hostId: participantId, authToken: again.settings.token })
  expect((await again.next('waiting-room-update')).waitingList).toMatchObject([{ odName: 'Nia' }])
  // The laptop of the last meeting's guest wakes up.
  expect((await gus.askDoor()).body).toMatchObject({ reason: 'meeting_ended' })
})

it('opens the room by its new address for a host who comes back to it', async () => {
  const { hana, gus } = await meet()
  await leave(gus)
  await leave(hana)
  // The id is read before the address changes, since a search for `demo` would find nothing
  // afterwards.
  const { id } = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
  const body = { roomPermalink: 'new-address' }
  await test.platform.call('POST', `/api/rooms/${id}`, { token: hana.settings.token, body })
  const again = test.host({ door, room: 'new-address' })
  const { mediaChannel } = (await again.askDoor()).body
  await again.connect()
  expect(await again.join()).toBe('in')
  const nia = test.page('Nia', { room: 'new-address' })
  // Host and guest must be given the same channel, or they would not meet; the next line makes
  // sure that it follows the new address.
  expect((await nia.askDoor()).body.mediaChannel).toBe(mediaChannel)
  expect(mediaChannel).toBe('new-address')
})

it('keeps somebody out whom the host has banned, even after the room was empty and the host comes back', async () => {
  const hana = await test.host({ door }).enter()
  const stan = await test.page('Stan', { door: { registrationDevice: 'stan' } }).enter()
  await hana.ask('meeting-state:ban', { participantId: stan.participantId })
  await leave(hana)
  // Meanwhile the empty room's session has ended, and the host's computer was off.
  await test.platform.call('POST', '/local/clock', { body: { aheadMs: 5 * 60_000 } })
  await test.platform.restart()
  const again = await test.host({ door }).enter()
  // Each call makes a new page without the old participant id. What it shares with the banned page
  // is the name and the device, so a refusal has to rest on those.
  const newTab = () => test.page('Stan', { door: { registrationDevice: 'stan', freshRoomEntry: true } })
  expect((await newTab().askDoor()).status).toBe(403)
  // On another evening, the same laptop may be somebody else's.
  await leave(again)
  // At 300,000 ms ahead the device was refused with 403; at 7,200,000 ms, two hours, it is let in
  // with 200.
  await test.platform.call('POST', '/local/clock', { body: { aheadMs: 2 * 3_600_000 } })
  await test.host({ door }).enter()
  expect((await newTab().askDoor()).status).toBe(200)
})

it('continues a meeting that is not over', async () => {
  const { hana } = await meet()
  // The host has closed the tab, and a guest is still there.
  await leave(hana)
  const back = await test.host({ door }).enter()
  expect(await readsIn(back)).toEqual(['Our plan'])
})

/**
 * None of these calls `leave`, so nobody has gone on purpose. The result is `unknown` because
 * cutting the pages returns nothing, and `await` accepts that as well as a promise.
 */
const FAILURES: Record<string, (people: TestPage[]) => unknown> = {
  'the platform starts again': () => test.platform.restart(),
  'the network fails': (people) => people.forEach((page) => page.cut()),
  'all load their pages anew': (people) => Promise.all(people.map((page) => page.closeTab())),
}

it.each(Object.keys(FAILURES))('does not end a meeting when a host is back first and %s', async (failure) => {
  const { hana, gus } = await meet()
  await FAILURES[failure]!([hana, gus])
  // A lost connection may be noticed late. Polling until a stranger is told that the room has not
  // started keeps the host from returning before the loss has taken effect.
  await expect.poll(async () => (await test.page('Nia').askDoor()).body.code).toBe('ROOM_NOT_STARTED')
  // In a new tab, by the room's link.
  const again = await test.host({ door }).enter()
  await gus.connect()
  expect(await gus.join()).toBe('in')
  for (const page of [again, gus]) expect(await readsIn(page)).toEqual(['Our plan'])
})

const MAYA = 'maya@northlight.example.com'

// The last column is how many `meeting-state:ended` messages the guest should get: 1 if the
// meeting ends with the account, 0 if it goes on.
it.each([
  ['ends the meeting of an account that staff disable', MAYA, 'disable', 1],
  ['ends the meeting of an account that staff pause', MAYA, 'pause', 1],
  ['ends the meeting of a member whom an agency suspends', MAYA, 'suspended', 1],
  ['continues it if the account has colleagues', 'host@example.com', 'disable', 0],
])('%s', async (_, email, how, count) => {
  const { call, signIn, records } = test.platform
  const token = await signIn(email)
  const room = 'money-tips'
  await call('POST', '/api/rooms', { token, body: { roomName: room, roomPermalink: room } })
  await test.page('Owner', { room, token }).enter()
  const gus = await test.page('Gus', { room }).enter()
  const { id } = records.of(USERS).find({ email })!
  const member = records.of(CLIENT_MEMBERS).find({ userId: id })
  // A suspension is a PATCH on the membership with a status; disabling and pausing are a POST on
  // the user with a mode. Only the first path uses `member`, which may be undefined for the other
  // rows.
  const [closer, method, path, body] =
    how === 'suspended'
      ? ['alma', 'PATCH', `agency/members/${member?.id}`, { status: how }]
      : ['stella', 'POST', `admin/platform/users/${id}/access`, { mode: how }]
  const close = { token: await signIn(`${closer}@example.com`), body }
  // Without this check, the row that expects 0 messages would also pass if the request had been
  // refused.
  expect((await call(method, `/api/${path}`, close)).status).toBe(200)
  expect(await gus.all('meeting-state:ended')).toHaveLength(count)
})

it('keeps what a host has prepared alone before leaving for a moment', async () => {
  const hana = await test.host({ door }).enter()
  await hana.ask('meeting-state:chat-message', { message: { id: 'm', message: 'Welcome' } })
  // The same deliberate leave ends a meeting that had a guest, but here nobody except the host has
  // been in, so the chat stays.
  await leave(hana)
  expect(await readsIn(await test.host({ door }).enter())).toEqual(['Welcome'])
})

it('names the session after the next event while the place of its last guest is still kept', async () => {
  const token = await test.platform.signIn()
  const open = async (title: string) => {
    const body = { title, room_id: 'demo', scheduled_start: new Date() }
    const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    return test.host({ door, join: { scheduledMeetingId: id, sessionName: title } }).enter()
  }
  const nameFor = async (page: TestPage) => (await page.snapshot()).body.snapshot.sessionName
  const hana = await open('Call with Ada')
  const ada = await test.page('Ada').enter()
  // Nobody renames a meeting under its guests.
  const again = await open('Call with Bea')
  expect(await nameFor(ada)).toBe('Call with Ada')
  hana.close()
  // Ada is cut off and does not leave, so her place is kept. The wait on the remaining host's page
  // lets news of a connection arrive before the third event is opened.
  ada.cut()
  await again.next('meeting-state:participant-connection')
  await open('Call with Cem')
  expect(await nameFor(await test.page('Cem').enter())).toBe('Call with Cem')
})

it('keeps a webinar for its audience for some minutes while its only host is disconnected', async () => {
  const hana = await test.host({ join: { sessionType: 'webinar' } }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  // Asking for the status also serves as the viewer's sign of life, under the same viewer id every
  // time.
  const watches = async () => {
    const body = { viewerSessionId: 'vera', name: 'Vera', registrationDevice: 'vera' }
    return (await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body })).body.status
  }
  let now = 0
  /** The viewer's page says meanwhile that it is still open. */
  const pass = async (minutes: number) => {
    // `moveClock` is given the running total, not the step. Five minutes take ten steps to 300,000
    // ms, the next three go on to 480,000, and the last seven end at 900,000.
    for (const end = now + minutes * 60_000; now < end;) {
      await test.moveClock((now += 30_000))
      await watches()
    }
  }
  expect(await watches()).toBe('live')
  // The two absences add up to eight minutes, more than the seven that end the webinar below. It
  // stays live because the host's return starts the count afresh.
  for (const minutes of [5, 3]) {
    hana.cut()
    await pass(minutes)
    expect(await watches()).toBe('live')
    await hana.connect()
    expect(await hana.join()).toBe('in')
  }
  hana.cut()
  await pass(7)
  expect(await watches()).not.toBe('live')
})

it('continues a webinar whose host is disconnected while the platform restarts', async () => {
  const hana = await test.host({ join: { sessionType: 'webinar' } }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const watchesAfter = async (minutes: number) => {
    await test.moveClock(minutes * 60_000)
    const body = { viewerSessionId: 'vera', name: 'Vera', registrationDevice: 'vera' }
    return (await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body })).body.status
  }
  hana.cut()
  // The values are passed on as they stand, not summed: 0.6 is 36,000 ms. After the restart the
  // list begins at 0 again and reaches 162,000 ms, with the host still away.
  for (const minutes of [0, 0.6]) expect(await watchesAfter(minutes)).toBe('live')
  await test.platform.restart()
  for (const minutes of [0, 0.9, 1.8, 2.7]) expect(await watchesAfter(minutes)).toBe('live')
})

it('continues a live stream to other platforms when its host is back on another device', async () => {
  const join = { sessionType: 'livestream' }
  const hana = await test.host({ join }).enter()
  const { token } = hana.settings
  const body = { channelName: 'demo', platforms: [{ rtmpUrl: 'rtmp://a.example/live', streamKey: 'key' }] }
  await test.platform.call('POST', '/api/agora/streaming/start', { token, body })
  // A guest has come and gone on purpose, so the stream has to outlast an empty room once the host
  // is cut off.
  await leave(await test.page('Gus').enter())
  hana.cut()
  for (const minutes of [0.1, 1, 2, 3]) await test.moveClock(minutes * 60_000)
  // The new page carries no participant id or grant from the old one, which is what makes it
  // another device.
  const { body: found } = await (await test.host({ door, join }).enter()).snapshot()
  expect(found.snapshot.isLiveStreaming).toBe(true)
})

it('puts a host who comes for the next guest in front of no audience that still waits in the empty room', async () => {
  const token = await test.platform.signIn()
  const open = async (title: string, session_type: string, inDays = 0) => {
    const scheduled_start = new Date(Date.now() + inDays * 86_400_000)
    const body = { title, session_type, room_id: 'demo', scheduled_start }
    const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    return test.host({ door, join: { scheduledMeetingId: id } }).enter()
  }
  // A launch time in the page's snapshot means that the page is in front of the audience.
  const isOnAir = async (page: TestPage) => (await page.snapshot()).body.snapshot.webinarLaunchedAt !== null
  const hana = await open('Show', 'webinar')
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const vera = { viewerSessionId: 'vera', name: 'Vera', registrationDevice: 'vera' }
  await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body: vera })
  hana.cut()
  // An event seven days off does not replace the webinar, so the host lands in the session that is
  // still on air. The meeting due now, opened below, gets a session without a launch time.
  const byMistake = await open('Next week', 'meeting', 7)
  expect(await isOnAir(byMistake)).toBe(true)
  await byMistake.closeTab()
  await test.moveClock(10_000)
  expect(await isOnAir(await open('Talk with Bea', 'meeting'))).toBe(false)
})
