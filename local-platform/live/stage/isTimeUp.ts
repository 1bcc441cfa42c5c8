import type { StageElement } from '@protocol/room/records'
import { getLiveElementDesign } from '@/elements/records/designed/liveElementDesign'
import { talkingPointRemainingMs } from '@/elements/records/designed/talkingPointTiming'
import { readTimer } from '@/elements/records/timer/timer'
import { readTimerRuntime, timerValueOf } from '@/elements/records/timer/timerRuntime'

/** A page's idea of the room's time may be ahead by this much. */
const AHEAD_MS = 2_000

/** Whether a countdown or a talking point has run out. */
export function isTimeUp(element: StageElement, now: number): boolean {
  const { type, data } = element
  const latest = now + AHEAD_MS
  if (type === 'talking_point')
    return talkingPointRemainingMs(data.auto_hide_ms, getLiveElementDesign(element)?.startedAt, latest) === 0
  const run = readTimerRuntime(data._timerRuntime)
  return run.status === 'running' && timerValueOf(readTimer(data), run, latest / 1000) <= 0
}
