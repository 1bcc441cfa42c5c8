import { createSignal } from '@/lib/live/Live'

export interface CameraChange {
  /** The camera that was asked for and did not open. */
  failedId?: string
  /** The camera that is being sent now. */
  liveId: string
}

/** The session tells the device picker how a switch or a flip of the camera has ended. */
export const cameraChanges = createSignal<[change: CameraChange]>()
