/**
 * One switch for the whole page that silences notification sounds while a recording runs, for those who asked for it.
 */
let isGateOn = false
const listeners = new Set<(isOn: boolean) => void>()

export const getNotificationSoundGate = (): boolean => isGateOn

export function setNotificationSoundGate(value: unknown): void {
  const isOn = Boolean(value)
  if (isOn === isGateOn) return
  isGateOn = isOn
  for (const listener of listeners) {
    try {
      listener(isOn)
    } catch {
      // One broken listener must not keep the others noisy.
    }
  }
}

/** Tells of every change; gives back the function that ends it. */
export function subscribeNotificationSoundGate(listener: (isOn: boolean) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export interface SoundGateFacts {
  isRecorderMode?: boolean
  recorderPreference?: boolean
  isRecording?: boolean
  isStartingRecording?: boolean
  /** The start was asked for and nobody knows yet whether it worked. */
  isRecordingStartUncertain?: boolean
  userPreference?: boolean
}

/** Whether notification sounds must be silent: the recorder has a wish of its own, people have theirs. */
export function computeNotificationSoundGate({
  isRecorderMode = false,
  recorderPreference = false,
  isRecording = false,
  isStartingRecording = false,
  isRecordingStartUncertain = false,
  userPreference = false,
}: SoundGateFacts): boolean {
  if (isRecorderMode) return recorderPreference
  return userPreference && (isRecording || isStartingRecording || isRecordingStartUncertain)
}

/** Whether one sound is muted: by its own setting, or by the gate when the gate concerns it. */
export function isNotificationSoundMuted({
  baseMuted = false,
  gateMuted = false,
  gateEligible = false,
}): boolean {
  return baseMuted || (gateEligible && gateMuted)
}
