import {
  type BreakoutSession,
  type ChatRecord,
  DEFAULT_HOST_CONTROLS,
  type HostControls,
  type MeetingSnapshot,
  type MeetingType,
  type StageElement,
  type StageSurface,
} from '@protocol/room/records'
import { NO_LASER_POINTER } from '@/realtime/room/records/stage/laserPointer'
import { NO_SCREEN_SHARE } from '@/realtime/room/records/stage/screenShare'
import type { Converter } from '../../services/streaming/converters'
import type { OxaPresenceState } from '../assistant/oxaPresence'
import type { CurrentVisit } from '../clinic/currentVisit'
import type { RegistrationSeat } from '../doors/registrationSeats'
import type { PersonKey } from '../people/personKey'
import type { PersonId } from '../people/recognise'
import type { RoomAttendance } from '../people/stays'
import type { Talk } from '../people/talks'
import type { TranslationChoices } from '../translation/translationChoices'
import type { WaitingRecord } from '../waiting-room/waitingRoom'
import type { Entries } from './entries'
import type { ParticipantRecord } from './participant'

export interface Stage extends StageSurface {
  elements: StageElement[]
  /** Grows with each change of an element: pages put changes into order by it, and the store notices them. */
  revision: number
}

/** The share slot of a stage, held for a page whose capture is not published yet. */
export interface ShareReservation {
  id: string
  startedAt: number
  presenterId: string
  until: number
  audioOnly: boolean
}

/** A message as the room keeps it. A hidden one is shown to its author alone, who does not know. */
export interface KeptMessage extends ChatRecord {
  serverTs: number
  isHidden?: true
  /** When the quoted message was written; absent if that was for everybody. */
  quotedAt?: number
  /** Written while a live stream was on air. It may be off air since. */
  isOnAir?: true
}

export interface Removal {
  id: string
  participantId: string
  accountUserId: string | null
  /** All that was known of the person. Removals from before this was kept have none. */
  personKeys?: readonly PersonKey[]
  reason: 'removed_by_host' | 'banned_by_host'
  at: number
  /** In a clinic, the appointment to which they had come. */
  appointmentId?: string
}

/** An account's page that has made others run the room: from which sign-in and browser. */
export interface Giver {
  accountUserId?: string | null
  signInId?: string | null
  personKeys: readonly PersonKey[]
}

/** What every page gets exactly as it is kept. */
export const SHARED_FIELDS = [
  'sessionId',
  'meetingStartedAt',
  'sessionName',
  'sessionType',
  'isLaunchedStream',
  'webinarLaunchedAt',
  'webinarEndedAt',
  'lastWebinarEndedAt',
  'talkSince',
  'hostId',
  'cohostIds',
  'roleAssignments',
  'hostControls',
  'lockedParticipants',
  'greenRoomParticipants',
  'bannedParticipants',
  'categoryAssignments',
  'raisedHands',
  'brbParticipants',
  'spotlightedParticipants',
  'activeSceneId',
  'activeSceneSince',
  'activeLayout',
  'activeSceneCanvasItems',
  'activeSceneBackgroundUrl',
  'stageLayout',
  'featuredCommentUpdatedAt',
  'recording',
  'recordingFailure',
  'isLiveStreaming',
  'brandKit',
  'oxa',
  'reactionTotals',
] as const satisfies (keyof MeetingSnapshot)[]

/**
 * A running session of a room: all that outlives a lost connection or a restart of the platform.
 */
export interface RoomState extends Pick<MeetingSnapshot, (typeof SHARED_FIELDS)[number]> {
  /** One sitting lasts until the end for everybody: when hosts stay for the next session, that belongs to it, too. */
  sittingId: string
  /** Whether the host was chosen in the room: the owner then does not take the place back by coming in. */
  isHostChosen: boolean
  /** The account of the host who left last: they take their place back from a guest who stands in for them. */
  standsInFor?: string | null
  /** Who has made somebody a co-host, where that was a guest who only stood in for the host. */
  madeByStandIn?: Record<string, string>
  /**
   * For guests who run the room because of an account's page: which one has given them the role.
   */
  madeByAccount?: Record<string, Giver>
  shadowBannedParticipants: string[]
  /** Who has muted everybody else last. */
  mutedAllBy?: string
  /** People whose screen share stays off until they are promoted again, and why. */
  shareBlocks: Record<string, 'demoted_from_admin' | 'presenter_repromotion_required'>
  /** Who may come back in through a locked door or past the waiting room. */
  admittedIds: readonly string[]
  /** When a host has let somebody in who has not come yet. */
  letInAt?: Record<string, number>
  /**
   * For people who are gone: until when they may be away. After a lost connection that is as long
   * as they were here; 0 means that they have said goodbye (`hasSaidGoodbye`).
   */
  awayUntil: Entries<number>
  /** Everybody who has come into the room, by `PersonId`. */
  attendance: Entries<RoomAttendance>
  /** Whose each participant id is. */
  owners: Entries<PersonId>
  /**
   * In a clinic, the ids of patients who were here in an earlier session of this sitting. The next one of the same
   * name may use their tab, but gets another id: the grants for the former one are still of this sitting.
   */
  formerIds: Entries<true>
  /** Every identity of this sitting and its account: nobody else may come in under it. */
  identities: Entries<string | null>
  /** By account: the pages on which its person has been here, the newest last. */
  pages: Entries<readonly string[]>
  /** For each sign-in that has got new tokens, the newest one by which its person has come in. */
  signInRenewals: Entries<number>
  /** All that is known of the person behind each identity, the surest first. */
  personKeys: Entries<readonly PersonKey[]>
  /** When the last of those who have left was surely still there. */
  lastSeenAt?: number
  /** The room's key when this was stored. Set in sessions that a restart has interrupted. */
  key?: string
  /** When it was last stored: after a crash, until when people were surely there. */
  storedAt?: number
  removals: Removal[]
  /** In a clinic; absent until a patient has come. */
  currentVisit?: CurrentVisit
  /** In an ordinary meeting; absent until a guest has come. */
  talks?: readonly Talk[]
  /** The scheduled session that is held, when the hosts came by its link. */
  eventId: string | null
  /** The event after which hosts have a call: their pages' addresses still name it, and do not begin it again. */
  formerEventId?: string | null
  /** The latest time at which a guest's connection was lost without a goodbye. */
  guestLostAt?: number
  /** How a host has named the session for those who come next, after the last guest had gone. */
  nextName?: string
  /** When the event came into the session that ran already; absent if the session began with it. */
  eventSince?: number
  /** By the registration's id. */
  seats: Entries<Readonly<RegistrationSeat>>
  stages: Record<string, Stage>
  /** By the stage's scope. */
  shareReservations: Record<string, ShareReservation>
  /** A changed message takes the place of the old one: that is how the store notices it. */
  messages: readonly Readonly<KeptMessage>[]
  /** How many were ever written in this session; only the latest are kept. */
  messageCount: number
  /** Absent until a host has cleared the chat. */
  chatClearedAt?: number
  featuredMessageId: string | null
  /** The outside destinations to which the room is live; absent until there was one. */
  converters?: readonly Converter[]
  /** The outside streams that were ended last: hosts whose connection was broken still list them. */
  endedConverterIds?: readonly string[]
  /** Of a planned live stream that nobody has launched: when it went on air last, and null once it is off air. */
  onAirSince?: number | null
  /** When such a stream went off air last; absent until then. */
  offAirSince?: number
  /** Whether a host has started the platform's own stream, and nobody has ended it; absent until then. */
  hasOwnStream?: boolean
  /** Whether the host's people had the waiting room on, since a guest who was made co-host has switched it. */
  hadLobby?: boolean
  prompter: Record<string, unknown> | null
  breakouts: BreakoutSession | null
  /** Where people sat who have gone, by participant id: they come back to it. Absent until one has gone. */
  leftBreakouts?: Record<string, string>
  /** Null while the assistant is not in the room. */
  assistant: OxaPresenceState | null
  /** She joins by herself only once: a host who sent her away does not get her back by reloading. */
  wasAssistantInvited: boolean
  /** Whether a host has stopped the transcription agent, and nobody has asked for it since. */
  isNotetakerStopped?: boolean
  /** Absent until somebody has chosen something. */
  translation?: TranslationChoices
  places: ParticipantRecord[]
  waiting: WaitingRecord[]
  waitingRevision: number
}

export const emptySurface = (): StageSurface => ({
  screenShare: { ...NO_SCREEN_SHARE },
  contractShare: null,
  laserPointer: { ...NO_LASER_POINTER },
  annotation: { shareId: null, strokes: [] },
  whiteboardSession: { roomUUID: null, isOpen: false },
})

/** The stage of a scope; one that nobody has used yet is empty. */
export function stageOf(state: RoomState, scope: string): Stage {
  return (state.stages[scope] ??= { elements: [], revision: 0, ...emptySurface() })
}

/** Whether somebody has left on purpose, instead of losing the connection. */
export const hasSaidGoodbye = ({ awayUntil }: Pick<RoomState, 'awayUntil'>, id: string): boolean =>
  awayUntil[id] === 0

/** The records to which everybody adds who comes. */
export const nobodyYet = () =>
  ({
    identities: {},
    personKeys: {},
    attendance: {},
    owners: {},
    formerIds: {},
    awayUntil: {},
    pages: {},
    signInRenewals: {},
    seats: {},
  }) satisfies Partial<RoomState>

export interface SessionStart {
  sessionId: string
  sittingId: string
  startedAt: number
  sessionName: string
  sessionType: MeetingType
  hostControls?: Partial<HostControls>
  eventId?: string | null
}

export function newRoomState(start: SessionStart): RoomState {
  return {
    sessionId: start.sessionId,
    sittingId: start.sittingId,
    meetingStartedAt: start.startedAt,
    sessionName: start.sessionName,
    sessionType: start.sessionType,
    isLaunchedStream: false,
    webinarLaunchedAt: null,
    webinarEndedAt: null,
    lastWebinarEndedAt: null,
    talkSince: null,
    hostId: null,
    isHostChosen: false,
    cohostIds: [],
    roleAssignments: {},
    shareBlocks: {},
    hostControls: {
      ...DEFAULT_HOST_CONTROLS,
      ...start.hostControls,
      muteAllVersion: 0,
      muteAttendeesVersion: 0,
      forceMuteVersion: 0,
      __policySessionId: start.sessionId,
      __policySessionStartedAt: start.startedAt,
      __policyRevision: 1,
      __waitingRoomPolicyRevision: 1,
    },
    admittedIds: [],
    ...nobodyYet(),
    removals: [],
    eventId: start.eventId || null,
    lockedParticipants: [],
    greenRoomParticipants: [],
    shadowBannedParticipants: [],
    bannedParticipants: [],
    categoryAssignments: {},
    raisedHands: [],
    brbParticipants: [],
    spotlightedParticipants: [],
    activeSceneId: null,
    activeLayout: start.sessionType === 'webinar' ? 'webinar' : 'gallery',
    activeSceneCanvasItems: [],
    activeSceneBackgroundUrl: '',
    stageLayout: {
      layoutId: start.hostControls?.speakerLayout ? 'speaker_top' : null,
      version: 0,
      setByParticipantId: null,
      setAt: null,
    },
    stages: {},
    shareReservations: {},
    messages: [],
    messageCount: 0,
    featuredMessageId: null,
    featuredCommentUpdatedAt: 0,
    recording: {
      isRecording: false,
      recordingMode: null,
      startedAt: null,
      sid: null,
      recordingStatus: null,
      pausedMs: 0,
      pausedAt: null,
    },
    isLiveStreaming: false,
    oxa: false,
    assistant: null,
    wasAssistantInvited: false,
    reactionTotals: { total: 0, boosted: 0 },
    prompter: null,
    breakouts: null,
    places: [],
    waiting: [],
    waitingRevision: 0,
  }
}
