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
