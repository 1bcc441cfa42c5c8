import { normalizeSessionTypeKey } from '@protocol/roles'
import type { MeetingType } from '@protocol/room/records'

const MEETING_TYPES: readonly MeetingType[] = ['meeting', 'webinar', 'livestream']

const LIVESTREAM_NAMES = new Set(['livestream', 'live_stream', 'stream', 'live'])

const isMeetingType = (type: string | null): type is MeetingType =>
  (MEETING_TYPES as readonly (string | null)[]).includes(type)

/** A session type in one spelling. Types beside the three come back too; null for none. */
export function normalizeMeetingType(value: unknown): string | null {
  const type = normalizeSessionTypeKey(value)
  return LIVESTREAM_NAMES.has(type) ? 'livestream' : type || null
}

/** The first candidate that is one of the three types, else the first that says anything. */
export function pickMeetingType(...candidates: readonly unknown[]): string | null {
  const types = candidates.map(normalizeMeetingType)
  return types.find(isMeetingType) ?? types.find(Boolean) ?? null
}

/** Whether a room that allows only some types may run this one. */
export function isMeetingTypeAllowed(allowedTypes: unknown, type: unknown): boolean {
  const wanted = normalizeMeetingType(type)
  if (!Array.isArray(allowedTypes) || allowedTypes.length === 0 || !isMeetingType(wanted)) return true
  return allowedTypes.some((allowed) => normalizeMeetingType(allowed) === wanted)
}
