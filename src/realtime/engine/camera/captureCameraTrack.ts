import { untilAborted } from '@/lib/async/withDeadline'
import { isMobileRuntime } from '@/lib/platform/device'
import {
  adoptPrejoinCameraTrack,
  type CameraRequest,
  closeCameraTrack,
  createCameraTrack,
} from '@/realtime/local-media/camera/createCameraTrack'
import { isConcreteId, sortDevices } from '@/realtime/local-media/devices/deviceEntries'
import { listDevices } from '@/realtime/local-media/devices/enumerateDevices'
import { readTabDevices } from '@/realtime/local-media/devices/memory/deviceMemory'
import { releasePreviews } from '@/realtime/local-media/devices/previews'
import { startCaptureWithTimeout } from '@/realtime/local-media/publishing/boundedCapture'
import { installOfferRewriteHook } from '@/realtime/local-media/publishing/installOfferRewriteHook'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import type { LocalVideoTrack } from '@/realtime/media/tracks'

export interface OpenedCamera {
  track: LocalVideoTrack
  /** The wanted camera is gone, and this is another one. */
  usedFallback: boolean
}

/** The camera's id in the browser's present list. A reload can change ids, so its label counts. */
export async function findCameraId(deviceId: string): Promise<string | null> {
  const { cameras } = sortDevices(await listDevices().catch(() => []))
  if (cameras.some((camera) => camera.deviceId === deviceId)) return deviceId
  const { camera: preferredId, cameraLabel } = readTabDevices()
  const named =
    deviceId === preferredId && cameraLabel ? cameras.filter(({ label }) => label === cameraLabel) : []
  return named.length === 1 ? (named[0]?.deviceId ?? null) : null
}

/** Takes the prejoin screen's camera over, or opens one. An abort closes what was opened. */
export async function captureCameraTrack(media: MediaEngine, wish: CameraRequest): Promise<OpenedCamera> {
  const request = { ...wish, deviceId: isConcreteId(wish.deviceId) ? wish.deviceId : null }
  if (isMobileRuntime()) installOfferRewriteHook()
  const adopted = await adoptPrejoinCameraTrack(media, request)
  if (adopted) return { track: adopted, usedFallback: false }

  // A phone opens one camera at a time.
  const resumePreviews = isMobileRuntime() ? await releasePreviews('camera') : null
  let usedFallback = false
  const start = async () => {
    const deviceId = request.deviceId && ((await findCameraId(request.deviceId)) ?? request.deviceId)
    return createCameraTrack(media, { ...request, deviceId }, () => (usedFallback = true))
  }
  try {
    const opening = startCaptureWithTimeout(['camera'], start, closeCameraTrack)
    const track = await untilAborted(opening, request.signal, closeCameraTrack)
    return { track, usedFallback }
  } finally {
    resumePreviews?.()
  }
}
