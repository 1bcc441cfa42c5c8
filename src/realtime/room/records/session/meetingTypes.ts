import { normalizeSessionTypeKey } from '@protocol/roles'

const LIVESTREAM_NAMES = new Set(['livestream', 'live_stream', 'stream', 'live'])

/** A session type in one spelling. Types that it does not know come back too; null for none. */
export function normalizeMeetingType(value: unknown): string | null {
  const type = normalizeSessionTypeKey(value)
  return LIVESTREAM_NAMES.has(type) ? 'livestream' : type || null
}
