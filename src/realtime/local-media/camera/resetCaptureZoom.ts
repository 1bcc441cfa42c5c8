import { withDeadline } from '@/lib/async/withDeadline'
import { logMediaTrace } from '../surfaces/mediaTrace'

const ZOOM_RESET_TIMEOUT_MS = 3_000

/** Undoes the zoom and torch that the camera's last user left. Never fails and never hangs. */
export async function resetCaptureZoom(capture: MediaStreamTrack, label = 'zoom-reset'): Promise<void> {
  try {
    const capabilities: MediaTrackCapabilities & { zoom?: unknown; torch?: unknown } =
      capture.getCapabilities()
    const advanced = [
      ...(capabilities.zoom ? [{ zoom: 1 }] : []),
      ...(capabilities.torch === true ? [{ torch: false }] : []),
    ] as MediaTrackConstraintSet[]
    if (advanced.length === 0) return
    // New constraints replace the old ones, which hold the picture's size.
    await withDeadline(
      capture.applyConstraints({ ...capture.getConstraints(), advanced }),
      ZOOM_RESET_TIMEOUT_MS,
    )
    logMediaTrace(`${label}-applied`, { advanced, capabilities })
  } catch (error) {
    logMediaTrace(`${label}-failed`, { error })
  }
}
