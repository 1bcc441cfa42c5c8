import { isWebinarLikeSessionType, normalizeSessionTypeKey } from '@protocol/roles'
import type { MeetingType } from '@protocol/room/records'

const LIVESTREAM_NAMES = new Set(['livestream', 'live_stream', 'stream', 'live'])

/** A session type in one spelling. Types that it does not know come back too; null for none. */
export function normalizeMeetingType(value: unknown): string | null {
  const type = normalizeSessionTypeKey(value)
  return LIVESTREAM_NAMES.has(type) ? 'livestream' : type || null
}

/**
 * The kind of session that a type stands for; null for none. Who comes to an event watches, as in a live stream; who comes to
 * an auction bids, and whoever only watches could not.
 */
export function meetingTypeOf(value: unknown): MeetingType | null {
  const type = normalizeMeetingType(value)
  if (type === 'meeting' || type === 'webinar') return type
  if (type === 'auction') return 'meeting'
  return isWebinarLikeSessionType(type) ? 'livestream' : null
}
