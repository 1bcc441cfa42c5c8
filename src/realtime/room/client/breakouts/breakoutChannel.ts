import { breakoutChannelName, type BreakoutSession } from '@protocol/room/records'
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
