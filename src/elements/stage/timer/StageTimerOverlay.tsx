/*
 * Draws the timer on stage and, on a host's page, writes its state back to the room. The stored
 * data gives the settings and the run, useTimerValue turns these into the current seconds, and
 * both the face and the controls show that one value. Starting, pausing, resetting and looping all
 * go through write, so the new state comes back as data before it is drawn. At zero, a countdown
 * stays, leaves or begins its next round.
 */
import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { OnControlShelf } from '@/elements/layer/ControlShelf'
import type { ElementRendererProps } from '@/elements/layer/ElementStage'
import { StageInsets } from '@/elements/layer/StageInsets'
import { readTimer, readTimerPosition, type TimerPayload } from '@/elements/records/timer/timer'
import {
  formatTimerValue,
  nextTimerRound,
  pauseTimer,
  readTimerRuntime,
  type StageTimerRuntime,
  startTimer,
} from '@/elements/records/timer/timerRuntime'
import { TimerFace } from './TimerFace'
import { TimerHostControls } from './TimerHostControls'
import { serverSeconds, useTimerCompletion, useTimerValue } from './useTimerValue'

/** A countdown that hides at zero shows its 00:00 this long. */
const ZERO_SHOWN_MS = 2_000

/**
 * A length of zero must not loop, since each new round would be over at once.
 */
const isLooping = (timer: TimerPayload) =>
  timer.loopOnZero && timer.timer_type === 'countdown_duration' && timer.durationSeconds > 0

/** Whether a finished countdown has left. Every screen decides it alone, so it also leaves while no host is there. */
function useHasLeft(isOver: boolean): boolean {
  const [hasLeft, setHasLeft] = useState(false)
  useEffect(() => {
    if (!isOver) return undefined
    const pending = setTimeout(() => setHasLeft(true), ZERO_SHOWN_MS)
    // Runs when the countdown is no longer over, so a new start gets its full time at zero again.
    return () => {
      clearTimeout(pending)
      setHasLeft(false)
    }
  }, [isOver])
  // Right after a new start hasLeft is still true for one drawing. The check of isOver keeps the
  // timer from being hidden in it.
  return isOver && hasLeft
}

/** A timer on stage: the same second on every screen, and the controls for a host. */
export default function StageTimerOverlay({ element, isStaged, stage }: ElementRendererProps) {
  const { data } = element
  const { setRuntime, takeOff, reportEnd } = stage.actions
  const timer = useMemo(() => readTimer({ name: element.name, ...data }), [element.name, data])
  const run = readTimerRuntime(data._timerRuntime)
  // A place chosen on stage wins over the one in the timer's settings.
  const position = readTimerPosition(data._timerPosition ?? timer.position)
  const value = useTimerValue(timer, run)
  const write = (_timerRuntime: StageTimerRuntime) => setRuntime?.(element, { _timerRuntime })
  const start = () => write(startTimer(timer, run, serverSeconds()))
  const isHost = stage.view === 'host' && !!setRuntime

  // A reset also leaves the timer idle, so without wasReset it would start again at once.
  const startsByItself =
    isHost && !isStaged && timer.autoStartOnShow && run.status === 'idle' && !run.wasReset
  // An effect event reads the newest timer and run, so the effect below depends on the flag alone
  // and does not start again with every edit.
  const startOnShow = useEffectEvent(start)
  useEffect(() => {
    if (startsByItself) startOnShow()
  }, [startsByItself])

  useTimerCompletion(timer, run, value, () => {
    if (!isStaged) reportEnd?.(element)
  })

  // A count-up is left out because its value is zero at its very start.
  const isAtZero = run.status === 'running' && timer.timer_type !== 'countup' && value <= 0
  const hidesAtZero =
    timer.actionOnZero === 'hide' && !isLooping(timer) && stage.view !== 'preview' && !isStaged
  const hasLeft = useHasLeft(isAtZero && hidesAtZero)
  // For a loop, the new round lifts the value above zero, which turns isAtZero off and lets the
  // next end trigger this again. On a page without setRuntime or takeOff this does nothing.
  const tellRoom = useEffectEvent(() => {
    if (hasLeft) takeOff?.(element, { isOver: true })
    else if (isAtZero && isLooping(timer)) write(nextTimerRound(timer, run, serverSeconds()))
  })
  // Once more when a page plays for the room again: it may have been cut off at zero.
  useEffect(() => tellRoom(), [isAtZero, hasLeft, stage.isPlaybackAuthority])
  // Stands after all hooks, since React needs them to run in the same order in each drawing.
  if (hasLeft) return null

  return (
    <StageInsets>
      <TimerFace timer={timer} run={run} value={value} position={position} />
      {isHost && (
        <OnControlShelf>
          <TimerHostControls
            timer={timer}
            status={run.status}
            displayTime={formatTimerValue(value, timer)}
            onStart={start}
            onPause={() => write(pauseTimer(timer, run, serverSeconds()))}
            onReset={() => write({ status: 'idle', wasReset: true })}
            onHide={takeOff && (() => takeOff(element))}
            currentPosition={position}
            onPositionChange={(_timerPosition) => setRuntime(element, { _timerPosition })}
          />
        </OnControlShelf>
      )}
    </StageInsets>
  )
}
