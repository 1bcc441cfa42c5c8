/*
 * Keeps a short log of presses and their outcomes. `showPress` puts an entry on top at once and
 * replaces it when the promise resolves.
 */
import { useCallback, useState } from 'react'

interface Outcome {
  ok?: boolean
  error?: string
  reason?: string
  uncertain?: boolean
  superseded?: boolean
}

export interface LoggedPress {
  id: number
  what: string
  result: string
  isDone: boolean
  tookMs: number | null
}

export type ShowPress = (what: string, outcome: Promise<Outcome | undefined>) => void

/**
 * Older presses fall off the end; an answer for one of them finds no matching id and changes
 * nothing.
 */
const MOST = 30

/**
 * The first match wins, so `ok` hides the other fields. `||` also skips an empty `error` and goes
 * on to `reason`.
 */
function describe(outcome: Outcome | undefined): string {
  if (outcome?.ok) return 'done'
  if (outcome?.superseded) return 'replaced'
  if (outcome?.uncertain) return 'nobody knows'
  return outcome?.error || outcome?.reason || 'not confirmed'
}

/** What was pressed, and what the room said to it. */
export function usePressLog(): [readonly LoggedPress[], ShowPress] {
  const [presses, setPresses] = useState<readonly LoggedPress[]>([])
  // Updater functions read the current list, so the callback needs no dependencies and stays the
  // same between renders.
  const showPress = useCallback<ShowPress>((what, outcome) => {
    const pressedAt = performance.now()
    const press = { id: pressedAt, what, result: 'on its way', isDone: false, tookMs: null }
    setPresses((held) => [press, ...held].slice(0, MOST))
    void outcome.then((answer) => {
      const tookMs = Math.round(performance.now() - pressedAt)
      const ended = { ...press, result: describe(answer), isDone: answer?.ok === true, tookMs }
      setPresses((held) => held.map((one) => (one.id === press.id ? ended : one)))
    })
  }, [])
  return [presses, showPress]
}
