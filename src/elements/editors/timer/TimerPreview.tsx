/*
 * Keeps a trial run in component state and passes it, with the timer's settings, to useTimerValue;
 * the value that comes back goes to TimerFace along with the run. The buttons replace only that
 * run, so trying the clock never changes the timer being edited. The run is stored beside the
 * length it was made for, and that pair decides on each render whether the run still counts.
 */
import { Pause, Play, RotateCcw } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { StageInsets } from '@/elements/layer/StageInsets'
import { readTimerPosition, type TimerPayload } from '@/elements/records/timer/timer'
import { IDLE_TIMER, pauseTimer, startTimer } from '@/elements/records/timer/timerRuntime'
import { TimerFace } from '@/elements/stage/timer/TimerFace'
import { serverSeconds, useTimerValue } from '@/elements/stage/timer/useTimerValue'
import { useTranslation } from '@/lib/language/translate'
import { ScaledStagePreview } from '../wizard/MockStagePreview'

/** The draft on a mock stage, with a clock of its own to try it out. */
export function TimerPreview({ timer }: { timer: TimerPayload }) {
  const t = useTranslation()
  // Joins the fields that decide what is counted into one string to compare, such as
  // "countdown_duration,300," for five minutes with no target. Colors, format and position are
  // left out, so restyling does not interrupt a trial.
  const length = [timer.timer_type, timer.durationSeconds, timer.targetTimestamp].join()
  const [tried, setTried] = useState({ length, run: IDLE_TIMER })
  // A run made for another length is read as idle in the same render, without an effect to reset
  // it.
  const run = tried.length === length ? tried.run : IDLE_TIMER
  const value = useTimerValue(timer, run)
  const isRunning = run.status === 'running'
  // Pausing and starting share one signature, so the status only picks the function. A paused run
  // is handed back to startTimer, not replaced by IDLE_TIMER.
  const toggle = () =>
    setTried({ length, run: (isRunning ? pauseTimer : startTimer)(timer, run, serverSeconds()) })
  return (
    <div className="flex size-full flex-col justify-center gap-3 p-3">
      <div className="aspect-video min-h-0">
        <ScaledStagePreview>
          <StageInsets>
            <TimerFace timer={timer} run={run} value={value} position={readTimerPosition(timer.position)} />
          </StageInsets>
        </ScaledStagePreview>
      </div>
      <div className="flex justify-center gap-2">
        <Button size="sm" variant="outline" onClick={toggle}>
          {isRunning ? <Pause aria-hidden /> : <Play aria-hidden />}
          {isRunning ? t('Pause') : t('Start')}
        </Button>
        <Button
          size="sm"
          variant="ghost"
          disabled={run.status === 'idle'}
          onClick={() => setTried({ length, run: IDLE_TIMER })}
        >
          <RotateCcw aria-hidden />
          {t('Reset')}
        </Button>
      </div>
    </div>
  )
}
