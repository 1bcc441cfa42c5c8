/*
 * Checks how often the end of a board is sent. The mocked emit does nothing by default, which
 * stands for a lost message.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createTestStudio } from '../../testing/createTestStudio'
import { whiteboardOf } from './whiteboardOf'

afterEach(() => void vi.useRealTimers())

const OPEN = { roomUUID: 'b', isOpen: true }

function startWithBoard(as: 'host' | 'guest') {
  vi.useFakeTimers()
  const emitWhiteboardSessionUpdate = vi.fn()
  const { studio, room } = createTestStudio({
    as,
    room: { whiteboardSession: OPEN, emitWhiteboardSessionUpdate },
  })
  const whiteboard = whiteboardOf(studio)
  whiteboard.open()
  whiteboard.close()
  const sends = async () => {
    // Long enough for sends at 0, 3, 6 and 9 seconds, so a loop that failed to stop would count
    // four.
    await vi.advanceTimersByTimeAsync(10_000)
    return emitWhiteboardSessionUpdate.mock.calls.length
  }
  return { whiteboard, room, sends, emit: emitWhiteboardSessionUpdate }
}

it('ends a board for everyone even when the first word of it is lost', async () => {
  const { room, sends, emit } = startWithBoard('host')
  // `close` has already sent the first message, so this answers the second, at 3 seconds; the
  // check at 6 seconds then ends the loop.
  emit.mockImplementationOnce((session) => room.patch({ whiteboardSession: session }))
  expect(await sends()).toBe(2)
  expect(room.get().whiteboardSession).toMatchObject({ roomUUID: 'b', isOpen: false })
})

it('stops ending a board that the host has opened again, and lets a guest only leave', async () => {
  const host = startWithBoard('host')
  host.whiteboard.open()
  expect(await host.sends()).toBe(1)
  expect(await startWithBoard('guest').sends()).toBe(0)
})
