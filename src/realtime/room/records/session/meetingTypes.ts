import { isWebinarLikeSessionType, normalizeSessionTypeKey } from '@protocol/roles'
import type { MeetingType } from '@protocol/room/records'

const LIVESTREAM_NAMES = new Set(['livestream', 'live_stream', 'stream', 'live'])

/** A session type in one spelling. Unknown types are returned as well; null for none. */
export function normalizeMeetingType(value: unknown): string | null {
  const type = normalizeSessionTypeKey(value)
  return LIVESTREAM_NAMES.has(type) ? 'livestream' : type || null
}

/**
 * The kind of session that a type stands for; null for none. An event counts as a live stream,
 * because people only watch it. An auction counts as a meeting, because people bid in it.
 */
export function meetingTypeOf(value: unknown): MeetingType | null {
  const type = normalizeMeetingType(value)
  if (type === 'meeting' || type === 'webinar') return type
  if (type === 'auction') return 'meeting'
  return isWebinarLikeSessionType(type) ? 'livestream' : null
}
