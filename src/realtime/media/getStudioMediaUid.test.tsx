/*
 * Checks who gets which uid and when a guest's kept one is used again, with the real session
 * storage of the test's page.
 */
import { beforeEach, expect, test } from 'vitest'
import { personUidFor } from '@protocol/mediaUids'
import { getStudioMediaUid } from './getStudioMediaUid'

const KEY = 'studio-agora-uid:room'
// A guest uid left by one test would otherwise be read by the next.
beforeEach(() => sessionStorage.clear())

test('an account comes before a participant, and neither needs the room', () => {
  expect(getStudioMediaUid('room', 'u1', 'p1')).toBe(personUidFor('user:u1'))
  expect(getStudioMediaUid('other', null, 'p1')).toBe(personUidFor('participant:p1'))
  expect(getStudioMediaUid('', 'u1')).toBeNull()
})

test('a guest keeps one uid for each room', () => {
  const uid = getStudioMediaUid('room')
  expect(getStudioMediaUid('room')).toBe(uid)
  expect(getStudioMediaUid('other')).not.toBe(uid)
})

// 'x' becomes NaN, '-5' is not positive and '1.5' is no integer. '991000001' passes all three
// number checks, so only `isServiceUid` can turn it down.
test.each(['0', '-5', 'x', '', '991000001', '1.5'])(
  'a kept uid that no guest can have (%s) is replaced',
  (kept) => {
    sessionStorage.setItem(KEY, kept)
    const uid = getStudioMediaUid('room')
    expect(uid).toBeGreaterThanOrEqual(1_000_000)
    expect(sessionStorage.getItem(KEY)).toBe(String(uid))
  },
)
