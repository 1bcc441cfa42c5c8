import { type AnyRecord, idText, isRecord, recordOf } from '@protocol/fields'
import { signatureOfParty } from '@/elements/records/contract'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { SAVED_SESSIONS } from '../history/savedSessions'
import { type Colleague, isKeptFromVisits, mayLookInto, pastMeetingsInReach } from '../rooms/pastMeetings'
import { dataForOthers } from './libraryRecords'

type Ground = Pick<Platform, 'records'>

/**
 * Whether a colleague may look into the meeting in which a guest has signed this contract. The
 * contract itself may belong to another room, or to none.
 */
export function isSignedInReach(ground: Ground, colleague: Colleague, { roomId, data }: AnyRecord): boolean {
  const reach = pastMeetingsInReach(ground, colleague)
  if (!reach.roomId) return true
  const { session_id: sessionId } = signatureOfParty(recordOf(data), 'participant') ?? {}
  const session = sessionId ? ground.records.of(SAVED_SESSIONS).find({ sessionId }) : null
  // Earlier versions did not note the meeting, and hosts delete some.
  const signedIn = session?.roomId ?? findRoomRecord(ground, idText(roomId))?.id
  return signedIn ? mayLookInto(ground, colleague, signedIn) : !sessionId
}

/**
 * An element for a colleague. Only people who may look into the meeting learn who has signed a
 * contract there, because in a clinic this may be a patient.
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
