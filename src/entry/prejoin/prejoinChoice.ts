import type { OwnerBrand } from '@/lib/branding/ownerBrand'

export const PREJOIN_NAME_MAX_LENGTH = 40

/** One of a host's own rooms, picked on the prejoin screen. */
export interface PickedRoom {
  readonly id: string
  readonly name: string
  /** The key of the live room. */
  readonly channelName: string
  readonly [field: string]: unknown
}

/** The devices of the preview, by the browser's ids; empty where it told none. */
export interface PrejoinDevices {
  camera: string
  cameraLabel: string
  microphone: string
  speaker: string
}

/** What a person decided on the prejoin screen. */
export interface PrejoinChoice {
  name: string
  roomId: string
  selectedRoom: PickedRoom | null
  devices: PrejoinDevices
  isCameraOn: boolean
  isMicOn: boolean
  /** The person moved the microphone's switch, so no default of the room may move it back. */
  micTouched: boolean
}

export interface PreJoinScreenProps {
  /** "meeting", "webinar", "livestream" or "viewer": the screen's name and colors. */
  sessionType: string
  /** Called once. */
  onJoin: (choice: PrejoinChoice) => void
  /** The key of the live room. */
  roomName?: string | null
  roomDisplayName?: string | null
  /** The room's record, for the background that it offers. */
  room?: object | null
  ownerBrand?: OwnerBrand | null
  initialName?: string | null
  /** Where the microphone's switch stands until the person moves it. */
  initialMicOn?: boolean
  /** For those who only watch: no device is opened. */
  isViewerOnly?: boolean
  isSessionLive?: boolean
  isClinicVisit?: boolean
  /** The colleague who sees a patient in this room now. Empty if nobody does. */
  doctorWithPatient?: string
  showRoomIdInput?: boolean
  /** A signed-in host who came without a room picks one of their own. */
  mustPickRoom?: boolean
  canUploadBackground?: boolean
  registrationToken?: string | null
  webinarId?: string | null
  /** Loads the code of what comes next, while the person gets ready. */
  preload?: () => Promise<unknown>
}
