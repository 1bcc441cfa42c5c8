import type { AnnotationPoint } from './strokes'

const LASER_SEND_INTERVAL_MS = 32
/** Where a laser starts. */
export const MIDDLE = { x: 0.5, y: 0.5 }

/** Passes on at most one position in `LASER_SEND_INTERVAL_MS`, and always the last of a burst. */
export function createLaserReporter(send: (report: AnnotationPoint & { visible: boolean }) => void) {
  let last = MIDDLE
  let isPointing = true
  let sentAt = Number.NEGATIVE_INFINITY
  let delayed: ReturnType<typeof setTimeout> | undefined
  const cancel = () => {
    clearTimeout(delayed)
    delayed = undefined
  }
  const report = (visible: boolean) => {
    cancel()
    isPointing = visible
    sentAt = performance.now()
    send({ ...last, visible })
  }
  return {
    cancel,
    hide: () => isPointing && report(false),
    point(at: AnnotationPoint, isUrgent: boolean) {
      last = at
      isPointing = true
      const restMs = sentAt + LASER_SEND_INTERVAL_MS - performance.now()
      if (isUrgent || restMs <= 0) report(true)
      else delayed ??= setTimeout(() => report(true), restMs)
    },
  }
}
