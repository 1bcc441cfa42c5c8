/*
 * Shows the time left until a breakout end time in a pill, and once near the end a notice that
 * asks people to wrap up. The seconds come from the server's clock through a hook that ticks until
 * zero, and both the colour and the notice are derived from them at each render. The end time is
 * also the React key of the time part, so a new end time starts again with fresh seconds and a
 * fresh notice. Whatever the caller passes as children sits beside the time, or alone when there
 * is no end time.
 */
import { AlarmClock, Timer, X } from 'lucide-react'
import { useEffect, useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { Button } from '@/components/ui/Button'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMinuteClock } from '@/lib/time/formats'
import { getServerNow } from '@/realtime/room/socket/serverClock'

const NOTICE_MS = 10_000
const ENDING_SOON_SECONDS = 60
const RUNNING_LOW_SECONDS = 300

/**
 * Rounding up keeps the clock above 0 until the end has really come: 60,001 ms left reads as 61
 * seconds. An end time in the past gives 0, not a negative number.
 */
const secondsUntil = (endsAt: number) => Math.max(0, Math.ceil((endsAt - getServerNow()) / 1000))

function useSecondsLeft(endsAt: number): number {
  // The starting value is read once per mount, so a changed endsAt would show the old seconds
  // until the next tick; the key on TimeLeft avoids that.
  const [seconds, setSeconds] = useState(() => secondsUntil(endsAt))
  // The effect depends on this flag and not on the seconds, so one interval serves the whole
  // countdown and is cleared when it reaches 0.
  const isRunning = seconds > 0
  useEffect(() => {
    if (!isRunning) return undefined
    // Each tick reads the clock again instead of subtracting one, so late or skipped ticks in a
    // background tab cause no drift.
    const timer = setInterval(() => setSeconds(secondsUntil(endsAt)), 1000)
    return () => clearInterval(timer)
  }, [endsAt, isRunning])
  return seconds
}

/**
 * Singular and plural are separate whole sentences so that each can be translated by itself.
 * TimeLeft passes minutes rounded up, so 61 seconds are announced as 2 minutes.
 */
function describeWrapUp(t: Translate, room: string | null, count: number): string {
  if (room)
    return count === 1
      ? t('{room} has {count} minute left', { room, count })
      : t('{room} has {count} minutes left', { room, count })
  return count === 1
    ? t('Breakout session ending in {count} minute', { count })
    : t('Breakout session ending in {count} minutes', { count })
}

function WrapUpNotice({ title }: { title: string }) {
  const t = useTranslation()
  const [isShown, setIsShown] = useState(true)
  // The empty dependency list lets the ten seconds run from the mount, even when the title changes
  // to a lower minute meanwhile.
  useEffect(() => {
    const timer = setTimeout(() => setIsShown(false), NOTICE_MS)
    return () => clearTimeout(timer)
  }, [])
  if (!isShown) return null
  // Rendering into the body keeps the fixed position independent of the pill's ancestors, which
  // could clip or shift it.
  return createPortal(
    <div
      role="status"
      data-studio-bottom-notice
      className="fixed inset-x-3 bottom-24 z-60 mx-auto flex w-fit items-center gap-3 rounded-xl border border-warning/50 bg-popover py-2.5 pr-2 pl-4 shadow-float motion-safe:animate-rise"
    >
      <AlarmClock aria-hidden className="size-5 shrink-0 text-warning" />
      <div className="min-w-0">
        <p className="text-sm font-semibold wrap-anywhere">{title}</p>
        <p className="text-xs text-muted-foreground">{t('Please wrap up your discussions')}</p>
      </div>
      <Button variant="ghost" size="icon" aria-label={t('Close')} onClick={() => setIsShown(false)}>
        <X aria-hidden />
      </Button>
    </div>,
    document.body,
  )
}

interface TimeLeftProps {
  endsAt: number
  label: string | null
  /** 0 for no wrap-up notice. */
  notifyBeforeMinutes: number
  /**
   * Adds the dividing line, and hides the "Ending soon" words on narrow screens to leave space for
   * the children.
   */
  hasNeighbor: boolean
}

/**
 * With 1 minute of warning the notice mounts at 60 seconds and unmounts at 0. It stays mounted in
 * between, so once it has hidden itself it does not return for the same end time.
 */
function TimeLeft({ endsAt, label, notifyBeforeMinutes, hasNeighbor }: TimeLeftProps) {
  const t = useTranslation()
  const seconds = useSecondsLeft(endsAt)
  const isEnding = seconds <= ENDING_SOON_SECONDS
  // Up to 60 seconds use the error colour, 61 to 300 the warning colour, and above that the value
  // is false, which adds no class.
  const ink = isEnding ? 'text-stage-error' : seconds <= RUNNING_LOW_SECONDS && 'text-stage-warning'
  return (
    <div
      className={cn(
        'flex items-center gap-2 px-3',
        label ? 'min-w-28 shrink-99' : 'shrink-0',
        ink,
        hasNeighbor && 'mr-1 border-r border-white/15',
      )}
    >
      <Timer aria-hidden className="size-4 shrink-0" />
      {label && <span className="max-w-40 truncate text-slate-300">{label}</span>}
      <span role="timer" className="font-semibold tabular-nums">
        {formatMinuteClock(seconds)}
      </span>
      {isEnding && (
        <span className={cn('shrink-0 text-xs motion-safe:animate-breathe', hasNeighbor && 'max-sm:hidden')}>
          {t('Ending soon')}
        </span>
      )}
      {seconds > 0 && seconds <= notifyBeforeMinutes * 60 && (
        <WrapUpNotice title={describeWrapUp(t, label, Math.ceil(seconds / 60))} />
      )}
    </div>
  )
}

interface BreakoutCountdownBannerProps {
  isActive: boolean
  endsAt?: number | null
  /** The room that the time belongs to. */
  label?: string | null
  notifyBeforeMinutes?: number
  children?: ReactNode
}

/** The pill that counts down to the end of the breakout rooms, with a slot beside the time. */
export function BreakoutCountdownBanner({
  isActive,
  endsAt,
  label = null,
  notifyBeforeMinutes = 0,
  children,
}: BreakoutCountdownBannerProps) {
  // An end time or children are enough to show the pill; with neither there would be an empty
  // frame.
  if (!isActive || (!endsAt && !children)) return null
  return (
    <div data-breakout-timer-row className="flex max-w-full justify-center">
      <div
        data-studio-top-notice
        className="dark pointer-events-auto flex min-h-10 min-w-0 items-center rounded-full border border-white/15 bg-stage-tile p-1 text-sm text-white shadow-float motion-safe:animate-rise [&_button]:rounded-full"
      >
        {endsAt && (
          <TimeLeft
            key={endsAt}
            endsAt={endsAt}
            label={label}
            notifyBeforeMinutes={notifyBeforeMinutes}
            hasNeighbor={!!children}
          />
        )}
        {children}
      </div>
    </div>
  )
}
