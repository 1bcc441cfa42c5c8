import {
  canPresentRole,
  isManagerRole,
  isWebinarLikeSessionType,
  normalizePermissionRole,
  type PermissionRole,
} from '@protocol/roles'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import type { StudioEntry } from './StudioEntry'

/** What this person is in the room right now, and what follows from it. */
export interface StudioRole {
  role: PermissionRole
  /** The present host; the role can be handed over. */
  isHost: boolean
  /** The account owns the room, whoever hosts it. */
  isOwner: boolean
  /** The account runs the room also when no session is on: its files and pictures are open to it. */
  hasStanding: boolean
  /** The account also belongs to the workspace whose room it is: its library, contracts and sales may be open to it. */
  isOfTeam: boolean
  /** They manage all of that workspace, not only some of its rooms: its library is open to them in the console. */
  managesWorkspace: boolean
  /** Host or co-host. */
  canManage: boolean
  /**
   * Whether the person decides who comes in. For a patient's visit, only the clinic's people do.
   */
  managesDoor: boolean
  controlsStage: boolean
  /**
   * Votes, signs and buys for themselves. Guests go on doing so when the host makes them co-host, as in
   * most calls of two, where they share their screen. The specialist whom a doctor has called doesn't.
   */
  attends: boolean
  /** Host, co-host or presenter. */
  canPresent: boolean
  isGuest: boolean
  isRecorder: boolean
  isVisitRoom: boolean
  sessionType: string
  /**
   * The session's type for its pages. A launched live stream stays "livestream", though the room
   * treats it as a webinar.
   */
  shownType: string
  isStream: boolean
  /** People without a role of their own only watch. */
  isWebinarLike: boolean
  /** Came to hold a webinar. Its room may still be in a meeting. */
  offersWebinarStart: boolean
  /** Takes part with camera and microphone. */
  canPublish: boolean
  /** The host has locked this person's controls. */
  areControlsLocked: boolean
  /** The host keeps this person's microphone off. */
  isMicrophoneBarred: boolean
  /** The host keeps this person's camera off. */
  isCameraBarred: boolean
}

type RoomFacts = Pick<
  MeetingStateValue,
  | 'currentHostId'
  | 'cohostIds'
  | 'roleAssignments'
  | 'sessionType'
  | 'snapshot'
  | 'hostControls'
  | 'lockedParticipants'
> & { rosterIncludesSelf: boolean }

function roleIn(room: RoomFacts, entry: StudioEntry, sessionType: string): PermissionRole {
  const { participantId, mediaUid, recorder } = entry
  if (recorder) return 'viewer'
  // Until the room has listed this person, the account's role or a speaker's link decides.
  if (!room.rosterIncludesSelf && entry.room.standing) return entry.room.standing
  if (!room.rosterIncludesSelf && entry.isSpeaker) return 'presenter'
  if (room.currentHostId === participantId) return 'owner'
  if (room.cohostIds.includes(participantId)) return 'admin'
  const assigned = room.roleAssignments[participantId] ?? room.roleAssignments[mediaUid]
  return normalizePermissionRole(assigned, { sessionType })
}

/** Works out the role from what the room says and how the person entered. */
export function readStudioRole(entry: StudioEntry, room: RoomFacts): StudioRole {
  const sessionType = room.sessionType || entry.sessionType
  const shownType = room.snapshot?.isLaunchedStream ? 'livestream' : sessionType
  const role = roleIn(room, entry, sessionType)
  const canManage = isManagerRole(role)
  const canPresent = canPresentRole(role)
  const { muteAttendees = false, guestCanMute, camerasOff = false } = room.hostControls
  const isOfTeam = entry.user !== null && entry.room.standing !== null && entry.room.record.isOfTeam !== false
  return {
    role,
    isHost: role === 'owner',
    isOwner: entry.room.standing === 'owner',
    hasStanding: entry.room.standing !== null,
    isOfTeam,
    managesWorkspace: isOfTeam && entry.room.record.managesWorkspace !== false,
    canManage,
    managesDoor: canManage && (!entry.isVisitRoom || entry.room.standing !== null),
    controlsStage: canManage,
    attends: !entry.recorder && (!canManage || (entry.room.standing === null && !entry.isSpecialist)),
    canPresent,
    isGuest: entry.user === null && !entry.recorder,
    isRecorder: entry.recorder !== null,
    isVisitRoom: entry.isVisitRoom,
    sessionType,
    shownType,
    isStream: shownType === 'livestream',
    isWebinarLike: isWebinarLikeSessionType(sessionType),
    offersWebinarStart: canManage && entry.sessionType === 'webinar' && entry.webinarId !== '',
    canPublish: role !== 'viewer',
    areControlsLocked: !canManage && room.lockedParticipants.includes(entry.participantId),
    isMicrophoneBarred: (muteAttendees || !guestCanMute) && !canPresent,
    isCameraBarred: camerasOff && !canManage,
  }
}
