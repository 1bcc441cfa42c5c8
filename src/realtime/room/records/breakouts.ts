import type { BreakoutRoom, BreakoutSession } from '@protocol/room/records'

/** More rooms than this are not asked for at once. */
export const BREAKOUT_ROOM_REQUEST_LIMIT = 1_000

const NOBODY: readonly string[] = []

/**
 * Who is backstage on the stage that this page shows. In a breakout room nobody is: people there see
 * and hear each other.
 */
export const backstageOf = (room: {
  stageScope: string
  greenRoomParticipants: readonly string[]
}): readonly string[] => (room.stageScope === '' ? room.greenRoomParticipants : NOBODY)

type MaybeSession = BreakoutSession | null | undefined

/** The rooms people can be in right now; null while no breakout runs. */
function openRooms(session: MaybeSession): BreakoutRoom[] | null {
  if (session?.status !== 'active' || !Array.isArray(session.rooms)) return null
  return session.rooms.filter((room) => room.isActive !== false)
}

/** The room whose stage a breakout room shows; empty when it has none of its own. */
export function breakoutSourceRoomId(session: MaybeSession, roomId: string | null | undefined): string {
  const room = roomId ? openRooms(session)?.find((candidate) => candidate.roomId === roomId) : undefined
  return room?.sourceRoomId ?? ''
}
