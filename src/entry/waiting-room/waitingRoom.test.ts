/*
 * Runs guests and hosts of the waiting room against a test room over real socket connections, in
 * one process. `guestComes` and `hostManages` each start a client, add helpers for reading and
 * awaiting its store, and register its leaving for the end of the test. The tests then act through
 * one side and wait until the other side's store shows the result. They all use the same meeting
 * id, so a client that stayed behind could turn up in the next test's list.
 */
import { io } from 'socket.io-client'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { wait } from '@/lib/async/wait'
import { startTestRoom } from '@/realtime/room/client/testing/startTestRoom'
import { socketHandshakeOptions } from '@/realtime/room/socket/handshake'
import { WaitingRoomGuest } from './guest/WaitingRoomGuest'
import { openHostConnection } from './host/openHostConnection'
import { WaitingRoomHost } from './host/WaitingRoomHost'
import type { WaitingRoomConnection } from './socket/createWaitingRoomSocket'

const room = startTestRoom()
const meetingId = 'lobby'

/**
 * Builds the gateway through which one person connects, with that person's own token; null stands
 * for somebody without an account.
 */
const pageOf = (token: string | null) => ({
  open: () => {
    // `forceNew` gives each person a separate connection, where socket.io would otherwise share
    // one between sockets to the same address. `autoConnect: false` leaves the moment of
    // connecting to the code that receives the socket.
    const options = { ...socketHandshakeOptions(), autoConnect: false, forceNew: true }
    // Retries without the usual long pauses.
    const hasty = { ...options, reconnectionDelay: 100, reconnectionDelayMax: 400 }
    return io(room.platform.origin, hasty) as unknown as WaitingRoomConnection
  },
  getAuthToken: () => token,
})

/**
 * `target` is spread last, so it can replace the default id. Otherwise 'Gus' becomes 'guest-Gus',
 * the id by which tests address him from the host's side.
 */
function guestComes(name: string, target: { odId?: string } = {}, token: string | null = null) {
  const page = pageOf(token)
  let joins = 0
  // Counting starts inside `open`, so joins sent over a later, replacement connection add to the
  // same total.
  const open = () => {
    const connection = page.open()
    connection.onAnyOutgoing((event) => void (joins += event === 'join-waiting-room' ? 1 : 0))
    return connection
  }
  const guest = new WaitingRoomGuest(
    { meetingId, odId: `guest-${name}`, ...target },
    { odName: name, isGuest: true },
    { ...page, open },
  )
  const statuses: string[] = []
  // Subscribes before `enter`, so that no early change is missed. The store also reports other
  // changes, such as messages; comparing with the last entry keeps repeats of a status out of the
  // list.
  guest.store.subscribe(() => {
    const { status } = guest.store.get()
    if (statuses.at(-1) !== status) statuses.push(status)
  })
  const leaves = guest.enter()
  // A test may call `leaves` itself and it still runs here at the end, so leaving twice must do no
  // harm.
  onTestFinished(leaves)
  return Object.assign(guest, {
    statuses,
    leaves,
    // A function, because `Object.assign` would copy a plain number once and never update it.
    countJoins: () => joins,
    sees: () => guest.store.get(),
    readChat: () => guest.store.get().messages.map(({ message }) => message),
    becomes: (status: string) =>
      vi.waitFor(() => expect(guest.store.get().status).toBe(status), { timeout: 20_000, interval: 20 }),
  })
}

/**
 * Hana enters the room first, and her participant id then becomes the `hostId` of a separate
 * waiting room client with a signed-in token.
 */
async function hostManages() {
  const hana = await room.host('Hana', { room: meetingId }).enters()
  const target = { meetingId, hostId: hana.participantId }
  const host = new WaitingRoomHost(target, pageOf(await room.platform.signIn()))
  onTestFinished(host.enter(openHostConnection))
  // An empty list looks the same before and after the server's answer, so this flag is what shows
  // that the host is really connected.
  await vi.waitFor(() => expect(host.store.get().hasReceivedList).toBe(true), { timeout: 10_000 })
  return Object.assign(host, {
    readNames: () => host.store.get().waitingParticipants.map(({ odName }) => odName),
    readChat: (odId: string) =>
      (host.store.get().chatsByParticipant[odId] ?? []).map(({ message }) => message),
    // Compares the complete list in its order; called without names, it waits until nobody is
    // left.
    seesWaiting: (...names: string[]) =>
      vi.waitFor(
        () => expect(host.store.get().waitingParticipants.map(({ odName }) => odName)).toEqual(names),
        { timeout: 20_000, interval: 20 },
      ),
  })
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

interface Trouble {
  what: string
  strike: () => Promise<unknown>
  /**
   * Set where the guest's status must not change at all, not even for a moment.
   */
  isUnnoticed?: boolean
}

const TROUBLES: Trouble[] = [
  { what: 'drops links', strike: () => room.fault({ switch: 'room.close', abrupt: true }) },
  { what: 'closes connections', strike: () => room.fault({ switch: 'room.close' }) },
  {
    what: 'hands its people over to another one',
    strike: () => room.fault({ switch: 'room.drain', handoff: true }),
    isUnnoticed: true,
  },
  {
    what: 'sends its people away',
    strike: () => room.fault({ switch: 'room.drain', handoff: false }),
    isUnnoticed: true,
  },
  {
    what: 'pauses',
    // Resolves only after the pause is lifted, so the steps that follow meet a server that is just
    // coming back.
    strike: async () => {
      await room.fault({ switch: 'room.pause' })
      await wait(800)
      await room.clearFaults()
    },
  },
  { what: 'starts anew', strike: () => room.restart() },
]

describe('somebody who waits keeps place and conversation while the server', () => {
  // `$what` completes the sentence begun in `describe`, so each trouble reads as a test name of
  // its own.
  it.each(TROUBLES)('$what', async ({ strike, isUnnoticed }) => {
    const host = await hostManages()
    const gus = guestComes('Gus')
    await gus.becomes('waiting')
    const pia = guestComes('Pia')
    await host.seesWaiting('Gus', 'Pia')
    expect(await gus.sendMessage('Am I early?')).toBe(true)
    // Marks where the list of statuses stood before the trouble. If two were recorded by then,
    // `slice(2)` later has to be empty for an unnoticed trouble.
    const statusesBefore = gus.statuses.length

    await strike()
    // The host presses while the connection is broken, without having to notice that.
    await wait(50)
    expect(await host.sendMessage('guest-Gus', 'Right in time!')).toMatchObject({ ok: true })
    // Comparing the full conversation catches a message that was lost, doubled or put out of order
    // by the reconnection.
    await vi.waitFor(() => expect(gus.readChat()).toEqual(['Am I early?', 'Right in time!']), 15_000)
    await vi.waitFor(
      () => expect(host.readChat('guest-Gus')).toEqual(['Am I early?', 'Right in time!']),
      15_000,
    )
    await Promise.all([gus.becomes('waiting'), pia.becomes('waiting'), host.seesWaiting('Gus', 'Pia')])
    if (isUnnoticed) expect(gus.statuses.slice(statusesBefore)).toEqual([])

    expect(await host.admitParticipant('guest-Gus')).toMatchObject({ ok: true })
    await gus.becomes('admitted')
    // Gus gives up his waiting connection and enters the room under the same participant id, after
    // which Pia alone must remain on the list.
    gus.leaves()
    await room.guest('Gus', { room: meetingId, participantId: 'guest-Gus' }).enters()
    await host.seesWaiting('Pia')
  })
})

it('brings in whoever came before the host', async () => {
  const gus = guestComes('Gus')
  // No host has entered yet, so the guest is held before the session instead of in the lobby.
  await gus.becomes('waiting-for-session')
  const host = await hostManages()
  await host.seesWaiting('Gus')
  expect(host.consumeWaitingRoomArrivals()).toMatchObject([{ odName: 'Gus' }])
  await gus.becomes('waiting')
  await vi.waitFor(() => expect(gus.sees().hostOnline).toBe(true))
})

it('has somebody who was inside wait before a locked room, without asking on and on', async () => {
  const hana = await room.host('Hana', { room: meetingId }).enters()
  await hana.client.actions.emitHostControlsUpdate({ meetingLocked: true })
  // Gus waits in the same browser in which he is already in the room.
  const gus = guestComes('Gus')
  await gus.becomes('waiting')
  await wait(500)
  // Half a second is enough for a client that rejoins without pause to pass ten joins; a few
  // repeats are allowed.
  expect(gus.countJoins()).toBeLessThan(10)
})

it('lets a refused guest ask again, once in a while', async () => {
  const host = await hostManages()
  const gus = guestComes('Gus')
  await host.seesWaiting('Gus')
  await host.denyParticipant('guest-Gus', 'We are full.')
  await gus.becomes('denied')
  expect(gus.sees().denial).toMatchObject({ reason: 'We are full.' })
  // The refused guest must be off the list first, or the next wait for 'Gus' could succeed on the
  // old entry.
  await host.seesWaiting()

  gus.requestAgain()
  await host.seesWaiting('Gus')
  await host.denyAll()
  await gus.becomes('denied')
  // This second request follows soon after the first, so it is held back: the status stays
  // 'denied' and the host finds nobody to refuse.
  gus.requestAgain()
  expect(gus.sees().status).toBe('denied')
  expect(await host.denyAll()).toMatchObject({ ok: false, message: 'No guests are waiting right now.' })
})

it('has people who are early for another meeting wait on when the host ends this one', async () => {
  const token = await room.platform.signIn()
  const scheduled_start = new Date().toISOString()
  const body = { title: 'Coaching', session_type: 'meeting', room_id: meetingId, scheduled_start }
  const planned = await room.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })
  const hana = await room.host('Hana', { room: meetingId, scheduledMeetingId: planned.body.id }).enters()
  const [gus, pia] = [guestComes('Gus'), guestComes('Pia')]
  // Both guests wait in the same lobby and differ in `isLater` alone, which decides who is sent
  // away when the meeting ends.
  pia.describe({ odName: 'Pia', isGuest: true, isLater: true })
  await Promise.all([gus.becomes('waiting'), pia.becomes('waiting')])
  await hana.client.actions.emitMeetingEnd(null)
  await Promise.all([gus.becomes('closed'), pia.becomes('waiting-for-session')])
})

it('keeps a colleague waiting who comes by a link for guests, as the door of the room does', async () => {
  const host = await hostManages()
  const colleague = guestComes('Ada', {}, await room.platform.signIn())
  await host.seesWaiting('Ada')
  // Looks through all recorded statuses, since an admission that was soon taken back would not
  // show in the current one.
  expect(colleague.statuses).not.toContain('admitted')
})

it('says that a message did not arrive, and that it did when only the answer was lost', async () => {
  await hostManages()
  const gus = guestComes('Gus')
  await gus.becomes('waiting')
  // Holds back the answer to one chat message, so the guest can't tell at first whether it
  // arrived.
  await room.fault({ on: 'waiting-room-chat-to-host', loseAnswer: 'hold', times: 1 })
  expect(await gus.sendMessage('Hello?')).toBe(true)
  gus.leaves()
  expect(await gus.sendMessage('Anybody?')).toBe(false)
  // The first message appears once although its answer was lost, and the one that failed after
  // leaving isn't in the conversation.
  expect(gus.readChat()).toEqual(['Hello?'])
})

it('shows strangers nobody who waits', async () => {
  await room.host('Hana', { room: meetingId }).enters()
  await guestComes('Gus').becomes('waiting')
  const stranger = new WaitingRoomHost({ meetingId, hostId: 'Sid' }, pageOf(null))
  const links: boolean[] = []
  // Collects entries at each change of the store, so a name that showed only briefly would still
  // be caught.
  const seen: unknown[] = []
  stranger.store.subscribe(() => {
    const { isConnected, waitingParticipants } = stranger.store.get()
    links.push(isConnected)
    seen.push(...waitingParticipants)
  })
  onTestFinished(stranger.enter(openHostConnection))
  // The link must open and then close, and stay closed up to this check; a further attempt would
  // add a third entry.
  await vi.waitFor(() => expect(links).toEqual([true, false]))
  expect(seen).toEqual([])
})
