import { expect, it, vi } from 'vitest'
import { collectToasts } from '@/lib/testing/collectToasts'
import { readStudioRoom } from '../../gate/lookups/lookUpRoom'
import { createTestStudio } from '../../testing/createTestStudio'
import { followArrivals } from './followArrivals'

it.each([
  ['room', 0],
  ['sales', 1],
])('in a room of the kind "%s" an arrival raises %d toasts', (kind, count) => {
  const toasts = collectToasts()
  const { studio } = createTestStudio({ as: 'host', entry: { room: readStudioRoom('demo', { kind }) } })
  const guest = { odId: 'gus', odName: 'Gus' }
  vi.spyOn(studio.waitingRoom, 'consumeWaitingRoomArrivals').mockReturnValue([guest] as never)
  const mounted = new AbortController()
  followArrivals(studio, mounted.signal)
  studio.waitingRoom.store.set({ waitingParticipants: [guest], waitingRoomArrivals: [guest] } as never)
  expect(toasts.shown).toHaveLength(count)
  mounted.abort()
})
