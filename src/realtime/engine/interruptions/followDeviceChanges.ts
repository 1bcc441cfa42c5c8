/*
 * Reacts to devices being plugged in or out by comparing the new device list with the previous
 * one. Each devicechange event waits out a short pause, fetches the list, and passes it to a
 * microphone check and a camera check. These decide between recovering a lost device, retrying a
 * missing one and leaving things alone. The previous list is shared between events, and shows
 * which inputs are new.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import { type DeviceList, isConcreteId, sortDevices } from '@/realtime/local-media/devices/deviceEntries'
import { getMediaDevices, listDevices } from '@/realtime/local-media/devices/enumerateDevices'
import { getTrackDeviceId, isTrackLive } from '@/realtime/local-media/surfaces/trackTools'
import type { LocalTrack } from '@/realtime/media/tracks'
import { unlockStageAudio } from '@/realtime/playback/stageAudio'
import type { Devices } from '../devices/installDevices'
import { rememberMicrophoneDevice } from '../microphone/microphoneMemory'

/** One headset announces itself several times. */
const DEBOUNCE_MS = 250

/** Some browsers keep the track of an unplugged device "live". A list without ids tells nothing. */
function isGone(track: LocalTrack, listed: DeviceList): boolean {
  // With track 'b', a list of 'a' and 'c' means gone, while 'a' and '' does not, as the entry
  // without an id might be 'b'. An empty list also counts as gone for a concrete id, because
  // every() holds for it.
  const id = getTrackDeviceId(track)
  const isUnlisted = isConcreteId(id) && listed.every(({ deviceId }) => deviceId !== '' && deviceId !== id)
  return !isTrackLive(track) || isUnlisted
}

/** Replaces an unplugged device, and retries a missing one when a device is plugged in. */
export function followDeviceChanges({ engine, microphone, camera }: Devices, signal: AbortSignal): void {
  const changes = createStillWanted(signal)
  // A failed listing becomes null, so it cannot be mistaken for a list without devices.
  const list = () => listDevices().then(sortDevices, () => null)
  // Kept as a promise, so that an event arriving before the first listing is done can wait for it.
  let listedBefore = list()

  async function checkMicrophone(microphones: DeviceList, before: DeviceList, change: AbortSignal) {
    const hasNewInput = microphones.some(
      ({ deviceId }) => !before.some((known) => known.deviceId === deviceId),
    )
    // The microphone may still be reopening after the unplugging a moment ago.
    while (hasNewInput && microphone.isBusy()) if (!(await wait(DEBOUNCE_MS, change))) return
    // Without a new input there is no waiting: whatever keeps the microphone busy is left to
    // finish.
    if (microphone.isBusy()) return
    const { track } = microphone.slot
    if (microphone.silence.isOpen && hasNewInput) {
      microphone.silence.skipPause()
      void microphone.recover({ isSilent: true })
    } else if (microphone.isMissing && microphones.length > 0) {
      // Plugging a microphone in counts as pressing "Retry".
      void microphone.recover({ userInitiated: true })
    } else if (!track) void microphone.reconcile('devicechange')
    else if (isGone(track, microphones)) {
      logger.warn('[Agora] devicechange: active mic device removed - recovering')
      void microphone.recover()
    } else rememberMicrophoneDevice(getTrackDeviceId(track), { deliberate: false })
  }

  function checkCamera(cameras: DeviceList) {
    const { track } = camera.slot
    // A missing camera is turned on as soon as any camera is listed, whether or not it is new.
    if (camera.isMissing && cameras.length > 0) return void camera.turnOn()
    if (track && isGone(track, cameras)) {
      logger.warn('[Agora] devicechange: active camera device removed - recovering')
      void camera.recover()
    } else if (!track && engine.state.get().cameraTrackDied) void camera.recover()
  }

  async function onDeviceChange() {
    // A later event takes over from this one, so a burst leads to one comparison after the last
    // event.
    const change = changes.begin()
    unlockStageAudio()
    if (!(await wait(DEBOUNCE_MS, change))) return
    const [before, now] = await Promise.all([listedBefore, list()])
    // When the listing fails, the previous list stays in place for the next event to compare with.
    if (change.aborted || !now) return
    listedBefore = Promise.resolve(now)
    // If the earlier listing failed, the new list stands in for it, and no input counts as new.
    void checkMicrophone(now.microphones, (before ?? now).microphones, change)
    checkCamera(now.cameras)
  }

  getMediaDevices()?.addEventListener('devicechange', () => void onDeviceChange(), { signal })
}
