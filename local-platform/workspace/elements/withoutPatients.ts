import { type AnyRecord, isRecord, recordOf } from '@protocol/fields'
import { signatureOfParty } from '@/elements/records/contract'
import type { Platform } from '../../platform'
import { SAVED_SESSIONS } from '../history/savedSessions'
import { type Colleague, isKeptFromVisits, pastMeetingsInReach } from '../rooms/pastMeetings'
import { dataForOthers } from './libraryRecords'

type Ground = Pick<Platform, 'records'>

/** Whether a colleague may look into the meeting in which a guest has signed: a contract of no room can be shown in every one. */
export function isSignedInReach(ground: Ground, colleague: Colleague, { roomId, data }: AnyRecord): boolean {
  const reach = pastMeetingsInReach(ground, colleague)
  // Earlier versions did not note the meeting.
  const { session_id: sessionId } = signatureOfParty(recordOf(data), 'participant') ?? {}
  if (!reach.roomId || roomId || !sessionId) return true
  return ground.records.of(SAVED_SESSIONS).find({ sessionId, ...reach }) !== null
}

/**
 * An element of the library as a colleague gets it. Who has signed a contract is for those who may look into that meeting; in a
 * clinic, it may be a patient.
 */
export function withoutPatients<Element extends AnyRecord>(
  ground: Ground,
  colleague: Colleague,
  element: Element,
): Element {
  const { type, data } = element
  const isSigned = type === 'contract' && isRecord(data) && signatureOfParty(data, 'participant')
  if (!isSigned || (!isKeptFromVisits(ground, colleague) && isSignedInReach(ground, colleague, element)))
    return element
  return { ...element, data: dataForOthers({ type, data }) }
}
