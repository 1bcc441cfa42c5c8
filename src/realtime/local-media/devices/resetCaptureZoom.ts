import { wait } from '@/lib/async/wait'

const ZOOM_RESET_TIMEOUT_MS = 3000

/** A fresh capture keeps the zoom and torch of the app before. A camera that does not obey is used as it is. */
export async function resetCaptureZoom(track: MediaStreamTrack | null | undefined): Promise<void> {
  try {
    const { zoom, torch } = (track?.getCapabilities() ?? {}) as { zoom?: unknown; torch?: unknown }
    if (!track || (!zoom && !torch)) return
    const reset = {
      ...(zoom ? { zoom: 1 } : {}),
      ...(torch ? { torch: false } : {}),
    } as MediaTrackConstraintSet
    await Promise.race([
      track.applyConstraints({ ...track.getConstraints(), advanced: [reset] }),
      wait(ZOOM_RESET_TIMEOUT_MS),
    ])
  } catch {
    // Not every browser tells what a camera can do.
  }
}
