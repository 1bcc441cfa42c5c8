import { useEffect, useEffectEvent, useReducer, useRef } from 'react'
import type { TimerPayload } from '@/elements/records/timer/timer'
import {
  shouldFireTimerCompletion,
  type StageTimerRuntime,
  timerValueOf,
} from '@/elements/records/timer/timerRuntime'
import { getServerNow, subscribeServerClock } from '@/realtime/room/socket/serverClock'

/** The server's time in seconds, by which every screen reads a timer. */
export const serverSeconds = (): number => getServerNow() / 1000

/** Makes sure that a tick comes after the second has changed. */
const TICK_MARGIN_MS = 4

function msToNextSecond({ timer_type: type }: TimerPayload, value: number): number {
  const fraction = value - Math.floor(value)
  return (type === 'countup' ? 1 - fraction : fraction) * 1000 + TICK_MARGIN_MS
}

/** The seconds that a timer shows. The component is drawn again in the moment when the shown second changes. */
export function useTimerValue(timer: TimerPayload, run: StageTimerRuntime): number {
  const [ticks, tick] = useReducer((count: number) => count + 1, 0)
  const value = timerValueOf(timer, run, serverSeconds())
  const isCounting =
    run.status === 'running' || (run.status === 'idle' && timer.timer_type === 'countdown_datetime')
  const isMoving = isCounting && (value > 0 || timer.timer_type === 'countup')

  useEffect(() => {
    if (!isMoving) return undefined
    const now = timerValueOf(timer, run, serverSeconds())
    const isBehind = Math.floor(now) !== Math.floor(value)
    const pending = setTimeout(tick, isBehind ? 0 : msToNextSecond(timer, now))
    return () => clearTimeout(pending)
  }, [timer, run, value, isMoving, ticks])

  useEffect(() => {
    const stopFollowingClock = subscribeServerClock(tick)
    document.addEventListener('visibilitychange', tick)
    return () => {
      stopFollowingClock()
      document.removeEventListener('visibilitychange', tick)
    }
  }, [])

  return value
}

/** Calls `onEnd` once per countdown. `crossed` is false if the page opened after its end. */
export function useTimerCompletion(
  timer: TimerPayload,
  run: StageTimerRuntime,
  value: number,
  onEnd: (crossed: boolean) => void,
): void {
  const isCountingDown = run.status === 'running' && timer.timer_type !== 'countup'
  const length = run.baseRemaining ?? timer.durationSeconds
  const runKey = isCountingDown
    ? [timer.timer_type, run.serverStartTime, length, timer.targetTimestamp].join()
    : null
  const seen = useRef<{ runKey: string | null; value: number } | null>(null)
  const end = useEffectEvent(onEnd)
  useEffect(() => {
    const before = seen.current?.runKey === runKey ? seen.current.value : null
    seen.current = { runKey, value }
    if (runKey !== null && value <= 0 && before !== 0) end(shouldFireTimerCompletion(before, value))
  }, [runKey, value])
}
