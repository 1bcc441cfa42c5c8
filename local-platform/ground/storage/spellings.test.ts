/*
 * Checks how a request body that spells its fields in several ways is reduced to one value per
 * field. Each entry of the table pairs a body, and often the record stored before it, with the
 * exact result; a single parameterized test passes both to `mergeSpellings` and compares. The
 * entries share no state, so their order doesn't matter.
 */
import { describe, expect, it } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import { mergeSpellings } from './spellings'

/** Both spellings of each key, as pages send them. */
interface Case {
  what: string
  /**
   * Left out for a new record: `mergeSpellings` then falls back to its empty default, and no value
   * can count as unchanged.
   */
  stored?: AnyRecord
  body: AnyRecord
  /**
   * At the top level each field has one name, the stored key if there is one. Inside nested blocks
   * every spelling that was sent remains, with the same value.
   */
  expected: AnyRecord
}

/**
 * In the second case, `folderId` and `folder_id` form one group. "old" equals the stored value and
 * "new" doesn't, so "new" is taken and kept under the stored key `folderId`.
 */
const CASES: Case[] = [
  {
    what: 'one field per pair',
    body: { roomId: 'r1', room_id: 'r1' },
    expected: { roomId: 'r1' },
  },
  {
    what: 'the changed spelling wins, whichever it is',
    stored: { folderId: 'old', title: 'Old' },
    body: { folderId: 'old', folder_id: 'new', title: 'New' },
    expected: { folderId: 'new', title: 'New' },
  },
  {
    what: 'an emptied field stays empty although its twin still holds the old value',
    stored: { introText: 'Hello' },
    body: { introText: '', intro_text: 'Hello' },
    expected: { introText: '' },
  },
  {
    what: 'a field keeps its own capitals',
    stored: { signerIP: '1.1.1.1' },
    body: { signerIP: '2.2.2.2', signer_ip: '1.1.1.1' },
    expected: { signerIP: '2.2.2.2' },
  },
  {
    what: 'blocks keep both spellings, with the value that changed',
    stored: { data: { buttonText: 'Buy', button_text: 'Buy', price: 5 } },
    body: { data: { buttonText: 'Buy now', button_text: 'Buy', price: 5 } },
    expected: { data: { buttonText: 'Buy now', button_text: 'Buy now', price: 5 } },
  },
  {
    what: 'items of a list are compared by id, also after they moved',
    stored: {
      data: {
        items: [
          { id: 'a', sizePx: 1, size_px: 1 },
          { id: 'b', sizePx: 2, size_px: 2 },
        ],
      },
    },
    body: {
      data: {
        items: [
          { id: 'b', sizePx: 2, size_px: 9 },
          { id: 'a', sizePx: 1, size_px: 1 },
        ],
      },
    },
    expected: {
      data: {
        items: [
          { id: 'b', sizePx: 9, size_px: 9 },
          { id: 'a', sizePx: 1, size_px: 1 },
        ],
      },
    },
  },
  {
    what: 'a changed block under one spelling is no stale copy of the other',
    stored: { waitingRoom: { isOn: false, is_on: false } },
    body: { waitingRoom: { isOn: false, is_on: false }, waiting_room: { isOn: true, is_on: true } },
    expected: { waitingRoom: { isOn: true, is_on: true } },
  },
  {
    what: 'names that a page added when it read the record are no fields of their own',
    stored: { name: 'Old', order: 1 },
    body: { name: 'New', full_name: 'Old', fullName: 'Old', order: 1, sortorder: 1 },
    expected: { name: 'New', order: 1 },
  },
  {
    what: 'a new record may mean two things by two names',
    body: { name: 'Host', full_name: 'Hanna Host', signerIP: '1', signer_ip: '1' },
    expected: { name: 'Host', fullName: 'Hanna Host', signerIP: '1' },
  },
  {
    what: 'a copied record does not drag its old twin names along',
    body: { name: 'Copy', full_name: 'Copy', data: { id: 'x', _id: 'x' } },
    expected: { name: 'Copy', data: { id: 'x' } },
  },
  {
    what: 'keys that somebody typed in are left alone',
    stored: { customFields: { 'Shoe size': '40', shoe_size: '41', shoeSize: '42' } },
    body: { customFields: { shoe_size: '41', shoeSize: '43' }, data: { formData: { a_b: 1, aB: 2 } } },
    expected: { customFields: { shoe_size: '41', shoeSize: '43' }, data: { formData: { a_b: 1, aB: 2 } } },
  },
]

describe('merging the spellings of a request body', () => {
  // `$what` puts the case's description into the test's title, so a failure names the rule that
  // broke.
  it.each(CASES)('$what', ({ body, stored, expected }) => {
    // `toEqual` ignores the order of keys, and also keys whose value is undefined, but a surplus
    // spelling with a value fails.
    expect(mergeSpellings(body, stored)).toEqual(expected)
  })
})
