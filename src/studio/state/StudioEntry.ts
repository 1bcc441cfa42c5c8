import type { PermissionRole } from '@protocol/roles'
import type { LoaderBrand } from '@/components/loading/loaderBrand'
import type { OwnerBrand } from '@/lib/branding/ownerBrand'
import type { User } from '@/lib/session/user'
import type { EventLike } from '@/public/model/eventFields'

/** What the media network's web recorder is handed in the page's address. */
export interface RecorderValues {
  uid: string
  token: string
  channel: string
  appId: string
  readyToken: string
  layout: string
  keepsAlive: boolean
  mutesNotificationSounds: boolean
}

/** A room as its lookup describes it. */
export interface StudioRoom {
  /** The key of the live room. */
  key: string
  /** The id of the room's record. */
  documentId: string
  name: string
  /** "room", or "visit" and "sales" in a clinic. */
  kind: string
  /** What the account is in this room; null for everybody without a standing of their own. */
  standing: PermissionRole | null
  requiresPassword: boolean
  /** The record as it came, for settings that only one feature reads. */
  record: Readonly<Record<string, unknown>>
}

/** Who entered which room, and how. The gate settles it before the page stands. */
export interface StudioEntry {
  room: StudioRoom
  /** The room as the address names it. */
  requestedRoom: string
  /** The query of the address that the person came by. */
  search: string
  sessionType: string
  sessionName: string
  /** The scheduled meeting or webinar that the page belongs to; empty when there is none. */
  webinarId: string
  /** The id of the meeting in a guest's link; empty for a room's own and for older ones. */
  invitedTo: string
  /** The next planned meeting in the room, for people who come early; null if there is none. */
  planned: EventLike
  registrationToken: string
  /** They came by a speaker's link, which leads onto the stage, or wait for the host of an event that they co-host. */
  isSpeaker: boolean
  isVisitRoom: boolean
  /** The person is a clinic specialist who came by a doctor's request. */
  isSpecialist: boolean
  ownerBrand: OwnerBrand
  loaderBrand: LoaderBrand

  participantId: string
  mediaUid: number
  name: string
  email: string
  /** Null for guests, also for one who is signed in but enters as a guest. */
  user: User | null
  /** How often the page has made a new participant id, because the room knew the last one already. */
  identityEpoch: number

  isCameraOn: boolean
  isMicOn: boolean
  /** The person pressed Join on this page, as opposed to a reload that leads straight back in. */
  isExplicit: boolean
  /** The person was here when the host ended the last meeting. */
  returnsAfterHostEnd: boolean
  /** Null unless the web recorder drives the page. */
  recorder: RecorderValues | null
}

/** What the page can ask of the gate that opened it. Each of these functions closes the page. */
export interface StudioGate {
  onWaitingRoomRequired: () => void
  onRoomPasswordRequired: () => void
  onRoomDeleted: () => void
  renewIdentity: () => void
  /** The room has given this person another media uid than the one they asked for. */
  adoptMediaUid: (uid: number) => void
  /** Moves to an address of this application or of another site. */
  navigate: (address: string) => void | Promise<void>
}
