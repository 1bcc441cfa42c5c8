/*
 * Checks how records are copied with their fields under several names, for answers read from the
 * server and for request bodies sent to it. Both directions share one copying routine, so the
 * cases cover what they have in common, such as data maps, and where they differ, such as extra
 * aliases for answers and an error for bodies nested too deeply.
 */
import { describe, expect, test } from 'vitest'
import { normalizeApiRecord, sanitizeRequestBody } from './recordSpellings'

describe('answers', () => {
  test.each([
    ['both styles', { roomId: 1, is_live: true }, { roomId: 1, room_id: 1, is_live: true, isLive: true }],
    ['ids', { _id: 'a' }, { _id: 'a', id: 'a' }],
    ['dates', { created_date: 'd' }, { created_date: 'd', createdDate: 'd', createdAt: 'd' }],
    [
      'a sent field over an alias',
      { name: 'Ada', full_name: 'Ada L.' },
      { name: 'Ada', full_name: 'Ada L.', fullName: 'Ada L.' },
    ],
  ])('can be read by other names: %s', (_case, answer, expected) => {
    expect(normalizeApiRecord(answer)).toEqual(expected)
  })

  // An alias is checked against the source record as well as the copy, so `a_b` cannot fill `aB`
  // before the sent `aB` is reached.
  test('keep their values where both spellings were sent, whatever the order', () => {
    expect(
      normalizeApiRecord([
        { a_b: 1, aB: 2 },
        { aB: 2, a_b: 1 },
      ]),
    ).toEqual([
      { a_b: 1, aB: 2 },
      { a_b: 1, aB: 2 },
    ])
  })

  test('cannot reach the prototype of the copy', () => {
    // `JSON.parse` makes `__proto__` an ordinary own field, whereas an object literal would set
    // the prototype and leave nothing to test.
    const copy = normalizeApiRecord(JSON.parse('{ "__proto__": { "isAdmin": true } }')) as {
      isAdmin?: boolean
    }
    expect(copy.isAdmin).toBeUndefined()
  })
})

test.each([
  ['answers', normalizeApiRecord],
  ['requests', sanitizeRequestBody],
])('maps whose keys are data keep them as typed, in %s', (_case, convert) => {
  // The outer names still get their second spelling; only the keys inside stay as typed, down to
  // `first_line` in the nested list.
  const customFields = { shoe_size: '42', addressBook: [{ first_line: 'x' }] }
  const copy = convert({ customFields, form_data: { a_b: 1 } })
  expect(copy).toEqual({
    customFields,
    custom_fields: customFields,
    form_data: { a_b: 1 },
    formData: { a_b: 1 },
  })
})

describe('requests', () => {
  test('name every field in both styles and change no other', () => {
    const date = new Date(0)
    expect(sanitizeRequestBody({ _id: 'a', startsAt: date, rooms: [{ room_id: null }] })).toEqual({
      _id: 'a',
      startsAt: date,
      starts_at: date,
      rooms: [{ room_id: null, roomId: null }],
    })
  })

  test('leave out what contains itself', () => {
    const list: unknown[] = [1]
    const record: Record<string, unknown> = { list }
    record.self = record
    // The record's own cycle drops the field `self`, while the list's becomes null, which keeps
    // the positions of the other items.
    list.push(list)
    expect(sanitizeRequestBody(record)).toEqual({ list: [1, null] })
  })

  test('fail instead of losing what lies too deep', () => {
    // `nest(64)` is 64 objects deep, its innermost met with 63 around it; one more reaches the
    // limit of 64 and throws.
    const nest = (depth: number): object => (depth === 1 ? {} : { in: nest(depth - 1) })
    expect(sanitizeRequestBody(nest(64))).toEqual(nest(64))
    expect(() => sanitizeRequestBody(nest(65))).toThrow('nested too deeply')
  })
})
