/*
 * Keeps the page's gate for notification sounds in step with the recording. Three stores feed it,
 * the room, the page's recording state and the user's settings, and a change in them computes the
 * gate anew.
 */
import { computeNotificationSoundGate, setNotificationSoundGate } from '@/lib/platform/notificationSoundGate'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import type { Studio } from '../../state/Studio'
import { watchAll } from '../../state/watch'
import { recordingOf } from './recordingState'

/** Silences chimes while the room is recorded, for those who asked for that: their microphone would pick them up. */
export function muteSoundsWhileRecording(studio: Studio, signal: AbortSignal): void {
  const recording = recordingOf(studio)
  // A start counts from the moment it is asked for, and also while its outcome is uncertain.
  const read = () => ({
    isRecording: studio.room.get().recording.isRecording,
    isStartingRecording: recording.get().start !== null,
    userPreference: studioSettings.get().muteNotificationSoundsWhileRecording,
  })
  const apply = (facts: ReturnType<typeof read>) =>
    setNotificationSoundGate(computeNotificationSoundGate(facts))
  watchAll([studio.room, recording, studioSettings], read, apply, signal)
  // Resets the gate at the end, so that its last value doesn't outlast the studio.
  signal.addEventListener('abort', () => setNotificationSoundGate(false))
}
