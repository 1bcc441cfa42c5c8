/*
 * Combines the counts from the registration hook with those on the session record, and zeroes
 * figures that do not apply to the session.
 */
import { isRecord } from '@protocol/fields'
import { useRegistrationCountFloors, type Count } from '@/dashboard/registrants/model/registrationCounts'
import * as read from '../sessionRecord'

const exactly = (value: number): Count => ({ value, floor: false })

/** The registration figures of a card; 0 where its type has none. */
export function useSessionCounts(session: read.SessionRecord): Record<'registered' | 'needApproval', Count> {
  const type = read.scheduledSessionType(session)
  // Called before any check of the type, since hooks must run on every render.
  const counts = useRegistrationCountFloors(
    read.getScheduledSessionId(session),
    isRecord(session.registration) ? session.registration : null,
  )
  // A count of 0 from the hook stands; only a missing one falls back to the record.
  const registered = counts?.registered ?? exactly(read.scheduledSessionRegistrantCount(session))
  const needApproval = counts?.needApproval ?? exactly(read.scheduledSessionAwaitingApproval(session))
  // Meetings and cancelled sessions never ask for approvals, though their registered figure may
  // remain.
  const takesPeople = type !== 'meeting' && read.scheduledSessionStatus(session) !== 'cancelled'
  return {
    registered: read.hasRegistrants(session) ? registered : exactly(0),
    needApproval: takesPeople ? needApproval : exactly(0),
  }
}
