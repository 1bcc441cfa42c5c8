/*
 * Runs BoardConnection against the live platform and checks that drawings survive lost answers and
 * broken connections. A small TCP proxy stands between page and platform, so a test can drop the
 * answers or cut the line at a chosen moment. The board helper creates a board, opens it in a
 * meeting, and offers ways to join through the proxy, to act as another person past it, and to
 * read what the service has stored. The tests then compare what the page shows with what the
 * service holds.
 */
import { once } from 'node:events'
/* oxlint-disable no-restricted-imports -- it runs in Node, with the real board service */
import { connect, createServer, type Socket } from 'node:net'
import { io } from 'socket.io-client'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { type BoardChange, type Line, type Mark, WHITEBOARD_NAMESPACE } from '@protocol/whiteboard'
import { startLiveTest } from '../../../local-platform/live/startLiveTest'
import type { TestPage } from '../../../local-platform/live/TestPage'
import { BoardConnection } from './BoardConnection'
import { boardCopyOf, hasUnsentWork } from './BoardCopy'

const test = startLiveTest()
const connections: BoardConnection[] = []
// splice(0) empties the shared list while handing over its connections, so none of them keeps
// reconnecting during the next test.
afterEach(() => connections.splice(0).forEach((connection) => connection.close()))

const ink = (id: string): Line => ({ id, kind: 'ink', color: [1, 2, 3], size: 6, points: [[1, 2]] })

/** A proxy in front of the platform that can lose its answers, and cut connections. */
async function startProxy() {
  const pairs = new Set<Socket>()
  const proxy = { isMute: false, isCut: false }
  const server = createServer((page) => {
    // While cut, a new attempt is accepted and destroyed at once, so the page keeps trying without
    // ever reaching the platform.
    if (proxy.isCut) return void page.destroy()
    const platform = connect(Number(new URL(test.platform.origin).port), '127.0.0.1')
    for (const end of [page, platform]) {
      pairs.add(end)
      // Node throws when a socket emits an error that nobody listens to, and cutting a connection
      // can cause one at either end.
      end.on('error', () => {})
      end.on('close', () => [page, platform].forEach((one) => one.destroy()))
    }
    page.pipe(platform)
    // Only this direction can be muted: what the page sends still arrives, but the page never
    // hears that it did.
    platform.on('data', (data) => proxy.isMute || page.write(data))
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const cut = (isCut: boolean) => {
    // Both calls also lift the mute, so after cut(false) the page gets its answers again.
    Object.assign(proxy, { isCut, isMute: false })
    if (isCut) for (const end of pairs) end.destroy()
  }
  onTestFinished(() => {
    cut(true)
    server.close()
  })
  const address = server.address()
  const port = typeof address === 'object' ? address?.port : 0
  return { origin: `http://127.0.0.1:${port}`, cut, mute: () => (proxy.isMute = true) }
}

async function openBoard() {
  const hana = await test.host().enter()
  const proxy = await startProxy()
  const ask = async (page: TestPage, path: string, body: object) =>
    (
      await test.platform.call('POST', `/api/agora/whiteboard/${path}`, {
        token: page.settings.token,
        headers: { 'X-Halvo-Admission': page.grant ?? '' },
        body,
      })
    ).body
  const { uuid } = await ask(hana, 'create-room', {})
  await hana.ask('meeting-state:whiteboard-session', { session: { roomUUID: uuid, isOpen: true } })
  const newToken = async () => (await ask(hana, 'room-token', { roomUUID: uuid })).token
  const refusals: string[] = []
  // Goes through the proxy unless another origin is given. The wait for 'connected' would time out
  // while the proxy is cut.
  const join = async (origin = proxy.origin) => {
    const onRefused = (reason: string) => void refusals.push(reason)
    const ticket = { uuid, roomToken: await newToken(), isWritable: true, textBoxLabel: '' }
    const connection = new BoardConnection(origin, { ...ticket, onRefused })
    connections.push(connection)
    await vi.waitFor(() => expect(connection.phase.get()).toBe('connected'))
    return connection
  }
  /**
   * Another person, whose connection always works: the marks they find, and a way to change them.
   */
  const visit = async () => {
    const socket = io(test.platform.origin + WHITEBOARD_NAMESPACE, {
      forceNew: true,
      transports: ['websocket'],
    })
    onTestFinished(() => void socket.disconnect())
    const { marks } = await socket.emitWithAck('board:join', { uuid, roomToken: await newToken() })
    return {
      marks,
      change: (change: BoardChange) => socket.emitWithAck('board:change', change),
      draw: (piece: Line) => socket.emit('board:drawing', piece),
    }
  }
  // Each call joins as a new visitor, so it reads what the service holds and not this page's copy.
  // It also counts as one more join for the service's limit.
  const stored = async () => idsOf((await visit()).marks)
  return { hana, uuid, proxy, refusals, join, visit, stored }
}

const idsOf = (marks: readonly Mark[]) => marks.map(({ id }) => id).join(' ')
const idsOn = (connection: BoardConnection) => idsOf(connection.marks.get())

it('keeps what is drawn without a connection, and sends it once and in order; what others erased meanwhile stays erased', async () => {
  const { proxy, join, visit, stored } = await openBoard()
  const [connection, change] = [await join(), (await visit()).change]
  connection.change({ put: ink('a') })
  // The first mark must be confirmed before the mute, so that 'arrived' is the only change whose
  // answer gets lost.
  await vi.waitFor(() => expect(hasUnsentWork()).toBe(false))

  proxy.mute()
  connection.change({ put: ink('arrived') })
  // The board refuses people who join more than ten times in ten seconds.
  await vi.waitFor(async () => expect(await stored()).toBe('a arrived'), { interval: 1_000, timeout: 20_000 })
  proxy.cut(true)
  await vi.waitFor(() => expect(connection.phase.get()).toBe('reconnecting'))
  for (const id of ['b', 'c', 'd']) connection.change({ put: ink(id) })
  connection.change({ remove: ['c'] })
  // The page still holds 'arrived' as unconfirmed and will offer it again. If the service or the
  // page then put it back, the last check of this test would find it.
  await change({ remove: ['arrived'] })
  await change({ put: ink('others') })
  // The stored 'a' comes first, then the unconfirmed changes in order: 'arrived', 'b', 'c' and 'd'
  // are put and 'c' is removed. 'others' is missing because the page is cut off.
  expect([idsOn(connection), hasUnsentWork()]).toEqual(['a arrived b d', true])

  proxy.cut(false)
  await vi.waitFor(() => expect(hasUnsentWork()).toBe(false))
  // 'others' stands before 'b' and 'd' because the service stored it while the page was away.
  expect([await stored(), idsOn(connection)]).toEqual(['a others b d', 'a others b d'])
})

it('delivers what was drawn without a connection also after its board was closed, or opened again', async () => {
  const { proxy, join, stored } = await openBoard()
  const connection = await join()
  proxy.cut(true)
  await vi.waitFor(() => expect(connection.phase.get()).toBe('reconnecting'))
  connection.change({ put: ink('a') })
  connection.leave()
  proxy.cut(false)
  // A connection that was left closes itself only when no change is waiting, so this phase also
  // tells that 'a' was answered.
  await vi.waitFor(() => expect(connection.phase.get()).toBe('disconnected'))
  expect(await stored()).toBe('a')

  const second = await join()
  proxy.cut(true)
  await vi.waitFor(() => expect(second.phase.get()).toBe('reconnecting'))
  second.change({ put: ink('b') })
  second.leave()
  // Joins past the proxy, which is still cut. Both connections share one copy of the board, so the
  // third one finds 'b' waiting and sends it before 'c'.
  const third = await join(test.platform.origin)
  third.change({ put: ink('c') })
  await vi.waitFor(() => expect(hasUnsentWork()).toBe(false))
  expect(await stored()).toBe('a b c')
  proxy.cut(false)
  // On its return the second connection finds nothing left to send and closes, without storing 'b'
  // again.
  await vi.waitFor(() => expect(second.phase.get()).toBe('disconnected'))
  expect([await stored(), hasUnsentWork()]).toEqual(['a b c', false])
})

it('says that a drawing is lost whose session ended meanwhile, and holds the page no longer', async () => {
  const { hana, uuid, proxy, refusals, join } = await openBoard()
  const connection = await join()
  proxy.cut(true)
  await vi.waitFor(() => expect(connection.phase.get()).toBe('reconnecting'))
  connection.change({ put: ink('a') })
  await hana.ask('meeting-state:end')
  proxy.cut(false)
  await vi.waitFor(() => expect(refusals).toEqual(['board_gone']))
  // The refused join drops the waiting change, and nothing had been stored before it, so the copy
  // is empty.
  expect([hasUnsentWork(), boardCopyOf(uuid).marks.get()]).toEqual([false, []])
})

it('follows a line that others draw, and neither one without an end nor a flood of them', async () => {
  const { join, visit } = await openBoard()
  const [connection, { draw, change }] = [await join(), await visit()]
  const lengths: number[] = []
  connection.drawings.subscribe(() => {
    for (const { points } of connection.drawings.get().values()) lengths.push(points.length)
  })
  const points = Array.from({ length: 200 }, (_, x) => [x, 1] as const)
  for (let count = 0; count < 400; count += 1) draw({ ...ink('a'), points })
  // Storing the mark ends the drawing of its author. The map is then empty, so this adds no entry
  // to the lengths.
  await change({ put: ink('a') })
  await vi.waitFor(() => expect(idsOn(connection)).toBe('a'))
  // The pieces share one id and are joined: 200, then 400. The third would make 600 points, but
  // only the latest 500 are kept.
  expect(lengths.slice(0, 4)).toEqual([200, 400, 500, 500])
  // The connection follows each piece it receives, so far fewer than 400 entries means that much
  // of the flood never reached it.
  expect(lengths.length).toBeLessThan(250)
})
