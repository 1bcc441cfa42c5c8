/*
 * Checks when arrivals raise toasts and how they are grouped. Each test replaces
 * `consumeWaitingRoomArrivals` before it calls `followArrivals`, which picks that method up once
 * at its start.
 */
import { expect, it, vi } from 'vitest'
import { collectToasts } from '@/lib/testing/collectToasts'
import { readStudioRoom } from '../../gate/lookups/lookUpRoom'
import { createTestStudio } from '../../testing/createTestStudio'
import { followArrivals } from './followArrivals'

// In a "room" the prompt over the stage names the guest already, so no toast comes. A "sales" room
// is treated as having no such prompt.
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
  // Both lists are set in one step, because the arrival is looked up among the waiting guests.
  studio.waitingRoom.store.set({ waitingParticipants: [guest], waitingRoomArrivals: [guest] } as never)
  expect(toasts.shown).toHaveLength(count)
  mounted.abort()
})

it.each([
  ['room', ['2 guests waiting']],
  ['visit', ['Guest waiting', 'Guest waiting']],
])('announces two arrivals in a %s as %j', (kind, titles) => {
  const toasts = collectToasts()
  const { studio } = createTestStudio({ as: 'host', entry: { room: readStudioRoom('demo', { kind }) } })
  const guests = [1, 2, 3, 4, 5].map((place) => ({ odId: `guest-${place}`, odName: 'Guest' }))
  // Only the fourth and fifth guest are new, which puts them past the places in the prompt.
  vi.spyOn(studio.waitingRoom, 'consumeWaitingRoomArrivals').mockReturnValue(guests.slice(3) as never)
  const mounted = new AbortController()
  followArrivals(studio, mounted.signal)
  studio.waitingRoom.store.set({ waitingParticipants: guests, waitingRoomArrivals: guests } as never)
  expect(toasts.titles()).toEqual(titles)
  mounted.abort()
})
