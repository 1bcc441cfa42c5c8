/*
 * Pins down how loosely shaped room records are read: which field and spelling decide the type,
 * what a change of family rewrites, and when rooms match or are usable.
 */
import { expect, test } from 'vitest'
import { isSameRoom, isUsableRoom, roomTypeOfRecord, withRoomTypeFamily } from './roomTypes'

// The first filled field decides, even with an unknown name: "party" gives a meeting although
// `type` says webinar.
test.each([
  [{ type: 'Sales Room' }, 'sales_room'],
  [{ eventType: 'Live-Stream' }, 'live_stream'],
  [{ roomType: 'stream' }, 'live_stream'],
  [{ roomType: '', session_type: 'office  hours' }, 'office_hours'],
  [{ roomType: 'party', type: 'webinar' }, 'meeting'],
  [{ roomType: 'constructor' }, 'meeting'],
  [null, 'meeting'],
])('%o is a %s', (record, type) => {
  expect(roomTypeOfRecord(record)).toBe(type)
})

test('a room changes its family in every field that holds a type', () => {
  const room = { id: 'r1', type: 'podcast', sessionType: '', event_type: 'podcast' }
  // A podcast already counts as no webinar, so the very same object comes back.
  expect(withRoomTypeFamily(room, 'meeting')).toBe(room)
  expect(withRoomTypeFamily(room, 'webinar')).toEqual({
    id: 'r1',
    roomType: 'Webinar',
    type: 'Webinar',
    sessionType: '',
    event_type: 'Webinar',
  })
})

test('the same room, and a usable one', () => {
  expect(isSameRoom({ _id: 'a', roomId: 'x' }, { roomDbId: 'a', roomId: 'y' })).toBe(true)
  expect(isSameRoom({ id: 7 }, { roomDbId: '7' })).toBe(true)
  expect(isSameRoom({}, {})).toBe(false)
  // A null `is_active` falls through to `isActive`, whereas a true one overrides it.
  expect(isUsableRoom({ id: 'a', is_active: null, isActive: false })).toBe(false)
  expect(isUsableRoom({ id: 'a', is_active: true, isActive: false })).toBe(true)
  expect(isUsableRoom({ isActive: true })).toBe(false)
})
