import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createSignal } from '@/lib/live/Live'
import { type JoinedBoard, startWhiteboardSession } from './service/startWhiteboardSession'
import type { BoardPhase, BoardRoom } from './service/WhiteboardSdk'
import { WhiteboardSession } from './WhiteboardSession'

vi.mock('./service/startWhiteboardSession', () => ({ startWhiteboardSession: vi.fn() }))
vi.mock('./service/renderBoardPng', () => ({ renderBoardPng: vi.fn().mockRejectedValue(new Error('No')) }))
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const OPTIONS = { meetingId: 'demo', stageScope: '', canDraw: true, existingRoomUUID: null }

function fakeBoard(role: JoinedBoard['role'] = 'writer') {
  const phases = createSignal<[BoardPhase]>()
  const disconnect = vi.fn(async () => phases.emit('disconnected'))
  const room = { onPhaseChanged: phases.subscribe, setTool: vi.fn(), bindElement: vi.fn(), disconnect }
  const board = { room: room as unknown as BoardRoom, roomUUID: 'b', role, isWritable: role === 'writer' }
  return { ...room, board, phases }
}

it('leaves a board that arrives after a later start or a stop, and says nothing of it', async () => {
  const [slow, quick, late] = [fakeBoard(), fakeBoard(), fakeBoard()]
  const after =
    (ms: number, { board }: typeof slow) =>
    () =>
      new Promise<JoinedBoard>((done) => setTimeout(done, ms, board))
  vi.mocked(startWhiteboardSession)
    .mockImplementationOnce(after(200, slow))
    .mockImplementationOnce(after(100, quick))
    .mockImplementationOnce(after(100, late))
  const session = new WhiteboardSession()
  const overtaken = session.startWhiteboard(OPTIONS)
  void session.startWhiteboard(OPTIONS)
  await vi.advanceTimersByTimeAsync(200)
  expect([await overtaken, session.state.get()]).toMatchObject([null, { at: 'open', board: quick.board }])
  expect([slow, quick].map(({ disconnect }) => disconnect.mock.calls.length)).toEqual([1, 0])

  void session.startWhiteboard(OPTIONS)
  session.stopWhiteboard()
  await vi.advanceTimersByTimeAsync(100)
  expect([quick, late].map(({ disconnect }) => disconnect.mock.calls.length)).toEqual([1, 1])
  expect(session.state.get()).toEqual({ at: 'closed' })
})

it('asks three more times for the right to draw, then says that it has not come', async () => {
  const start = vi.mocked(startWhiteboardSession).mockReset()
  start.mockImplementation(async () => fakeBoard('reader').board)
  const session = new WhiteboardSession()
  await session.startWhiteboard(OPTIONS)
  await vi.advanceTimersByTimeAsync(10_999)
  expect(session.state.get()).toMatchObject({ at: 'open', isAccessBehind: false })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(session.state.get()).toMatchObject({ at: 'open', isAccessBehind: true })
  expect(start).toHaveBeenCalledTimes(4)
})

it('sits out a break, and offers to reconnect when the service gives up', async () => {
  const { board, phases } = fakeBoard()
  vi.mocked(startWhiteboardSession).mockResolvedValue(board)
  const session = new WhiteboardSession()
  await session.startWhiteboard(OPTIONS)
  phases.emit('reconnecting')
  expect(session.state.get()).toMatchObject({ at: 'open', isLinked: false })
  expect(session.clearWhiteboard()).toBe(false)
  phases.emit('disconnected')
  expect(session.state.get()).toMatchObject({ at: 'failed', message: expect.stringContaining('dropped') })
})

it('has no picture when the service fails to draw one, so that the export can be tried again', async () => {
  const { board } = fakeBoard()
  vi.mocked(startWhiteboardSession).mockResolvedValue({
    ...board,
    room: { ...board.room, phase: 'connected' },
  })
  const session = new WhiteboardSession()
  await session.startWhiteboard(OPTIONS)
  expect(await session.exportWhiteboardImage()).toBeNull()
})
