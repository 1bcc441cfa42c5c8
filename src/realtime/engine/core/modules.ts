import type { MediaClient } from '@/realtime/media/MediaClient'
import type { LocalAudioTrack, LocalTrack, LocalVideoTrack } from '@/realtime/media/tracks'
import type { CameraActions, MicrophoneActions, ScreenShareActions } from '../session/RealtimeSession'

/* What joining, recovering and leaving ask of the modules that own the devices. */

/** What microphone and camera have in common for a join. */
export interface DeviceModule<Track extends LocalTrack> {
  /** Whether the user wants the device on. */
  isWanted(): boolean
  /** Takes a wish and shows it, without touching the device: the prejoin's choice, or the one saved for a rejoin. */
  setWish(isOn: boolean): void
  /** Opens the preferred device once, with the current settings. Null when it was cancelled; throws the capture's error. */
  captureForJoin(label: string, isStillWanted: () => boolean): Promise<Track | null>
  /** Tells the user that the last try failed: the permission mark, or a toast unless the device is simply missing. */
  reportJoinFailure(error: unknown): void
  /** The track is now in `engine.tracks`: watch it and remember its device. */
  watch(track: Track): void
  /** Closes a track with its effects and watchers, empties its place in `engine.tracks` and `suspectTracks`. Leaves the wish. */
  close(track: Track): void
  /** The join has published; show the device as it really is and commit the capture. */
  settleJoin(track: Track | null): void | Promise<void>
  /** A toggle, switch or recovery runs; the engine keeps its hands off the track. */
  isBusy(): boolean
}

export interface MicrophoneModule extends DeviceModule<LocalAudioTrack> {
  readonly actions: MicrophoneActions
  /** Wanted on now, or to come back on after an interruption. */
  isWantedOrOwed(): boolean
  /** Begins an acquisition. The answer says, after each wait, whether it is still allowed and current. */
  beginAcquisition(): () => boolean
  canStartAcquisition(): boolean
  /** A phone call or the like holds the microphone. */
  isInterruptionActive(): boolean
  /** The join could not open the microphone; open it when the interruption has ended. */
  oweAfterInterruption(): void
  /** The join lock is free again. */
  wakeParkedAcquisition(): void
  /** Starts noise suppression on a fresh capture, as the settings ask. */
  applyProcessing(track: LocalAudioTrack): Promise<void>
  /** The capture has ended. */
  recover(options?: { userInitiated?: boolean }): unknown
  /** Starts a held-back switch or settings change; true when one now runs. */
  runDeferredWork(): boolean
  /** There is no track: starts a recovery if the microphone should be on and a retry is due; true when it did. */
  recoverIfMissing(): boolean
  /** Applies a mute or unmute that had to wait. */
  applyPendingMute(): Promise<void>
}

export interface CameraModule extends DeviceModule<LocalVideoTrack> {
  readonly actions: CameraActions
  /** Applies the phone's limits to a fresh capture; throws an error that `isMobileCameraPolicyError` knows. */
  applyPolicy(track: LocalVideoTrack): Promise<void>
  /** Turns the wish off and tells the user "Camera paused to protect your device". */
  pauseToProtectDevice(): void
  /** The capture has ended. */
  recover(): unknown
  /** There is no track: starts a recovery if one is owed and due (at most every 30 s); true when it did. */
  recoverIfOwed(): boolean
  /** A publish of this track was confirmed. */
  noteAdopted(track: LocalTrack): void
  /** The network could not send this track. True when a running switch takes care of it. */
  claimSendFailure(track: LocalVideoTrack, hasEnded: boolean): boolean
}

export interface ScreenShareModule {
  readonly actions: ScreenShareActions
  /** The uid of the own share, also while it is only reserved. */
  ownUid(): string | null
  sound(): {
    track: LocalAudioTrack | null
    client: MediaClient | null
    suspectTracks: ReadonlySet<LocalTrack>
  }
}
