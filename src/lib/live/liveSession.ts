import { createSignal } from './Live'
import { isRecorderMode } from './recorderMode'

const markers = new Set<symbol>()
const changed = createSignal()

/** Says that a live session runs on this page, until the function that it returns is called. */
export function markLiveSession(): () => void {
  const marker = Symbol('live session')
  markers.add(marker)
  if (markers.size === 1) changed.emit()
  return () => {
    if (markers.delete(marker) && markers.size === 0) changed.emit()
  }
}

/** Whether somebody is live on this page: then nothing may reload it, leave it or end its session. */
export const isLiveSessionPage = (): boolean => markers.size > 0 || isRecorderMode()

/** Tells of every change of `isLiveSessionPage`; returns the function that ends it. */
export const subscribeLiveSession = changed.subscribe
