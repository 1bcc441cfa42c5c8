import { breakoutChannelName, type BreakoutSession, type RoomParticipant } from '@protocol/room/records'
import { isSameIdText } from '../../records/fields'

export interface BreakoutChannel {
  channel: string
  roomId: string
  roomName: string
  sourceRoomId: string | null
  moderatorId: string | null
  moderatorName: string | null
}

/** The breakout room that a person sits in; null while they are in the main room. */
export function breakoutChannelOf(
  session: BreakoutSession | null | undefined,
  { agoraUid, participantId }: { agoraUid: unknown; participantId: unknown },
): BreakoutChannel | null {
  const isOpen = !!session && Array.isArray(session.rooms) && (session.status ?? 'active') === 'active'
  if (!isOpen) return null
  const room = session.rooms.find(({ participants }) =>
    (participants ?? []).some(({ odId }) => isSameIdText(odId, agoraUid || participantId)),
  )
  if (!room) return null
  const { roomId, roomName, sourceRoomId, moderatorId } = room
  return {
    channel: breakoutChannelName(session.meetingId, roomId),
    roomId,
    roomName,
    sourceRoomId: sourceRoomId ?? null,
    moderatorId: moderatorId ?? null,
    moderatorName: null,
  }
}

/** Whose stage a person sees: that of the breakout room that they visit as a host or sit in, else the main one, "". */
export function stageScopeOfPerson(
  session: BreakoutSession | null,
  person: Pick<RoomParticipant, 'agoraUid' | 'participantId'>,
): string {
  const visited =
    session?.status === 'active' &&
    session.rooms.find(({ visitingHostUids }) => visitingHostUids.includes(person.agoraUid))
  return (visited || breakoutChannelOf(session, person))?.roomId ?? ''
}
