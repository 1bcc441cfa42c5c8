/*
 * Checks that the number of a uid tells what its client is, and that uids made from others stay in
 * their bands. A table tries band edges on three classifiers; later tests cover companions,
 * participant records, hashed uids, the search for a share's owner and the form for the media
 * client. Hash results stand as literals, so a change to the hash or its prefixes shows at once.
 */
import { describe, expect, test } from 'vitest'
import {
  findScreenShareOwnerUid,
  isPersonParticipant,
  isPlatformUid,
  isReservedServiceUid,
  isScreenShareUid,
  isServiceUid,
  normalizeRtcUid,
  personUidFor,
  screenShareUidFor,
  toBaseUid,
  toCompanionUid,
  viewerMediaUid,
} from './mediaUids'

describe('bands', () => {
  // Several rows sit on an edge: 989_999_999 is the last person and 990_000_000 the first service,
  // while 999_990_021 is one past a reserved block and so an ordinary share again.
  test.each([
    // uid, belongs to a service, never gets a picture, is the platform's alone
    [1_000_000, false, false, false],
    [989_999_999, false, false, false],
    [990_000_000, true, true, true],
    [991_000_000, true, true, false],
    ['991000005', true, true, false],
    [992_000_000, false, false, false],
    [998_999, false, false, false],
    [999_000, true, true, true],
    [999_000_000, true, false, false],
    [999_990_001, true, true, true],
    [999_990_021, true, false, false],
    [999_999_999, true, true, true],
    [1_001_000_000, true, true, false],
    [1_990_000_000, false, false, false],
    ['guest', false, false, false],
    [undefined, false, false, false],
  ])('%s', (uid, isService, isReserved, isPlatforms) => {
    expect(isServiceUid(uid)).toBe(isService)
    expect(isReservedServiceUid(uid)).toBe(isReserved)
    expect(isPlatformUid(uid)).toBe(isPlatforms)
  })

  test('a companion leads back to its person, and only people have one', () => {
    expect(toCompanionUid(1_000_000)).toBe(1_001_000_000)
    expect(toCompanionUid('1000000')).toBe(1_001_000_000)
    // One below the people, one above them, a fraction, and a text that reads as NaN.
    expect([999_999, 990_000_000, 1_000_000.5, 'x'].map(toCompanionUid)).toEqual([null, null, null, null])
    expect(toBaseUid(1_001_000_000)).toBe(1_000_000)
    expect(toBaseUid('42')).toBe('42')
  })

  test('participant records', () => {
    expect(isPersonParticipant({})).toBe(true)
    // `rawUid` goes first, so the voice's number in `id` isn't looked at.
    expect(isPersonParticipant({ rawUid: 5, id: 991_000_000 })).toBe(true)
    expect(isPersonParticipant({ id: 991_000_000 })).toBe(false)
    expect(isPersonParticipant({ rawUid: 5, kind: 'screen-share' })).toBe(false)
    expect(isPersonParticipant(null)).toBe(false)
  })
})

describe('uids made from identities', () => {
  test('both sides compute the same numbers', () => {
    // The room only has to be known; the number is hashed from the session alone.
    expect(viewerMediaUid('any room', 'abc')).toBe(701_405_268)
    expect(viewerMediaUid('', 'abc')).toBeNull()
    expect(screenShareUidFor(12_345)).toBe(999_199_189)
    expect(screenShareUidFor('12345')).toBe(999_199_189)
  })

  test('nobody gets a uid in the range of somebody else', () => {
    for (let index = 0; index < 2_000; index += 1) {
      const uid = personUidFor(`user:${index}`)
      expect(isServiceUid(uid)).toBe(false)
      const share = screenShareUidFor(uid)
      // A candidate in a reserved block is replaced by one modulo 990_001, which ends at
      // 999_990_000, just below the first block.
      expect(isScreenShareUid(share) && !isReservedServiceUid(share)).toBe(true)
    }
  })

  test('the owner of a share is a person, the local one first', () => {
    const share = screenShareUidFor(7)
    const users = [{ uid: 991_000_000 }, {}, { uid: '7' }]
    // The voice is filtered out, the record without a uid is skipped, and the local 5 hashes to
    // another share.
    expect(findScreenShareOwnerUid(share, users, 5)).toBe('7')
    expect(findScreenShareOwnerUid(String(share), users, 7)).toBe('7')
    expect(findScreenShareOwnerUid(share, [{ uid: 8 }])).toBeNull()
  })

  test('what the media client gets', () => {
    const values = [{ uid: '77' }, '77', 'anna', {}, null, '']
    // An empty text has to come back unchanged, because `Number('')` would make it uid 0.
    expect(values.map(normalizeRtcUid)).toEqual([77, 77, 'anna', undefined, null, ''])
  })
})
