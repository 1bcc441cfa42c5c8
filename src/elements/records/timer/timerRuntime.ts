import { isRecord } from '@protocol/fields'
import { twoDigits } from '@/lib/time/clockTexts'
import type { TimerConfig, TimerPayload, TimerPosition, TimerType } from './timer'

/** How a timer runs; it lies in the slot `_timerRuntime`. All values are seconds, times by the server's clock. */
export interface StageTimerRuntime {
  status: 'idle' | 'running' | 'paused'
  serverStartTime?: number
  baseElapsed?: number
  baseRemaining?: number
  elapsed?: number
  remaining?: number
  /** A timer that a host has reset waits for "Start", also when it would start by itself. */
  wasReset?: boolean
}

export const IDLE_TIMER: StageTimerRuntime = { status: 'idle' }

/** The run state in a slot; idle when the slot holds none. */
export const readTimerRuntime = (slot: unknown): StageTimerRuntime =>
  isRecord(slot) ? (slot as unknown as StageTimerRuntime) : IDLE_TIMER

interface TimerFacts {
  timerType: TimerType
  config: Partial<Pick<TimerConfig, 'durationSeconds' | 'targetTimestamp'>>
  timerState: StageTimerRuntime | null | undefined
  nowSeconds: number
}

/** The seconds that a timer shows at a moment. Every screen works this out by itself. */
function timerValueSeconds({ timerType, config, timerState: run, nowSeconds }: TimerFacts): number {
  if (run?.status === 'paused') return (timerType === 'countup' ? run.elapsed : run.remaining) ?? 0
  if (run?.status !== 'idle' && run?.status !== 'running') return 0
  if (timerType === 'countdown_datetime') return Math.max(0, (config.targetTimestamp ?? 0) - nowSeconds)
  const duration = config.durationSeconds ?? 0
  if (run.status === 'idle') return timerType === 'countup' ? 0 : duration
  const passed = nowSeconds - (run.serverStartTime ?? nowSeconds)
  if (timerType === 'countup') return (run.baseElapsed ?? 0) + passed
  return Math.max(0, (run.baseRemaining ?? duration) - passed)
}

/** `timerValueSeconds` of a whole record. */
export const timerValueOf = (timer: TimerPayload, run: StageTimerRuntime, nowSeconds: number): number =>
  timerValueSeconds({ timerType: timer.timer_type, config: timer, timerState: run, nowSeconds })

/** The run state after "Start" or "Resume". */
export function startTimer(
  timer: TimerPayload,
  run: StageTimerRuntime,
  nowSeconds: number,
): StageTimerRuntime {
  const value = timerValueOf(timer, run, nowSeconds)
  const running = { status: 'running', serverStartTime: nowSeconds } as const
  if (timer.timer_type === 'countup') return { ...running, baseElapsed: value }
  return timer.timer_type === 'countdown_duration' ? { ...running, baseRemaining: value } : running
}

/** The run state after "Pause". */
export function pauseTimer(
  timer: TimerPayload,
  run: StageTimerRuntime,
  nowSeconds: number,
): StageTimerRuntime {
  const value = timerValueOf(timer, run, nowSeconds)
  return timer.timer_type === 'countup'
    ? { status: 'paused', elapsed: value }
    : { status: 'paused', remaining: value }
}

/** The round of a looping countdown that runs now. It is counted from the last end, so that rounds never drift. */
export function nextTimerRound(
  { durationSeconds }: TimerPayload,
  run: StageTimerRuntime,
  nowSeconds: number,
) {
  const end = (run.serverStartTime ?? nowSeconds) + (run.baseRemaining ?? durationSeconds)
  const missed = Math.max(0, Math.floor((nowSeconds - end) / durationSeconds))
  const serverStartTime = end + missed * durationSeconds
  return { status: 'running', serverStartTime, baseRemaining: durationSeconds } satisfies StageTimerRuntime
}

/** The text of a value. A format without days shows all hours, such as 24:00:00. */
export function formatTimerValue(seconds: number, { format = 'MM_SS', showHours = false } = {}): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0
  const days = format === 'D_HH_MM_SS' ? Math.floor(whole / 86_400) : 0
  const hours = Math.floor(whole / 3600) - days * 24
  const hasHours = days > 0 || hours > 0 || format === 'HH_MM_SS' || showHours
  const fields = [...(hasHours ? [hours] : []), Math.floor((whole % 3600) / 60), whole % 60]
  const clock = fields.map(twoDigits).join(':')
  return days > 0 ? `${days}d ${clock}` : clock
}

/** The whole length of a countdown. One to a date is measured from its start; before that, all of it is left. */
function timerTotalSeconds(timer: TimerPayload, run: StageTimerRuntime, value: number): number {
  if (timer.timer_type !== 'countdown_datetime') return timer.durationSeconds
  return run.serverStartTime === undefined ? value : (timer.targetTimestamp ?? 0) - run.serverStartTime
}

/** The urgency of the time that is left; null when the timer has no urgency colors. */
export function timerUrgency(timer: TimerPayload, run: StageTimerRuntime, value: number) {
  if (!timer.urgencyColors || timer.timer_type === 'countup') return null
  const total = timerTotalSeconds(timer, run, value)
  const percent = total > 0 ? (value / total) * 100 : 0
  if (percent <= timer.warningThresholds.red) return { level: 'critical', color: '#ef4444' } as const
  if (percent <= timer.warningThresholds.yellow) return { level: 'warning', color: '#f59e0b' } as const
  return { level: 'safe', color: null } as const
}

/** Whether the countdown reached zero on this screen. A page that opened later did not see it. */
export const shouldFireTimerCompletion = (previousValue: number | null, currentValue: number): boolean =>
  previousValue !== null && previousValue > 0 && currentValue <= 0

/** On which side of the display its label hangs, and how both are aligned. */
export function timerAttachmentAnchor(position: TimerPosition) {
  const side = position.endsWith('left') ? 'left' : 'right'
  return {
    vertical: position.startsWith('top') ? 'below' : 'above',
    horizontal: position === 'center' ? 'center' : side,
  } as const
}
