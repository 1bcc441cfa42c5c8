/*
 * Checks that a waiting room keeps the load on a host's connection bounded, both for lists that
 * change all the time and for long conversations. Each case runs once with 20 guests and once with
 * 2,000, because the limits depend on the size of the room. Fake timers let ten seconds pass at
 * once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type WaitingEntry, type WaitingManager, WaitingRoom } from './waitingRoom'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  { count: 20, most: 41 },
  { count: 2_000, most: 3 },
])('$count people who rename themselves all the time send a host $most lists in ten seconds', (row) => {
  // This one mock stands for the host's socket and counts whatever is emitted to it.
  const lists = vi.fn()
  const waiting = new WaitingRoom(() => {})
  const host = { socket: { emit: lists }, hostId: 'hana', mayManage: () => true }
  waiting.managers.set('page', host as unknown as WaitingManager)
  for (let place = 0; place < row.count; place += 1) {
    const guest = { odId: `guest-${place}`, odName: 'Ann', joinedAt: place, isRegistered: false }
    waiting.entries.set(guest.odId, { guest, messages: [], decision: null } as unknown as WaitingEntry)
  }
  // 1,000 changes, one every 10 ms, may cause only 41 lists for 20 guests, about four a second,
  // and 3 for 2,000.
  for (let passed = 0; passed < 10_000; passed += 10) {
    waiting.changed()
    vi.advanceTimersByTime(10)
  }
  expect(lists).toHaveBeenCalledTimes(row.most)
  // Lets any list that is still due go out, so that the count below starts from a quiet room.
  vi.advanceTimersByTime(10_000)
  lists.mockClear()
  // The clock stands still here: with 20 guests each decision reaches the host at once, while with
  // 2,000 the ten decisions share one list.
  for (let decided = 0; decided < 10; decided += 1) {
    waiting.changed()
    waiting.tellDecision()
  }
  expect(lists).toHaveBeenCalledTimes(row.count < 100 ? 10 : 1)
})

it.each([
  { count: 20, kept: 8 },
  { count: 2_000, kept: 1 },
])('a host who comes back to $count people who write without end gets $kept messages of each', (row) => {
  const waiting = new WaitingRoom(() => {})
  // 20 guests with 8 messages of 2,000 characters make 320,000 in all. 2,000 guests with 8 of 200
  // would make 3,200,000, and one message each leaves 400,000.
  const words = 'x'.repeat(row.count < 100 ? 2_000 : 200)
  for (let place = 0; place < row.count; place += 1) {
    const messages = Array.from({ length: 8 }, (_, id) => ({ id: `${id}`, message: words }))
    const guest = { odId: `guest-${place}`, joinedAt: place }
    waiting.entries.set(guest.odId, { guest, messages, decision: null } as unknown as WaitingEntry)
  }
  const talks = Object.values(waiting.chats())
  expect(talks).toHaveLength(row.count)
  for (const talk of talks) {
    expect(talk).toHaveLength(row.kept)
    // Ids run from 0 to 7, so whatever is cut, the newest message has to stay.
    expect(talk.at(-1)?.id).toBe('7')
  }
})
