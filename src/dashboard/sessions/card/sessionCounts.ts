import { numberOf, recordOf } from '@protocol/fields'
import { text } from '@/lib/language/translate'
import {
  scheduledSessionAwaitingApproval,
  scheduledSessionRegistrantCount,
  scheduledSessionType,
  type SessionRecord,
} from '../sessionRecord'

/** The tooltip of a count that may be too low. */
export const LOWER_BOUND_TIP = text("At least this many. We couldn't count everything just now.")

export interface SessionCount {
  value: number
  isLowerBound: boolean
}

/** The registration figures of a card; 0 where its type has none. */
export function useSessionCounts(
  session: SessionRecord,
): Record<'registered' | 'needApproval', SessionCount> {
  const type = scheduledSessionType(session)
  const { registered, need_approval, partial } = recordOf(session.registration)
  const count = (applies: boolean, counted: unknown, stored: number) => ({
    value: applies ? numberOf(counted, stored) : 0,
    isLowerBound: partial === true,
  })
  return {
    registered: count(
      type === 'webinar' || type === 'meeting',
      registered,
      scheduledSessionRegistrantCount(session),
    ),
    needApproval: count(type === 'webinar', need_approval, scheduledSessionAwaitingApproval(session)),
  }
}
