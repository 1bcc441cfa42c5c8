import { mergeTabDevices } from '@/realtime/local-media/devices/memory/deviceMemory'

const announce = (name: string, detail: object) => window.dispatchEvent(new CustomEvent(name, { detail }))

/** Tells the device picker which microphone is live. Only the user's own choice is kept for the next capture. */
export function rememberMicrophoneDevice(
  deviceId: string | null,
  { deliberate }: { deliberate: boolean },
): void {
  if (!deviceId) return
  if (deliberate) mergeTabDevices({ microphone: deviceId })
  announce('halvo:microphone-switched', { deviceId, deliberate })
}

/** Tells the device picker that its choice did not open, and which microphone still runs. */
export function noteMicrophoneSwitchFailure(failure: {
  deviceId: string
  liveDeviceId: string | null
}): void {
  announce('halvo:microphone-switch-failed', failure)
}
