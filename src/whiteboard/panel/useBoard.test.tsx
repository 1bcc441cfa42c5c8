/*
 * Checks how often a host's page announces the board it has opened. Joining is mocked, while
 * `useBoard` and its session run for real against a stub service and a room record that the tests
 * patch. The number of calls to `emit` is what counts.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { createLiveRecord, createSignal } from '@/lib/live/Live'
import { DISCONNECTED, type MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { MeetingStateContext } from '@/realtime/room/MeetingStateContext'
import { type JoinedBoard, startWhiteboardSession } from '../service/startWhiteboardSession'
import { useBoard } from './useBoard'

vi.mock('../service/startWhiteboardSession', () => ({ startWhiteboardSession: vi.fn() }))
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

async function openBoard() {
  vi.useFakeTimers()
  const service = {
    onPhaseChanged: createSignal().subscribe,
    setTool() {},
    bindElement() {},
    disconnect() {},
  }
  const board = { room: service, roomUUID: 'b', role: 'writer', isWritable: true }
  vi.mocked(startWhiteboardSession).mockResolvedValue(board as unknown as JoinedBoard)
  // Does not touch the room's state, so the room has heard of the board only once a test patches
  // it.
  const emit = vi.fn<MeetingStateValue['emitWhiteboardSessionUpdate']>()
  const room = createLiveRecord<MeetingStateValue>({
    ...DISCONNECTED.get(),
    meetingId: 'demo',
    emitWhiteboardSessionUpdate: emit,
  })
  const { unmount } = renderHook(() => useBoard({ isHost: true, canDraw: true }), {
    wrapper: ({ children }) => <MeetingStateContext value={room}>{children}</MeetingStateContext>,
  })
  // Returns the total so far, not the calls within this span. Zero seconds still lets pending
  // promises settle, which is enough for the first announcement.
  const tellsAfter = async (seconds: number) => {
    await act(() => vi.advanceTimersByTimeAsync(seconds * 1_000))
    return emit.mock.calls.length
  }
  return { room, unmount, tellsAfter }
}

it('tells the room of a new board until the room has heard, and never opens it again after its end', async () => {
  const { room, tellsAfter } = await openBoard()
  // Announcements come at 0 and 3 seconds, and the next would be due at 6, so there are two after
  // 4 seconds.
  expect([await tellsAfter(0), await tellsAfter(4)]).toEqual([1, 2])
  act(() => room.patch({ whiteboardSession: { roomUUID: 'b', isOpen: true } }))
  act(() => room.patch({ whiteboardSession: { roomUUID: 'b', isOpen: false } }))
  expect(await tellsAfter(60)).toBe(2)
})

it('stops telling once the host has left the board', async () => {
  const { unmount, tellsAfter } = await openBoard()
  await tellsAfter(0)
  // Leaving stops the session, so the check before the next announcement must fail.
  unmount()
  expect(await tellsAfter(60)).toBe(1)
})
