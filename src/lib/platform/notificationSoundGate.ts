/** Whether notification sounds are silent on the whole page, as some people want for recordings. */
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
      // The other listeners must hear of the change all the same.
    }
  }
}

/** Tells of every change; returns the function that ends it. */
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

/**
 * Whether notification sounds must be silent. The recorder's page has its own setting; for people
 * it counts only during a recording.
 */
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
