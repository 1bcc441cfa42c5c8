import { type AnyRecord, isRecord, listOf, recordOf, textOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { getBrowserTimeZone } from '@/lib/time/timeZones'

/** A saved session as the server gives it. Every field may be missing. */
export type MeetingHistorySession = AnyRecord

export const HISTORY_KEY = ['meetingHistory'] as const
export const DETAILS_GONE = text('Meeting details are no longer available.')

export interface HistoryFilter {
  search: string
  dateFilter: string
  contentFilter: string
}

/** One page of the history; the first has no cursor. */
export async function fetchHistoryPage(filter: HistoryFilter, cursor: string, signal: AbortSignal) {
  const query = new URLSearchParams({
    limit: '25',
    ...filter,
    timezone: getBrowserTimeZone(),
    ...(cursor && { cursor }),
  })
  const answer = await requestJson(`/rooms/get-saved-session?${query}`, { signal, mustBeJson: true })
  return {
    sessions: listOf(answer.data).filter(isRecord),
    nextCursor: textOf(recordOf(answer.pagination).nextCursor),
    stats: recordOf(answer.stats),
  }
}

/** A session with all that its dialog shows; null when it is gone. */
export async function fetchSavedSession(sessionId: string): Promise<MeetingHistorySession | null> {
  const zone = encodeURIComponent(getBrowserTimeZone())
  const path = `/rooms/get-saved-session-by-id/${encodeURIComponent(sessionId)}?timezone=${zone}`
  const { data } = await requestJson(path, { mustBeJson: true })
  return isRecord(data) ? data : null
}
