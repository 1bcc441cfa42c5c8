/*
 * Turns a stream of measurements into a steady aspect for rendering. The dwell state lives in a
 * ref, so successive calls build on each other without waiting for a render, and each call copies
 * the results into React state. While a turn or a first picture is pending, a timer feeds the same
 * measurement in again.
 */
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import {
  aspectOrientation,
  INITIAL_SOURCE_ASPECT_STATE,
  nextSourceAspectState,
  remainingDwellMs,
} from './sourceAspect'

const TIMER_SLACK_MS = 10

/** Keeps the aspect of a surface's picture steady while measurements of it come in. */
export function useSourceAspectCommit({ containerAspectRatio }: { containerAspectRatio: number | null }) {
  const [sourceAspectRatio, setSourceAspectRatio] = useState<number | null>(null)
  const [rawSourceAspectRatio, setRawSourceAspectRatio] = useState<number | null>(null)
  const state = useRef(INITIAL_SOURCE_ASPECT_STATE)
  // Read through a ref so that commitSourceAspect keeps its identity when the box changes size.
  const container = useRef(containerAspectRatio)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  useLayoutEffect(() => {
    container.current = containerAspectRatio
  }, [containerAspectRatio])
  useEffect(() => () => clearTimeout(timer.current), [])

  const commitSourceAspect = useCallback(function commit(observed: number | null) {
    // Returns before the timer is touched, so an unreadable size does not cancel a pending turn.
    if (aspectOrientation(observed) === 'unknown') return
    const now = Date.now()
    state.current = nextSourceAspectState(state.current, {
      observed,
      containerAspectRatio: container.current,
      now,
    })
    setRawSourceAspectRatio(observed)
    setSourceAspectRatio(state.current.committed)
    clearTimeout(timer.current)
    // A picture that has turned is not measured again by itself.
    const leftMs = remainingDwellMs(state.current, now)
    if (leftMs !== null) timer.current = setTimeout(() => commit(observed), leftMs + TIMER_SLACK_MS)
  }, [])

  const hasCommittedSourceAspect = sourceAspectRatio !== null
  return { sourceAspectRatio, rawSourceAspectRatio, hasCommittedSourceAspect, commitSourceAspect }
}
