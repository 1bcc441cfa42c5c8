/*
 * Gives a host the panel that shows a timer's state and runs it. The panel holds nothing of the
 * timer itself: time and status come in as props, and each button calls back to the owner, whose
 * new props then change the panel. RunButtons and PositionMenu take the same props as the panel,
 * which passes them on whole. Only the folding is kept here.
 */
import { ChevronDown, Clock, EyeOff, Move, Pause, Play, RotateCcw } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { TIMER_POSITIONS, type TimerPayload, type TimerPosition } from '@/elements/records/timer/timer'
import type { StageTimerRuntime } from '@/elements/records/timer/timerRuntime'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

/**
 * Looked up by timer_type, so a new type needs an entry here. The names are translated while the
 * panel is drawn, because the translation comes from a hook.
 */
const TYPE_NAMES = {
  countdown_duration: text('Countdown Timer'),
  countdown_datetime: text('Countdown to Date'),
  countup: text('Count-Up Timer'),
}
/**
 * The running dot moves only for people who have not asked for reduced motion.
 */
const STATUS_DOTS = {
  running: 'bg-stage-success motion-safe:animate-breathe',
  paused: 'bg-stage-warning',
  idle: 'bg-stage-muted',
}

interface TimerHostControlsProps {
  timer: TimerPayload
  status: StageTimerRuntime['status']
  /**
   * Already formatted by the caller from the same value as the digits on stage, so panel and stage
   * cannot show different seconds on this page.
   */
  displayTime: string
  /**
   * Serves both "Start" and "Resume". The owner tells them apart by the run that it holds.
   */
  onStart: () => void
  onPause: () => void
  onReset: () => void
  /**
   * Without it there is no "Hide" button.
   */
  onHide?: () => void
  currentPosition: TimerPosition
  /**
   * Also called when the current position is chosen again, so it must bear a repeated value.
   */
  onPositionChange: (position: TimerPosition) => void
}

/**
 * The check mark follows currentPosition and not the click, so it moves only once the owner has
 * passed the new position down.
 */
function PositionMenu({ currentPosition, onPositionChange }: TimerHostControlsProps) {
  const t = useTranslation()
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button size="sm" variant="ghost" title={t('Change where the timer appears for viewers')}>
          <Move aria-hidden className="@max-md:hidden" />
          {t('Position')}
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top" align="end">
        {TIMER_POSITIONS.map(({ id, label }) => (
          <DropdownMenuItem
            key={id}
            className={cn(id === currentPosition && 'bg-primary/20 font-medium')}
            onSelect={() => onPositionChange(id)}
          >
            {t(label)}
            {id === currentPosition && ' ✓'}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function RunButtons(props: TimerHostControlsProps) {
  const t = useTranslation()
  const { timer, status, onHide } = props
  const isRunning = status === 'running'
  // Used only while the timer is not running; a running one shows "Pause" instead.
  const startText = status === 'paused' ? t('Resume') : t('Start')
  // The first button changes its action together with its text, both by isRunning. "Reset" is
  // disabled for an idle countdown, for example right after a reset, but stays enabled for a
  // count-up in any status.
  return (
    <div className="flex flex-wrap gap-1 border-t p-2">
      <Button size="sm" className="grow" onClick={isRunning ? props.onPause : props.onStart}>
        {isRunning ? <Pause aria-hidden /> : <Play aria-hidden />}
        {isRunning ? t('Pause') : startText}
      </Button>
      <Button
        size="sm"
        variant="ghost"
        disabled={status === 'idle' && timer.timer_type !== 'countup'}
        onClick={props.onReset}
      >
        <RotateCcw aria-hidden className="@max-md:hidden" />
        {t('Reset')}
      </Button>
      {onHide && (
        <Button size="sm" variant="ghost" onClick={onHide}>
          <EyeOff aria-hidden className="@max-md:hidden" />
          {t('Hide')}
        </Button>
      )}
      <PositionMenu {...props} />
    </div>
  )
}

/** The panel with which a host runs and moves the timer on stage. Viewers never see it. */
export function TimerHostControls(props: TimerHostControlsProps) {
  const t = useTranslation()
  const { timer, status, displayTime } = props
  // Kept on this page only and open at first. Folding removes the buttons but not the header, so
  // the name, the status dot and the time stay in sight.
  const [isOpen, setOpen] = useState(true)
  // pointer-events-auto keeps the panel clickable even if a layer around it lets clicks through.
  return (
    <section
      aria-label={t('Timer controls')}
      className="dark pointer-events-auto w-96 max-w-full overflow-hidden rounded-xl border bg-popover/95 text-popover-foreground shadow-float backdrop-blur motion-safe:animate-rise"
    >
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex h-11 w-full items-center gap-2 px-3 text-sm -outline-offset-2"
        onClick={() => setOpen(!isOpen)}
      >
        <Clock aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <span className="truncate font-medium">{timer.name}</span>
        <span className={cn('size-2 shrink-0 rounded-full', STATUS_DOTS[status])} />
        <span
          className="ml-auto font-semibold whitespace-nowrap tabular-nums"
          title={t('This controls the stage timer visible to viewers')}
        >
          {displayTime}
        </span>
        <span
          className="shrink-0 rounded-full bg-muted px-2 py-0.5 text-xs text-muted-foreground"
          title={t('This panel controls the timer that viewers see on the stage')}
        >
          {t('Host View')}
        </span>
        <ChevronDown
          aria-hidden
          className={cn('size-4 shrink-0 transition-transform', !isOpen && 'rotate-180')}
        />
      </button>
      {isOpen && (
        <>
          <RunButtons {...props} />
          <p className="pb-2 text-center text-xs text-muted-foreground">{t(TYPE_NAMES[timer.timer_type])}</p>
        </>
      )}
    </section>
  )
}
