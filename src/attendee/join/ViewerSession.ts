import type { LiveRecord } from '@/lib/live/Live'
import type { MediaToken } from '@/realtime/room/credentials/tokens/MediaTokenResult'
import type { ViewerIdentity } from '../identity/viewerCredentials'
import type { WaitReason } from './admission'

/** One attendee at one room. */
export interface Attendee extends ViewerIdentity {
  /** The room as the address names it. */
  roomInput: string
  registrationToken: string
  name: string
  mediaUid: number
  isWebinar: boolean
  /** A webinar that its pages call a live stream. */
  isLiveStream?: boolean
  /** The looked-up room's record id and name. */
  meetingId: string
  eventName: string
}

interface Refused {
  is: 'refused'
  screen: string
  message?: string
  emailsEnabled?: unknown
  /** The webinar that has the room, for an address that names none. */
  webinarId?: string
}

/** What stands between an attendee and the session; each one is a screen. */
export type Obstacle =
  | { is: 'waiting'; reason: WaitReason | 'room-busy' | 'reconnecting' }
  | { is: 'password' | 'sign-in' }
  /** A meeting's lobby. */
  | { is: 'waiting-room' }
  | Refused

export interface ViewerSessionState {
  /** Null until a webinar has given a seat. `heartbeats` counts the answers that have confirmed it. */
  seat: { playbackUrl: string | null; heartbeats: number } | null
  mediaToken: MediaToken | null
  tokenWait: 'busy' | 'retrying' | null
  obstacle: Obstacle | null
  isLeaving: boolean
}

/** What the loops of a session share. */
export interface ViewerSession {
  readonly attendee: Attendee
  readonly state: LiveRecord<ViewerSessionState>
  /** Ends with the session. */
  readonly signal: AbortSignal
  /** Whether this page has had a seat, even if it has lost it since. */
  readonly wasAdmitted: () => boolean
  /** Ends the session on another page. */
  readonly goTo: (address: string, options?: { replace: boolean }) => void
  /** Ends the session on the exit page. */
  readonly leave: (reason: string) => Promise<void>
  /** Begins the session anew under another viewer session id; false when that was tried already. */
  readonly renewIdentity: () => boolean
}
