import { createSignal } from '@/lib/live/Live'

export interface CameraChange {
  /** The camera that was asked for and did not open. */
  failedId?: string
  /** The camera that is being sent now. */
  liveId: string
  /** The wanted camera is gone, and this one is sent until it is back. */
  isStandIn?: boolean
}

/** The session tells the device picker how a switch or a flip of the camera has ended. */
export const cameraChanges = createSignal<[change: CameraChange]>()
