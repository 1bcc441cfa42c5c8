import { recordKind } from '../../ground/storage/records'

/** The switches of a room with their default values. */
export const ROOM_SWITCHES = {
  isActive: true,
  waitingRoomEnabled: false,
  requirePassword: false,
  requireRegistration: false,
  privacyMode: false,
  allowChat: true,
  allowScreenSharing: true,
  allowReactions: true,
  allowRaiseHand: true,
  allowRecording: true,
  autoRecordWebinar: false,
  guestCanUnmute: true,
  muteParticipantsOnEntry: false,
  exitUrlEnabled: false,
  customButtonEnabled: false,
  waitingRoomTextEnabled: false,
  customBackgroundEnabled: false,
}

/** The texts of a room, with the most characters that each may have. */
export const ROOM_TEXTS = {
  description: 500,
  defaultTemplateId: 64,
  defaultBrandKitId: 64,
  exitUrl: 2048,
  customButtonText: 100,
  customButtonUrl: 2048,
  waitingRoomTitle: 200,
  waitingRoomMessage: 1000,
  waitingRoomSubText: 500,
  meetingBackgroundType: 40,
  meetingBackgroundSolid: 40,
  meetingBackgroundImage: 2048,
}

export interface Room
  extends Partial<typeof ROOM_SWITCHES>, Partial<Record<keyof typeof ROOM_TEXTS, string>> {
  name: string
  /** The first path segment that leads into the room; empty for a studio room. */
  roomPermalink: string
  /** Made by a quick launch and reached by its id alone. Pages know it as an event folder. */
  isStudioRoom?: true
  kind?: string
  sessionType?: string
  passwordHash?: string | null
  autoAdmitRegistered?: boolean
  createdBy?: string
  /** Accounts that help to run this room without a place in the team. */
  coHostIds?: string[]
  /** Invited addresses. Their owners become co-hosts when they open the room signed in. */
  coHostInvites?: string[]
  /** The addresses of people who run this room now because they are co-hosts of a session in it. */
  sessionCoHosts?: string[]
  /** When these are looked at again, in milliseconds. */
  coHostsSettleAt?: number
  /** The last change by a person; the record's own time also moves with each session. */
  editedAt?: string
  lastLaunchedAt?: string
  launchCount?: number
  participantCount?: number
}

export const ROOMS = recordKind<Room>('room', [
  'roomPermalink',
  'name',
  'coHostIds',
  'coHostInvites',
  'sessionCoHosts',
])
