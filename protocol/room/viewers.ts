import type { RosterMessage } from './events'
import type {
  ChatRecord,
  MeetingSnapshot,
  RaisedHand,
  RecordingState,
  StageElement,
  StageSurface,
} from './records'

/** What the Viewer and the room say to each other. Attendees watch from seats of their own, outside the room's list of people. */

/** Begins the id by which a room knows an attendee. */
export const VIEWER_ID_PREFIX = 'wv:'

export const isViewerId = (id: string): boolean => id.startsWith(VIEWER_ID_PREFIX)

/** What an attendee may see of a room. Each part is sent when it changes. */
export interface ViewerState {
  polls: StageElement[]
  /** Everything on stage but the polls. */
  elements: StageElement[]
  brandKit: Record<string, unknown> | null
  raisedHands: RaisedHand[]
  spotlight: Pick<MeetingSnapshot, 'spotlightedParticipants'>
  /** Those who may be seen on stage. */
  people: Pick<RosterMessage, 'participants' | 'hostId' | 'hostAgoraUid' | 'cohostIds'>
  session: { name: string; isChatDisabled: boolean; takesQuestions: boolean } & Pick<
    RecordingState,
    'isRecording' | 'recordingStatus'
  >
}

export interface ViewerJoinPayload {
  meetingId: string
  viewerSessionId: string
  admissionToken: string | null
  admissionGrant: string | null
  authToken: string | null
  name: string
  agoraUid: string | number
}

type Scene = Pick<
  MeetingSnapshot,
  'activeSceneId' | 'activeLayout' | 'activeSceneCanvasItems' | 'activeSceneBackgroundUrl'
>

export interface ViewerJoinAck {
  ok: boolean
  reason?: string
  viewerType?: 'meeting' | 'webinar'
  /** The attendee's id in the room: their own messages carry it. */
  participantId?: string
  sessionId?: string
  sessionType?: MeetingSnapshot['sessionType']
  isLaunchedStream?: boolean
  webinarLaunchedAt?: number | null
  canModerateChat?: boolean
  oxa?: boolean
  stageLayout?: MeetingSnapshot['stageLayout']
  featuredComment?: ChatRecord | null
  featuredCommentUpdatedAt?: number
  viewerState?: ViewerState
  scene?: Scene
  surface?: StageSurface
}

/** What only the Viewer sends. */
export type ViewerClientEvents = {
  'meeting-state:viewer-join': (payload: ViewerJoinPayload, answer: (ack: ViewerJoinAck) => void) => void
  'viewer:seat-renewed': (payload: { meetingId: string; admissionGrant: string }) => void
  'viewer:leave': () => void
}

/** What only the Viewer hears. */
export type ViewerNotices = {
  'meeting-state:viewer-state': (changed: Partial<ViewerState>) => void
  /** Everybody must leave except people with these media uids. */
  'meeting-state:selective-kick': (notice: { excludeUids?: (string | number)[] }) => void
  'viewer:seat-revoked': (notice: { reason?: string }) => void
  /**
   * The broadcast has started or ended. The Viewer must ask for admission again to learn where to
   * watch.
   */
  'viewer:source-changed': () => void
}
