import type { RoomBackground } from '@/components/backgrounds/useRoomBackground'
import type { NativeAudioRoute } from '@/realtime/engine/session/RealtimeSession'
import type { MediaClient } from '@/realtime/media/MediaClient'
import type { NetworkQuality } from '@/realtime/media/statistics'
import type { LocalAudioTrack, LocalVideoTrack } from '@/realtime/media/tracks'
import type { DevicePicker } from '../devices/picker/DevicePicker'

export type SettingsTab = 'general' | 'session' | 'camera' | 'audio' | 'shortcuts' | 'stats'

export interface CameraFacts {
  track: LocalVideoTrack | null | undefined
  /** False is off in the call: the dialog does not open the camera then. */
  isOn?: boolean
  /** The phone's own engine has the camera, so the dialog can neither show nor choose one. */
  isNative?: boolean
  onToggle?: (() => void) | undefined
  background?: RoomBackground
  backgroundStatus?: { pending?: boolean; error?: string }
  canUploadBackground?: boolean
}

export interface MicrophoneFacts {
  track: LocalAudioTrack | null | undefined
  isLive: boolean
  onFixChoppyAudio?: () => void
  isFixingChoppyAudio?: boolean
  /** Why the host's lock allows no change, translated; none while there is no lock. */
  lockedReason?: string | null
  /** From the phone app's own engine. Its level is a number from 0 to 100, or why there is none. */
  nativeRoute?: NativeAudioRoute | null
  onNativeRouteChange?: (kind: string) => Promise<boolean>
  getNativeLevel?: () => number | 'unavailable' | 'muted'
}

export interface ViewFacts {
  hideSelfView: boolean
  onToggleHideSelfView: () => void
  hideNoVideoParticipants: boolean
  onToggleHideNoVideoParticipants: () => void
}

export interface ConnectionFacts {
  client: MediaClient | null | undefined
  /** By media uid. */
  networkQuality?: Readonly<Record<string, Partial<NetworkQuality> | undefined>>
  state: string
}

export interface HostFacts {
  controls: {
    allowGuestScreenShare?: unknown
    transcriptionOff?: unknown
  }
  /** False until the room has said how its switches stand. */
  areControlsLoaded: boolean
  onChange: (changes: { allowGuestScreenShare: boolean } | { transcriptionOff: true }) => unknown
}

/** The settings are no props: the dialog writes them to their store, where others subscribe. */
export interface DeviceSettingsDialogProps {
  isOpen: boolean
  onClose: () => void
  initialTab?: SettingsTab
  picker: DevicePicker
  camera: CameraFacts
  microphone: MicrophoneFacts
  view?: ViewFacts
  connection: ConnectionFacts
  /** Only for those who manage the session. */
  host?: HostFacts | undefined
}
