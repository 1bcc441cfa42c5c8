import { idText } from '@protocol/fields'
import { breakoutChannelName, type BreakoutRoom, type BreakoutSession } from '@protocol/room/records'
import type { MeetingParticipant, ParticipantMap } from './participants/MeetingParticipant'

/** More rooms than this are not asked for at once. */
export const BREAKOUT_ROOM_REQUEST_LIMIT = 1_000

type MaybeSession = BreakoutSession | null | undefined

/** The rooms people can be in right now; null while no breakout runs. */
function openRooms(session: MaybeSession): BreakoutRoom[] | null {
  if (session?.status !== 'active' || !Array.isArray(session.rooms)) return null
  return session.rooms.filter((room) => room.isActive !== false)
}

/** The people of one media channel: of a breakout room, or those who stayed in the main room. */
export function filterParticipantsToBreakoutRoom<Person extends MeetingParticipant>(
  participants: ParticipantMap<Person>,
  session: MaybeSession,
  channelName: string | null | undefined,
): ParticipantMap<Person> {
  const rooms = openRooms(session)
  if (!participants || !session || !rooms) return participants
  const members = rooms.flatMap((room) =>
    (room.participants ?? []).map(({ odId }) => [idText(odId), room.roomId] as const),
  )
  const visitors = rooms.flatMap((room) =>
    (room.visitingHostUids ?? []).map((uid) => [idText(uid), room.roomId] as const),
  )
  // A visiting host is where they visit, wherever they were placed.
  const roomOf = new Map([...members, ...visitors])
  const ownRoom = rooms.find((room) => breakoutChannelName(session.meetingId, room.roomId) === channelName)
  return Object.fromEntries(
    Object.entries(participants).filter(
      ([uidKey, person]) => roomOf.get(idText(person.agoraUid) || uidKey) === ownRoom?.roomId,
    ),
  )
}

/** The room whose stage a breakout room shows; empty when it has none of its own. */
export function breakoutSourceRoomId(session: MaybeSession, roomId: string | null | undefined): string {
  const room = roomId ? openRooms(session)?.find((candidate) => candidate.roomId === roomId) : undefined
  return room?.sourceRoomId ?? ''
}
