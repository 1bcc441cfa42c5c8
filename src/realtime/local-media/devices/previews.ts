import { withDeadline } from '@/lib/async/withDeadline'
import type { CaptureKind } from '../publishing/boundedCapture'

/** A preview cannot close while the browser asks for permission, so the session waits no longer. */
const LETS_GO_WITHIN_MS = 3_000

interface Preview {
  start: () => void
  /** Settles when the device is free, also after a capture that was under way. */
  stop: () => Promise<unknown> | undefined
}

const previews = { camera: new Set<Preview>(), microphone: new Set<Preview>() }
/** How often the session is opening the device at this moment. */
const takers = { camera: 0, microphone: 0 }

/**
 * Lets a screen open a device for itself, except while the session opens it. `open` closes the
 * device when its signal aborts, and is called again afterwards. Returns the function that ends the
 * preview.
 */
export function runPreview(kind: CaptureKind, open: (signal: AbortSignal) => Promise<unknown>): () => void {
  let run = new AbortController()
  let opening: Promise<unknown> | undefined
  const preview: Preview = {
    start() {
      run = new AbortController()
      opening = open(run.signal)
    },
    stop() {
      run.abort()
      return opening
    },
  }
  previews[kind].add(preview)
  if (takers[kind] === 0) preview.start()
  return () => {
    previews[kind].delete(preview)
    void preview.stop()
  }
}

/**
 * Frees a device for the session: phones open it only once, and elsewhere a second capture gets the
 * first one's processing. Returns the function that lets previews go on.
 */
export async function releasePreviews(kind: CaptureKind): Promise<() => void> {
  takers[kind] += 1
  const stopped = [...previews[kind]].map(async (preview) => preview.stop())
  if (stopped.length > 0) await withDeadline(Promise.allSettled(stopped), LETS_GO_WITHIN_MS)
  return () => {
    takers[kind] -= 1
    if (takers[kind] === 0) for (const preview of previews[kind]) preview.start()
  }
}
