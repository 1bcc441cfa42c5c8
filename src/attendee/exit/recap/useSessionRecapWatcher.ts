import { useEffect, useRef, useState } from 'react'
import {
  LOADING_RECAP,
  RECAP_WAIT_MS,
  RecapWatcher,
  type RecapRun,
  type SessionRecapState,
} from './RecapWatcher'

export interface RecapWatch extends RecapRun {
  /** The answer depends on who asks, so nothing is asked before the sign-in state has settled. */
  authReady: boolean
  viewerId: string
  enabled?: boolean
  waitMs?: number
}

/** The numbers of one run of a room, as far as they are known. */
export function useSessionRecapWatcher(watch: RecapWatch): SessionRecapState {
  const {
    roomKey,
    sessionId,
    runStartMs,
    authReady,
    viewerId,
    enabled = true,
    waitMs = RECAP_WAIT_MS,
  } = watch
  const key = JSON.stringify([roomKey, sessionId, runStartMs, viewerId, waitMs, enabled])
  const [known, setKnown] = useState<{ key: string; state: SessionRecapState } | null>(null)
  const running = useRef<RecapWatcher | null>(null)

  useEffect(() => {
    if (!enabled) return
    const watcher = (running.current = new RecapWatcher({ roomKey, sessionId, runStartMs }, waitMs))
    watcher.state.subscribe(() => setKnown({ key, state: watcher.state.get() }))
    return () => watcher.stop()
  }, [key, roomKey, sessionId, runStartMs, waitMs, enabled])

  useEffect(() => {
    if (authReady) running.current?.start()
  }, [key, authReady])

  return known?.key === key ? known.state : LOADING_RECAP
}
