/*
 * Turns whatever the API answered into a list of records, so callers can map over it without
 * checks. `findList` looks for the list in the payload; if there is none, the result is empty.
 * Problems go to `onDiagnostic`, or to the log when none is given.
 */
import { isRecord, type AnyRecord } from '@protocol/fields'
import { findList } from '@/lib/api/answers'
import { logger } from '@/lib/logging/logger'

export interface RecordCheck {
  /** Names the list in the log. */
  source?: string
  /** Reports a null payload too. */
  strict?: boolean
  onDiagnostic?: (message: string, details: AnyRecord) => void
}

function typeNameOf(value: unknown): string {
  if (value === null) return 'null'
  return Array.isArray(value) ? 'array' : typeof value
}

/** The records of a list from the API. What is no record is dropped and reported, never thrown. */
export function validateApiRecords(payload: unknown, check: RecordCheck = {}): AnyRecord[] {
  const { source = 'record collection', strict = false } = check
  const report = check.onDiagnostic ?? ((message, details) => logger.warn(`[${source}] ${message}`, details))
  const entries = findList<unknown>(payload)
  if (!entries) {
    // An undefined payload gives an empty list silently, and so does null unless `strict` is set.
    // Other payloads without a list are reported by type and key names, not by their values.
    if (payload !== undefined && (payload !== null || strict)) {
      const keys = isRecord(payload) ? Object.keys(payload) : []
      report('Expected an array of records from the API.', { payloadType: typeNameOf(payload), keys })
    }
    return []
  }
  const records = entries.filter(isRecord)
  if (records.length < entries.length) {
    // Counts the dropped entries by type: `[3, 3, 'x']` gives `{ number: 2, string: 1 }` with a
    // `discardedCount` of 3.
    const invalidTypes: Record<string, number> = {}
    for (const type of entries.filter((entry) => !isRecord(entry)).map(typeNameOf))
      invalidTypes[type] = (invalidTypes[type] ?? 0) + 1
    report('Discarded malformed API records.', {
      discardedCount: entries.length - records.length,
      invalidTypes,
    })
  }
  return records
}
