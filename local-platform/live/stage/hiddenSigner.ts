import { textOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { signatureOfParty } from '@/elements/records/contract'
import { accountNamedIn } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'

/**
 * Who has signed a contract as its participant, or is asked to, if only that person and the host's
 * team may read it; null otherwise. The people in the audience of a webinar or live stream don't
 * know each other.
 */
export function hiddenSignerOf(
  { sessionType, sessionId }: RoomState,
  { type, data }: StageElement,
): string | null {
  if (sessionType === 'meeting' || type !== 'contract') return null
  const signature = signatureOfParty(data, 'participant')
  if (signature) {
    const { user_id: id = '', session_id } = signature
    // In a later session, a stranger may have a former guest's participant id.
    return session_id === sessionId || accountNamedIn(id) ? id : ''
  }
  return textOf(data.sent_to_user_id) || textOf(data.sent_to_participant_id) || null
}

/** Whether a contract names this participant as its signer. */
export const isSigner = (signerId: string, { person }: Participant): boolean =>
  signerId === (person.accountUserId ?? person.participantId)
