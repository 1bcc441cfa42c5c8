import type { PermissionRole } from '@protocol/roles'

export type NetworkQualityWord = 'good' | 'fair' | 'poor' | 'connecting'

/** One person as every part of the people panel sees them. An unchanged row stays the same object. */
export interface PeopleListRow {
  /** The participant id; "wv:" and the session's id for somebody who only watches the broadcast. */
  id: string
  agoraUid: string
  name: string
  email: string
  avatar: string | null
  role: PermissionRole
  isLocal: boolean
  /** Watches the broadcast, and is not in the room itself. */
  isWebinarViewer: boolean
  /** Has to be brought on stage before they can speak. */
  isAudience: boolean
  isOnStage: boolean
  isBackstage: boolean
  /** The user of this page may bring them on or off the stage, and spotlight them. */
  canBeStaged: boolean
  mediaConnectionState: 'connected' | 'connecting' | 'failed'
  networkQuality: NetworkQualityWord
  /** False in another breakout room or backstage: this page doesn't hear of their devices then. */
  areDevicesKnown: boolean
  isMuted: boolean
  isCameraOn: boolean
  isSpeaking: boolean
  /** How loud this page plays the person, in percent. */
  volume: number
  /** The id under which their hand is raised; null while it is down. */
  raisedHandParticipantId: string | null
  handRaisedAt: number | null
  isBRB: boolean
  category: string | null
  /** The name of their breakout room. */
  breakoutRoom: string | null
  controlsLocked: boolean
  isShadowBanned: boolean
  isSpotlighted: boolean
  unmuteRequested: boolean
}

/** Somebody who watches the broadcast without joining the media channel. */
export interface WebinarViewerEntry {
  sessionId?: string
  viewerSessionId?: string
  name?: string
  email?: string
}
