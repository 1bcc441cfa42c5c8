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
  /** Watches the broadcast, and has no seat in the room. */
  isWebinarViewer: boolean
  /** Has to be brought on stage before they can speak. */
  isAudience: boolean
  isOnStage: boolean
  isBackstage: boolean
  /** This page's person may bring them on or off the stage, and put them in its spotlight. */
  canBeStaged: boolean
  mediaConnectionState: 'connected' | 'connecting' | 'failed'
  networkQuality: NetworkQualityWord
  /** False while they are in another breakout room, or backstage: then nothing tells of their microphone and camera. */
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
