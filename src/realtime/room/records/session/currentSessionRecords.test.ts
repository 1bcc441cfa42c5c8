/*
 * Checks which records survive both during a session and before one has begun.
 */
import { expect, it } from 'vitest'
import { filterCurrentSessionRecords } from './currentSessionRecords'

const START = '2026-03-01T10:00:00Z'
/**
 * "carried" was created long before the start and stays only because its own session start equals
 * it; "new" gives its time as digits in text.
 */
const records = [
  { id: 'older', created_date: '2026-02-01T10:00:00Z', sessionStartedAt: '2026-02-01T09:00:00Z' },
  { id: 'carried', createdAt: 5, sessionStartedAt: Date.parse(START) },
  { id: 'new', created_at: String(Date.parse(START) + 1) },
  { id: 'waiting', createdAt: -5, awaiting: true },
]

it.each([
  [START, ['carried', 'new']],
  [null, ['older', 'waiting']],
])('keeps the records of the session that began at %s', (start, ids) => {
  expect(filterCurrentSessionRecords(records, start, new Set(['older'])).map(({ id }) => id)).toEqual(ids)
})
