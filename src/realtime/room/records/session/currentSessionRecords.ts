type Moment = number | string | null | undefined

interface SessionRecord {
  id?: unknown
  created_date?: Moment
  createdAt?: Moment
  created_at?: Moment
  sessionStartedAt?: Moment
  /** Sent before the session began, and waiting for it. */
  awaiting?: boolean
}

/** Milliseconds since the epoch of a number, its text or a date; 0 for anything else. */
function parseTimestampMs(moment: Moment): number {
  const ms = Number.isNaN(Number(moment)) ? Date.parse(String(moment)) : Number(moment)
  return Number.isFinite(ms) && ms > 0 ? ms : 0
}

const recordCreatedAtMs = (record: SessionRecord): number =>
  parseTimestampMs(record.created_date ?? record.createdAt ?? record.created_at)

/** The records of the running session; before one has begun, those that wait for it and those in `keepIds`. */
export function filterCurrentSessionRecords<Entry extends SessionRecord>(
  records: readonly Entry[],
  sessionStartedAt: Moment,
  keepIds: ReadonlySet<unknown> = new Set(),
): Entry[] {
  const start = parseTimestampMs(sessionStartedAt)
  return records.filter((record) =>
    start > 0
      ? recordCreatedAtMs(record) >= start || parseTimestampMs(record.sessionStartedAt) === start
      : (record.awaiting === true && !record.sessionStartedAt) || keepIds.has(record.id),
  )
}
