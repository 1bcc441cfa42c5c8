/*
 * Tests that a colleague who loses their rights can no longer hear, read, enter or run a meeting
 * through what their pages still hold. `listKept` sets up a meeting, lets Ada in by several ways,
 * runs one `lose` function and then tries the entries of `MEMORIES` and `CONTROLS` on the pages,
 * returning those that still work. After a loss the tests expect an empty result. One test loses
 * nothing and expects each way to work, which proves that the ways can succeed at all.
 */
import { io, type Socket } from 'socket.io-client'
import { afterEach, expect, it } from 'vitest'
import { WHITEBOARD_NAMESPACE } from '@protocol/whiteboard'
import { TEAM_MEMBERS, USERS } from '../accounts/users/users'
import { LOUD, TestLine } from '../live/media/TestLine'
import { startLiveTest } from '../live/startLiveTest'
import type { Any, TestPage } from '../live/TestPage'
import { PASSWORD } from '../startTestPlatform'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { isWordIn } from './askEverything'

/**
 * A colleague is in a meeting and watches it on other pages, too. The room stores each page in
 * several places. When the colleague loses their rights, all of these must stop working.
 * Add a line here for each new way to lose rights, and for each new place that stores a page.
 */
const ADA = 'ada@example.com'
const BROWSER = { registrationDevice: 'browser of Ada' }
/**
 * Both words are first used after the loss: one as a chat message, the other as a name in the
 * waiting room. A page that has heard either was therefore still being told things.
 */
const [WORD, NEWCOMER] = ['quandahl', 'zephyrine']
const test = startLiveTest()
const sockets: Pick<Socket, 'disconnect'>[] = []
// `splice(0)` empties the shared list while handing over its sockets, so the next test starts with
// none.
afterEach(() => sockets.splice(0).forEach((socket) => socket.disconnect()))

const call = (page: TestPage, method: string, path: string, body?: object) =>
  test.platform.call(method, `/api${path}`, {
    token: page.settings.token,
    headers: { 'X-Halvo-Admission': page.grant ?? '' },
    body,
  })

/** The answer to what is asked on a socket; null once it is closed, for then none comes. */
async function answerOn(socket: Socket, ask: () => Promise<Any>): Promise<Any> {
  // The `disconnect` event of a closed socket has already passed, so waiting for it below would
  // never end.
  if (!socket.active) return null
  // A socket that closes while the question is open gives null instead of hanging the test.
  return Promise.race([ask(), new Promise((end) => socket.once('disconnect', () => end(null)))])
}

async function openLine(door: Any): Promise<TestLine> {
  const line = new TestLine(test.platform.origin)
  // Registered before `join`, so that the socket is closed after the test even if joining fails.
  sockets.push(line.socket)
  await line.join(door)
  return line
}

/** A page with everything that the platform has given it. */
interface Kept {
  page: TestPage
  door: Any
  ears: TestLine
  board: { uuid: string; roomToken?: string }
  /** The data with which it asks to watch. */
  seat: Record<string, unknown>
}

const ownSeat = ({ participantId, grant }: TestPage) => ({
  viewerSessionId: participantId,
  admissionGrant: grant,
})

/**
 * Must run while the page still has its rights: the board token and the sound line are taken here,
 * and the probes later check whether they outlast the loss.
 */
async function keep(page: TestPage, door: Any, uuid: string): Promise<Kept> {
  const ticket = await call(page, 'POST', '/agora/whiteboard/room-token', { roomUUID: uuid })
  const board = { uuid, roomToken: ticket.body.token }
  return { page, door, ears: await openLine(door), board, seat: ownSeat(page) }
}

/** Lets somebody join by each way that an account opens. */
async function comeByAccount(token: string, board: string): Promise<Record<string, Kept>> {
  // Gives the page together with the answer from its door, as a fixed pair, so that `keep` can
  // take both by spreading it.
  const open = async (name: string) => {
    const page = test.page(name, { token, door: BROWSER })
    const { body } = await page.askDoor()
    await page.connect()
    return [page, body] as const
  }
  // This page joins and leaves again, but goes on holding its grant and the answer from its door.
  const closed = await open('Closed')
  await closed[0].join()
  closed[0].tell('meeting-state:leave')
  await closed[0].all('')
  const inside = await open('Inside')
  // Pages may join without sending their sign-in.
  await inside[0].join({ authToken: null })
  // The sign-in reaches the room only now, apart from the join, so this right comes by a different
  // message than that of the other pages.
  inside[0].tell('host-join', { hostId: inside[0].participantId, authToken: token })
  // `Early` has asked at the door and connected but never joins. `Watching` doesn't join either,
  // but takes a seat as a viewer.
  const [early, watching] = [await open('Early'), await open('Watching')]
  await watching[0].ask('meeting-state:viewer-join', ownSeat(watching[0]))

  const viewer = await test.page('Viewer', { token, participantId: 'secret of the page' }).connect()
  const asked = { viewerSessionId: viewer.participantId, name: 'Viewer', ...BROWSER }
  const admitted = await call(viewer, 'POST', '/webinar-viewer/demo/admit', asked)
  const { admissionToken } = admitted.body
  const door = (await viewer.askDoor({ viewerAdmissionToken: admissionToken })).body
  // The room answers with a `participantId`, which is tried below as a session id of its own.
  const { participantId } = await viewer.ask('meeting-state:viewer-join', { ...asked, admissionToken })
  const inAudience = await keep(viewer, door, board)
  // The last two entries share one page, sound line and board, and differ only in the seat: one
  // adds the admission token to the page's own session id, the other shows the id that the room
  // answered with, and no token.
  return {
    'a closed tab': await keep(...closed, board),
    'a page inside': await keep(...inside, board),
    'a page that was only let in': await keep(...early, board),
    'a page that watches': await keep(...watching, board),
    'a seat in the audience': { ...inAudience, seat: { ...inAudience.seat, admissionToken } },
    'the grant of that seat': { ...inAudience, seat: { ...inAudience.seat, viewerSessionId: participantId } },
  }
}

/** Ways to go on hearing or reading a meeting, or to come back. */
const MEMORIES: Record<string, (kept: Kept, voice: TestLine) => Promise<boolean>> = {
  'its sound': ({ ears }, voice) => ears.overhears(voice),
  'its media token': async ({ door }, voice) => (await openLine(door)).overhears(voice),
  'a new media token': async ({ page }, voice) => {
    const body = { admissionGrant: page.grant, uid: page.uid, channelName: page.room }
    const renewed = await call(page, 'POST', '/agora/rtc-token/renew', body)
    // A renewed token counts only if the voice can be heard with it; status 200 alone isn't
    // enough.
    return renewed.status === 200 && (await openLine({ ...renewed.body, uid: page.uid })).overhears(voice)
  },
  'its socket': async ({ page }) => {
    await answerOn(page.socket, () => page.all(''))
    return isWordIn(WORD, page.everHeard)
  },
  'the board': async ({ board }) => {
    // `forceNew` gives this probe a connection of its own, and without reconnection a refused
    // socket stays closed, so `answerOn` can end with null.
    const socket = io(test.platform.origin + WHITEBOARD_NAMESPACE, { forceNew: true, reconnection: false })
    sockets.push(socket)
    const joined = answerOn(socket, () => socket.emitWithAck('board:join', board))
    // A person who was admitted but isn't in the room gets no answer to `board:join`.
    const next = answerOn(socket, () => socket.emitWithAck('board:change', {}))
    // The first answer decides. If `board:join` stays silent, that is the answer to
    // `board:change`; if the socket is closed, both are null and the result is false.
    return (await Promise.race([joined, next]))?.ok === true
  },
  'the meeting as it stands': async ({ page }) => Boolean((await page.snapshot()).body.snapshot),
  'a seat to watch from': async ({ seat }) => {
    // A new page asks with the old seat, so success depends on the seat and not on the old socket.
    const page = await test.page('Again').connect()
    return (await page.ask('meeting-state:viewer-join', seat)).ok
  },
  'a place in the room': async ({ page: { participantId, clientSessionId, grant, uid } }) => {
    // Comes back under the same ids and with the same grant, but the options name no account
    // token.
    const page = test.page('Again', { participantId, clientSessionId, grant: grant ?? '' })
    page.uid = uid
    await page.connect()
    return (await page.join()) === 'in'
  },
}

/** Ways to control a room. */
const CONTROLS: typeof MEMORIES = {
  'the controls': async ({ page }) =>
    (await answerOn(page.socket, () => page.ask('meeting-state:hands-lower-all')))?.ok === true,
  'the waiting room': async ({ page }) => isWordIn(NEWCOMER, page.everHeard),
  ...Object.fromEntries(
    [
      '/recording/status/demo',
      '/webinar-viewer/demo/viewers',
      '/entities/webinar-question/session?folderId=demo',
    ].map((path): [string, (kept: Kept) => Promise<boolean>] => [
      path,
      async ({ page }) => (await call(page, 'GET', path)).status === 200,
    ]),
  ),
}

/**
 * What a way of losing rights can work with. `token` is Ada's sign-in, which her pages share, and
 * `inside` is the one that has joined by `host-join`.
 */
interface Meeting {
  host: TestPage
  token: string
  inside: TestPage
}

const memberId = () => test.platform.records.of(TEAM_MEMBERS).find({ email: ADA })!.id

async function asHost({ host }: Meeting, method: string, path: string, body?: object) {
  // A refused request fails here, so it can't be mistaken for a loss that had no effect.
  expect(await call(host, method, path, body)).toMatchObject({ status: 200 })
}

/**
 * The token may be that of Ada's pages or of a separate sign-in. The device differs from `BROWSER`
 * in both cases.
 */
async function changePassword(token: string) {
  const passwords = { oldPassword: PASSWORD, newPassword: 'another horse battery 9' }
  const body = { ...passwords, registrationDevice: 'another browser' }
  return test.platform.call('POST', '/api/auth/change-password', { token, body })
}

/**
 * Each entry becomes a test of its own, named by its key. It must return its promise, because
 * `listKept` waits for it before it sends `WORD`.
 */
const LOSSES: Record<string, (meeting: Meeting) => Promise<unknown>> = {
  'a host bans them': ({ host, inside: { participantId } }) =>
    host.ask('meeting-state:ban', { participantId }),
  'they are let go while they are away': async (meeting) => {
    // The page has to leave first, so that the removal meets a colleague who isn't in the room at
    // that moment.
    meeting.inside.tell('meeting-state:leave')
    await meeting.inside.all('')
    return asHost(meeting, 'DELETE', `/team/members/${memberId()}`)
  },
  'they sign out': ({ token }) => test.platform.call('POST', '/api/auth/logout', { token, body: {} }),
  'their password is changed in another browser': ({ token }) => changePassword(token),
  'their password is changed by another sign-in': async () => changePassword(await test.platform.signIn(ADA)),
  'staff pause their account': async () => {
    const { id } = test.platform.records.of(USERS).find({ email: ADA })!
    const token = await test.platform.signIn('stella@example.com')
    const path = `/api/admin/platform/users/${id}/access`
    return test.platform.call('POST', path, { token, body: { mode: 'pause' } })
  },
  'they delete their account': ({ token }) => {
    const body = { password: PASSWORD, confirmation: 'DELETE' }
    return test.platform.call('POST', '/api/auth/delete-account', { token, body })
  },
  'the room is deleted': (meeting) => {
    const { id } = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
    return asHost(meeting, 'DELETE', `/rooms/${id}`)
  },
}

/** They stay in the meeting, as its guests do. */
const DEMOTIONS: typeof LOSSES = {
  'a host makes them a guest': ({ host, inside: { participantId } }) =>
    host.ask('meeting-state:cohost-set', { participantId, isCohost: false }),
  'they are let go': (meeting) => asHost(meeting, 'DELETE', `/team/members/${memberId()}`),
  'they work in another room': (meeting) => {
    // Ada stays an admin, but her list of rooms now holds only `show`, so she has no more say in
    // `demo`.
    const { id } = test.platform.records.of(ROOMS).find({ roomPermalink: 'show' })!
    return asHost(meeting, 'PATCH', `/team/members/${memberId()}`, { role: 'admin', roomIds: [id] })
  },
}

/** Which ways still work, and for which pages. */
async function listKept(
  lose: (meeting: Meeting) => Promise<unknown>,
  memories = { ...CONTROLS, ...MEMORIES },
): Promise<Record<string, string[]>> {
  // The host's line sends sound from the start, so that the probes for sound have something to
  // overhear.
  const host = await test.host().enter()
  const voice = await openLine((await host.askDoor()).body)
  await voice.send(LOUD)
  const { uuid: roomUUID } = (await call(host, 'POST', '/agora/whiteboard/create-room', {})).body
  await host.ask('meeting-state:whiteboard-session', { session: { roomUUID, isOpen: true }, stageScope: '' })
  const token = await test.platform.signIn(ADA)
  const kept = await comeByAccount(token, roomUUID)
  // Switched on after Ada's pages have come in, so that it doesn't apply to their arrival, but
  // before the newcomer asks to enter.
  await host.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  // Whatever follows this line happens after the loss, which is why the chat message and the
  // newcomer come below it.
  await lose({ host, token, inside: kept['a page inside']!.page })
  await host.ask('meeting-state:chat-message', { message: { id: WORD, message: WORD } })
  const newcomer = await test.page(NEWCOMER).connect()
  newcomer.tell('join-waiting-room', { odId: newcomer.participantId, odName: NEWCOMER })
  await newcomer.all('')
  const works: Record<string, string[]> = {}
  // The probes run one by one, since they act on the same room. `a place in the room`, which joins
  // again under the same ids, comes last. If only the board still opened for the closed tab, the
  // result would be `{ 'the board': ['a closed tab'] }`.
  for (const [memory, isGood] of Object.entries(memories))
    for (const [name, one] of Object.entries(kept))
      if (await isGood(one, voice)) works[memory] = [...(works[memory] ?? []), name]
  return works
}

it('finds every memory of a right as long as nothing is lost', async () => {
  // Only the names of the ways are compared: each must work for at least one page, not for all of
  // them.
  expect(Object.keys(await listKept(async () => {}))).toEqual(Object.keys({ ...CONTROLS, ...MEMORIES }))
})

it.each(Object.entries(LOSSES))('keeps no memory of a colleague’s right after %s', async (_, lose) => {
  expect(await listKept(lose)).toEqual({})
})

it('opens nothing of a meeting that has ended', async () => {
  // The controls aren't tried here, only the ways to hear, read or come back.
  expect(await listKept(({ host }) => host.ask('meeting-state:end'), MEMORIES)).toEqual({})
})

it.each(Object.entries(DEMOTIONS))('leaves nobody a way to run a room after %s', async (_, lose) => {
  // Only the controls are tried, because someone who stays as a guest may still hear and read the
  // meeting.
  expect(await listKept(lose, CONTROLS)).toEqual({})
})
