/* oxlint-disable no-restricted-imports -- it runs in Node, with the real board service */
import { connect, createServer, type Socket } from 'node:net'
import { once } from 'node:events'
import { type BoardChange, type Line, type Mark, WHITEBOARD_NAMESPACE } from '@protocol/whiteboard'
import { io } from 'socket.io-client'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { startLiveTest } from '../../../local-platform/live/startLiveTest'
import type { TestPage } from '../../../local-platform/live/TestPage'
import { copyOf, hasUnsentWork } from './BoardCopy'
import { BoardLink } from './BoardLink'

const test = startLiveTest()
const links: BoardLink[] = []
// Taking all entries out with splice(0) leaves an empty list, so the next test deals only with
// links of its own.
afterEach(() => links.splice(0).forEach((link) => link.close()))

const ink = (id: string): Line => ({ id, kind: 'ink', color: [1, 2, 3], size: 6, points: [[1, 2]] })

/** A road to the platform that can lose its answers, and break. */
async function openRoad() {
  // Holds both ends of each connection that passes through, so that a cut can destroy them all
  // together.
  const pairs = new Set<Socket>()
  const road = { isMute: false, isCut: false }
  const server = createServer((page) => {
    // A cut road still listens, but drops each caller at once. The port therefore stays the same,
    // and a later attempt to the same address can succeed.
    if (road.isCut) return void page.destroy()
    const platform = connect(Number(new URL(test.platform.origin).port), '127.0.0.1')
    for (const end of [page, platform]) {
      pairs.add(end)
      end.on('error', () => {})
      // When one end closes, the other is destroyed too. Otherwise the platform would keep a
      // connection whose page has gone, or the page one that leads nowhere.
      end.on('close', () => [page, platform].forEach((one) => one.destroy()))
    }
    page.pipe(platform)
    // Muting discards the platform's data without closing anything: the connection looks whole to
    // the page, while its own messages still get through by the pipe above.
    platform.on('data', (data) => road.isMute || page.write(data))
  })
  // Port 0 lets the system pick a free port, which is known only once the server listens. That is
  // why the address is read after this wait.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const cut = (isCut: boolean) => {
    Object.assign(road, { isCut, isMute: false })
    if (isCut) for (const end of pairs) end.destroy()
  }
  onTestFinished(() => {
    // Open connections would keep the server from closing fully, so they are cut first.
    cut(true)
    server.close()
  })
  const address = server.address()
  // The type of address() also allows a string or null, which a listening TCP server does not
  // give. The check satisfies the compiler.
  const port = typeof address === 'object' ? address?.port : 0
  return { origin: `http://127.0.0.1:${port}`, cut, mute: () => (road.isMute = true) }
}

async function openBoard() {
  const hana = await test.host().enter()
  const road = await openRoad()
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
  // A new token is fetched for each join, both for the page's links and for visitors.
  const newToken = async () => (await ask(hana, 'room-token', { roomUUID: uuid })).token
  const refusals: string[] = []
  const join = async (origin = road.origin) => {
    const onRefused = (reason: string) => void refusals.push(reason)
    const ticket = { uuid, roomToken: await newToken(), isWritable: true, textBoxLabel: '' }
    const link = new BoardLink(origin, { ...ticket, onRefused })
    links.push(link)
    // Callers get the link only once it has joined, so a test can cut or mute the road right after
    // this without racing the first join.
    await vi.waitFor(() => expect(link.phase.get()).toBe('connected'))
    return link
  }
  /**
   * Another person, whose connection always works: the marks they find, and a way to change them.
   */
  const visit = async () => {
    // forceNew gives each visitor a connection of its own. By default, the client may share one
    // among sockets to the same server.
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
  // Asks the service through a fresh visitor on the direct way, so it also works while the road is
  // muted or cut.
  const stored = async () => idsOf((await visit()).marks)
  return { hana, uuid, road, refusals, join, visit, stored }
}

const idsOf = (marks: readonly Mark[]) => marks.map(({ id }) => id).join(' ')
const idsOn = (link: BoardLink) => idsOf(link.marks.get())

it('keeps what is drawn without a connection, and sends it once and in order; what others erased meanwhile stays erased', async () => {
  const { road, join, visit, stored } = await openBoard()
  const [link, change] = [await join(), (await visit()).change]
  link.change({ put: ink('a') })
  // Waits until nothing is unsent before muting, so that the lost answers concern only the next
  // mark.
  await vi.waitFor(() => expect(hasUnsentWork()).toBe(false))

  road.mute()
  link.change({ put: ink('arrived') })
  // The board refuses people who join more than ten times in ten seconds.
  await vi.waitFor(async () => expect(await stored()).toBe('a arrived'), { interval: 1_000, timeout: 20_000 })
  // By now the service has stored 'arrived' but its answer was discarded. Destroying both ends
  // makes sure that answer cannot come late.
  road.cut(true)
  await vi.waitFor(() => expect(link.phase.get()).toBe('reconnecting'))
  for (const id of ['b', 'c', 'd']) link.change({ put: ink(id) })
  // Putting and removing 'c' during the same break checks that the order of the waiting changes
  // counts: the other way round, 'c' would remain.
  link.change({ remove: ['c'] })
  await change({ remove: ['arrived'] })
  await change({ put: ink('others') })
  // Worked out from the page's side: 'a' is stored, the changes made since are laid over it, and
  // 'c' has gone again. The mark 'others' cannot be known here yet.
  expect([idsOn(link), hasUnsentWork()]).toEqual(['a arrived b d', true])

  road.cut(false)
  await vi.waitFor(() => expect(hasUnsentWork()).toBe(false))
  expect([await stored(), idsOn(link)]).toEqual(['a others b d', 'a others b d'])
})

it('delivers what was drawn without a connection also after its board was closed, or opened again', async () => {
  const { road, join, stored } = await openBoard()
  const link = await join()
  road.cut(true)
  await vi.waitFor(() => expect(link.phase.get()).toBe('reconnecting'))
  link.change({ put: ink('a') })
  link.leave()
  road.cut(false)
  await vi.waitFor(() => expect(link.phase.get()).toBe('disconnected'))
  expect(await stored()).toBe('a')

  const second = await join()
  road.cut(true)
  await vi.waitFor(() => expect(second.phase.get()).toBe('reconnecting'))
  second.change({ put: ink('b') })
  second.leave()
  // Takes the direct way, because the road is still cut and a join through it would never reach
  // 'connected'.
  const third = await join(test.platform.origin)
  third.change({ put: ink('c') })
  await vi.waitFor(() => expect(hasUnsentWork()).toBe(false))
  expect(await stored()).toBe('a b c')
  road.cut(false)
  await vi.waitFor(() => expect(second.phase.get()).toBe('disconnected'))
  expect([await stored(), hasUnsentWork()]).toEqual(['a b c', false])
})

it('says that a drawing is lost whose session ended meanwhile, and holds the page no longer', async () => {
  const { hana, uuid, road, refusals, join } = await openBoard()
  const link = await join()
  road.cut(true)
  await vi.waitFor(() => expect(link.phase.get()).toBe('reconnecting'))
  link.change({ put: ink('a') })
  // This request does not use the road, so the meeting ends while the page is cut off and can
  // learn of it only afterwards.
  await hana.ask('meeting-state:end')
  road.cut(false)
  await vi.waitFor(() => expect(refusals).toEqual(['board_gone']))
  expect([hasUnsentWork(), copyOf(uuid).marks.get()]).toEqual([false, []])
})

it('follows a line that others draw, and neither one without an end nor a flood of them', async () => {
  const { join, visit } = await openBoard()
  const [link, { draw, change }] = [await join(), await visit()]
  const lengths: number[] = []
  link.drawings.subscribe(() => {
    for (const { points } of link.drawings.get().values()) lengths.push(points.length)
  })
  // Without the const assertion each point would have the type number[] and not that of a pair.
  const points = Array.from({ length: 200 }, (_, x) => [x, 1] as const)
  for (let count = 0; count < 400; count += 1) draw({ ...ink('a'), points })
  // Awaiting the answer to this change gives the test an end point after the flood, since the
  // drawing pieces themselves are sent without one.
  await change({ put: ink('a') })
  await vi.waitFor(() => expect(idsOn(link)).toBe('a'))
  expect(lengths.slice(0, 4)).toEqual([200, 400, 500, 500])
  expect(lengths.length).toBeLessThan(250)
})
