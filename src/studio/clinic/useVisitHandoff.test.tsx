/*
 * Checks that the hook settles on the newest handoff when readings overlap, fail or follow a
 * rejoin. A fake API answers from a queue and then from the current status, an event emitter
 * stands for the room's socket, and fake timers make the delays exact.
 */
import { EventEmitter } from 'node:events'
import { act, renderHook } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { wait } from '@/lib/async/wait'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import type { RoomSocket } from '@/realtime/room/client/RoomCore'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import { useVisitHandoff } from './useVisitHandoff'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

it('shows the newest request, also when it changes while an earlier reading runs or fails', async () => {
  let status = 'pending'
  const answer = () => ({ handoff: { handoffId: 'h1', status } })
  // Only the first reading is slow, and it finds no request. Once the queue is empty, answers
  // carry the status of that moment.
  const answers: (() => object)[] = [() => wait(1_000).then(() => ({ handoff: null }))]
  const sent = fakeApi({ '*': () => (answers.shift() ?? answer)() })
  const socket = new EventEmitter()
  const { studio, room } = createTestStudio({ room: { socket: socket as unknown as RoomSocket } })
  const { result } = renderHook(useVisitHandoff, {
    wrapper: ({ children }: { children: ReactNode }) => (
      <WithQueries>
        <StudioContext value={studio}>{children}</StudioContext>
      </WithQueries>
    ),
  })
  const change = () => act(() => void socket.emit('telehealth:handoff-changed'))
  await pass(100)
  change()
  // The change came at 100 ms, while the slow reading would answer at 1,000 ms. By 2,100 ms its
  // null must not have replaced the newer "pending".
  await pass(2_000)
  expect(result.current.handoff).toMatchObject({ status: 'pending' })

  status = 'claimed'
  answers.push(() => refusal(502))
  change()
  // The refused reading is tried again after 3,000 ms. At 2,900 ms the former handoff still shows;
  // 200 ms later the retry has brought the new one.
  await pass(2_900)
  expect(result.current.handoff).toMatchObject({ status: 'pending' })
  await pass(200)
  expect(result.current.handoff).toMatchObject({ status: 'claimed' })

  status = 'ended'
  // Leaving and rejoining takes the socket away and gives it back, which must cause a reading
  // without any change event.
  act(() => room.patch({ isRoomJoinConfirmed: false }))
  act(() => room.patch({ isRoomJoinConfirmed: true }))
  await pass(100)
  // Five requests: the slow one, the one after the first change, the refused one, its retry, and
  // the one after rejoining.
  expect([result.current.handoff?.status, sent.length]).toEqual(['ended', 5])
})
