import type { RoomParticipant } from '@protocol/room/records'

type Id = string | number | null

/** A person of the room as its pages know them: the room's record, and whatever else a source said about them. */
export interface MeetingParticipant extends Partial<Omit<RoomParticipant, 'agoraUid'>> {
  agoraUid?: Id
  participantName?: string
  /** How far the record's identity can be trusted; the higher one wins. Absent counts as 0. */
  identityAuthority?: number
  meetingRole?: string | null
  metaData?: { meetingRole?: string | null } | null
  id?: Id
  uid?: Id
  rawUid?: Id
  ownerUid?: Id
  ownerParticipantId?: Id
  meetingParticipantId?: Id
  userId?: Id
}

/** People by media uid as text. */
export type ParticipantMap<Person extends MeetingParticipant = MeetingParticipant> = Readonly<
  Record<string, Person>
>

const HOST_ROLES = new Set(['owner', 'admin', 'host'])

/** Whether the person runs the room. */
export function isHostParticipant(person: MeetingParticipant): boolean {
  const role = person.role || person.meetingRole || person.metaData?.meetingRole
  return !!person.isHost || HOST_ROLES.has(String(role ?? '').toLowerCase())
}
