/*
 * Stands in for the browser's media devices in tests. The fake replaces the global navigator, and
 * its list of plugged devices answers both enumeration and getUserMedia. Each successful request
 * records its captures, so a test can ask which are still live. Plugging and unplugging change the
 * list first and then fire devicechange, so listeners that enumerate again see the new state.
 */
import { vi } from 'vitest'
import type { DeviceEntry } from '../deviceEntries'

const deviceOf =
  (kind: MediaDeviceKind) =>
  (deviceId: string, label = deviceId): DeviceEntry => ({
    kind,
    deviceId,
    label,
    groupId: `group-${deviceId}`,
  })

export const microphone = deviceOf('audioinput')
export const camera = deviceOf('videoinput')
export const speaker = deviceOf('audiooutput')

/** A capture as far as pages look at one. */
export class FakeCapture extends EventTarget {
  readyState = 'live'
  enabled = true
  readonly kind: string
  readonly label: string
  readonly deviceId: string

  constructor({ kind, label, deviceId }: DeviceEntry) {
    super()
    this.kind = kind === 'videoinput' ? 'video' : 'audio'
    this.label = label
    this.deviceId = deviceId
  }

  /**
   * Only the state changes; no ended event is dispatched.
   */
  stop = () => void (this.readyState = 'ended')
  getSettings = () => ({ deviceId: this.deviceId })
  /**
   * Empty capabilities make resetCaptureZoom return before it applies constraints.
   */
  getCapabilities = () => ({})
}

/** For tests: a browser with these devices. `failures` names the error with which a device fails to open. */
export function fakeDevices(...plugged: DeviceEntry[]) {
  const captures: FakeCapture[] = []
  const failures = new Map<string, string>()
  const pick = (kind: MediaDeviceKind, wish: boolean | MediaTrackConstraints | undefined) => {
    if (!wish) return []
    // Only the exact form of deviceId is honoured; with any other wish the first plugged device of
    // the kind is taken.
    const exact = wish === true ? undefined : (wish.deviceId as { exact: string } | undefined)?.exact
    const device = plugged.find(
      (entry) => entry.kind === kind && entry.deviceId === (exact ?? entry.deviceId),
    )
    // For example, asking for exact 'b' when only 'a' is plugged gives OverconstrainedError, while
    // true with nothing plugged gives NotFoundError.
    const absence = exact ? 'OverconstrainedError' : 'NotFoundError'
    const failure = device ? failures.get(device.deviceId) : absence
    if (!device || failure) throw Object.assign(new Error(failure), { name: failure })
    return [device]
  }
  const getUserMedia = vi.fn(async ({ video, audio }: MediaStreamConstraints) => {
    // Both picks come before any capture is made, so a failing microphone leaves no camera open.
    const tracks = [...pick('videoinput', video), ...pick('audioinput', audio)].map(
      (entry) => new FakeCapture(entry),
    )
    captures.push(...tracks)
    return { getTracks: () => tracks, getVideoTracks: () => tracks.filter(({ kind }) => kind === 'video') }
  })
  const mediaDevices = Object.assign(new EventTarget(), {
    getUserMedia,
    enumerateDevices: async () => [...plugged],
  })
  const permissions = { query: async () => Object.assign(new EventTarget(), { state: 'granted' }) }
  vi.stubGlobal('navigator', { userAgent: 'Test', mediaDevices, permissions })
  const announce = () => mediaDevices.dispatchEvent(new Event('devicechange'))
  return {
    getUserMedia,
    failures,
    /** The ids of the devices whose light is on. */
    open: () =>
      captures
        .filter(({ readyState }) => readyState === 'live')
        .map(({ deviceId }) => deviceId)
        .toSorted(),
    plug(device: DeviceEntry) {
      plugged.push(device)
      announce()
    },
    unplug(id: string) {
      // Captures already open on the device stay live and remain in open().
      plugged = plugged.filter(({ deviceId }) => deviceId !== id)
      announce()
    },
  }
}
