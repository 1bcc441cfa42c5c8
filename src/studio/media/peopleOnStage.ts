import { normalizePermissionRole } from '@protocol/roles'
import type { RoomParticipant } from '@protocol/room/records'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'

type People = Readonly<Record<string, RoomParticipant>>
type RoomFacts = Pick<MeetingStateValue, 'snapshot' | 'breakoutSession' | 'meetingId'>

function findPeopleOnStage({ snapshot, breakoutSession, meetingId }: RoomFacts, channel: string): People {
  const rooms =
    breakoutSession?.status === 'active' ? breakoutSession.rooms.filter((room) => room.isActive) : []
  const channelOf = (uid: string) => {
    const breakout =
      rooms.find(({ visitingHostUids }) => visitingHostUids.includes(uid)) ??
      rooms.find(({ participants }) => participants.some(({ odId }) => odId === uid))
    return breakout ? `${meetingId}-breakout-${breakout.roomId}` : meetingId
  }
  // In a webinar, people whom the host has taken off the stage are attendees, who only watch.
  const isAudience = (role: unknown) => normalizePermissionRole(role, snapshot ?? {}) === 'viewer'
  const people = Object.entries(snapshot?.participants ?? {})
  return Object.fromEntries(
    people.filter(([uid, { role }]) => !isAudience(role) && channelOf(uid) === channel),
  )
}

/**
 * Finds the people who have a tile, even before their media arrive. The audience and people in
 * other breakout rooms have none. The result stays the same object until its sources change.
 */
export function peopleOnStageReader(): (room: RoomFacts, channel: string) => People {
  let last: { sources: unknown[]; people: People } | null = null
  return (room, channel) => {
    const sources = [room.snapshot?.participants, room.snapshot?.sessionType, room.breakoutSession, channel]
    if (!last?.sources.every((source, index) => source === sources[index])) {
      last = { sources, people: findPeopleOnStage(room, channel) }
    }
    return last.people
  }
}
