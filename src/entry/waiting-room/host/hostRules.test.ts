/*
 * Checks three rules of the host's screen without a socket: who is announced as a newcomer, how
 * two copies of a conversation are merged, and how several denials become one result.
 */
import { expect, it } from 'vitest'
import type { WaitingRoomMessage } from '@protocol/room/waitingRoom'
import { Arrivals } from './Arrivals'
import { mergeChats } from './waitingChats'
import type { WaitingRoomEntry } from './waitingList'
import { summarizeDenials } from './WaitingRoomHost'

const guest = (odId: string, more: Partial<WaitingRoomEntry> = {}): WaitingRoomEntry => ({
  odId,
  odName: odId,
  isRegistered: false,
  joinedAt: 0,
  ...more,
})

it('announces each newcomer once, and only those who still wait', () => {
  const arrivals = new Arrivals()
  expect(arrivals.note([guest('ada'), guest('ben')])).toBe(true)
  expect(arrivals.note([guest('ada'), guest('ben')])).toBe(false)
  // Ada is joining and Ben is missing from this list. Neither is news, and Ada leaves the queue:
  // `consume` doesn't return her below.
  expect(arrivals.note([guest('ada', { admissionStatus: 'joining' })])).toBe(false)
  expect(arrivals.note([guest('ben', { odName: 'Ben M.' }), guest('cleo')])).toBe(true)
  // Ben appears under his newer name, so the queue follows the latest entry.
  expect(arrivals.consume().map(({ odName }) => odName)).toEqual(['Ben M.', 'cleo'])
  expect(arrivals.consume()).toEqual([])
})

it('keeps what either side knows of a conversation, in order', () => {
  const line = (id: string, second: number, message = id): WaitingRoomMessage => ({
    id,
    odId: 'ada',
    message,
    senderName: 'Ada',
    fromHost: false,
    sentAt: `2026-01-05T10:00:0${second}.000Z`,
  })
  const held = { ada: [line('2', 2, 'newer'), line('4', 4)], ben: [line('9', 9)] }
  const merged = mergeChats(held, { ada: [line('3', 3), line('2', 2, 'older'), line('1', 1)], cleo: 'none' })
  expect(merged.ada?.map(({ message }) => message)).toEqual(['1', 'newer', '3', '4'])
  // `toBe` asks for the very same array: a conversation that the update doesn't mention is not
  // copied.
  expect(merged.ben).toBe(held.ben)
})

const done = { ok: true }
const failed = { ok: false, message: 'You do not have permission to manage the waiting room.' }
const left = { ok: false, code: 'guest_not_waiting', message: 'This guest is not waiting any more.' }

it.each([
  [[done, done], { ok: true, count: 2 }],
  [[done, left], { ok: true }],
  [[done, failed, done], { ok: false, message: '1 guest could not be denied.', messageVars: { count: 1 } }],
  [[done, failed, failed], { message: '{count} guests could not be denied.', messageVars: { count: 2 } }],
  [[failed, failed], { ok: false, message: failed.message }],
  [[{ ok: false }], { ok: false, message: 'Unable to deny the waiting guests.' }],
])('sums up the denials %j', (results, summary) => {
  // Only the keys named in a row are compared. The plural message keeps its `{count}`, as the
  // number travels in `messageVars`.
  expect(summarizeDenials(results)).toMatchObject(summary)
})
