import { wait } from '@/lib/async/wait'
import { isPermissionDeniedError } from '@/realtime/media/mediaErrors'
import { isConcreteDevice, micSourceDeviceId, type DeviceList } from './deviceEntries'

const DEVICE_PROBE_TIMEOUT_MS = 8000

interface Kinds {
  audio: boolean
  video: boolean
}

/** Insecure pages and some in-app browsers have none, whatever the types promise. */
export const getMediaDevices = (): MediaDevices | undefined => globalThis.navigator?.mediaDevices

/** The browser's devices; none where it cannot list them. */
export const listDevices = async (): Promise<DeviceList> =>
  (await getMediaDevices()?.enumerateDevices()) ?? []

export function stopTracks(stream: MediaStream | null | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

/** Opens the devices for a moment, so that the browser asks for them and tells their names. A refusal ends it. */
async function primeMediaPermissions({ audio, video }: Kinds): Promise<void> {
  const attempts = [audio && video && { audio, video }, audio && { audio }, video && { video }]
  for (const attempt of attempts) {
    if (!attempt) continue
    try {
      stopTracks(await getMediaDevices()?.getUserMedia(attempt))
      if ('audio' in attempt && 'video' in attempt) return
    } catch (error) {
      if (isPermissionDeniedError(error)) return
    }
  }
}

const runningProbes = new Map<string, Promise<unknown>>()

function probePermissions(kinds: Kinds): Promise<unknown> {
  const key = `${kinds.audio}+${kinds.video}`
  const probe =
    runningProbes.get(key) ??
    Promise.race([primeMediaPermissions(kinds), wait(DEVICE_PROBE_TIMEOUT_MS)]).finally(() =>
      runningProbes.delete(key),
    )
  runningProbes.set(key, probe)
  return probe
}

/** Lists the devices, and first asks for permission when the browser hides the names of all wanted kinds. */
export async function enumerateDevicesWithProbe(
  kinds: Kinds = { audio: true, video: true },
  { probe = true } = {},
): Promise<DeviceList> {
  const devices = await listDevices()
  const hasNames = devices.some(
    ({ kind, label }) =>
      label && ((kind === 'audioinput' && kinds.audio) || (kind === 'videoinput' && kinds.video)),
  )
  if (!probe || hasNames) return devices
  await probePermissions(kinds)
  return listDevices()
}

/** Remembers which microphones were plugged in while the page was open. */
export class InputArrivals {
  readonly connectedThisSession = new Set<string>()
  #previousIds: readonly string[] | null = null

  note(microphones: DeviceList): void {
    const ids = microphones.filter(isConcreteDevice).map(micSourceDeviceId)
    for (const id of ids) if (this.#previousIds?.includes(id) === false) this.connectedThisSession.add(id)
    // Without permission the browser tells no ids. Microphones that appear with the permission are
    // not new.
    if (this.#previousIds || ids.length > 0) this.#previousIds = ids
  }
}
