export interface CameraPreviewHolder {
  /** Lets go of the camera; settles when a capture that was under way has ended, too. */
  release: () => Promise<unknown> | void
  resume: () => void
}

const holders = new Set<CameraPreviewHolder>()

/** Makes a preview known that opens the camera by itself. Answers the function that takes it back. */
export function registerCameraPreviewHolder(holder: CameraPreviewHolder): () => void {
  holders.add(holder)
  return () => void holders.delete(holder)
}

/** Frees the camera for the session, as phones open it only once. Answers the function that lets previews go on. */
export async function releaseCameraPreviews(): Promise<() => void> {
  const released = [...holders]
  await Promise.allSettled(released.map(async (holder) => holder.release()))
  return () => {
    for (const holder of released) if (holders.has(holder)) holder.resume()
  }
}
