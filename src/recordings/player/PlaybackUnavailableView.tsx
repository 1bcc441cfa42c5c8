/*
 * Fills the player's place when a recording cannot be played. `PlaybackUnavailableView` picks one
 * of three notices by availability: processing, no video, or failed and delayed together. All of
 * them are laid out by `PlayerNotice`, which takes a mark, a title, an optional message and
 * optional buttons. Only the last notice uses the caller's own texts and actions.
 */
import { CircleAlert, Flag, Play, RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import './player.css'

export interface PlaybackUnavailableProps {
  /** The recording's playback state: "ready", "processing", "failed" or "delayed". */
  availability?: string
  /**
   * The button for this appears only when a handler is given; the same goes for recovery.
   */
  onReportIssue?: () => void
  onRecoverPlayback?: () => void
  recoverPlaybackLabel?: string
  recoverPlaybackPending?: boolean
  unavailableTitle?: string
  unavailableDescription?: string
}

export interface PlayerNoticeProps {
  mark: ReactNode
  title: string
  message?: string
  children?: ReactNode
}

/** In place of a video: what is the matter with it. It is 16:9 in its container, and taller where its words need that. */
export function PlayerNotice({ mark, title, message, children }: PlayerNoticeProps) {
  // `56.25cqw` is 9/16 of the container's width, so a container 800px wide gives at least 450px of
  // height. It needs an ancestor that is a size container; without one the unit is measured
  // against the viewport. The row of buttons hides itself when it has no children, which would
  // otherwise leave its margin behind.
  return (
    <div
      role="status"
      className="flex min-h-[56.25cqw] w-full flex-col items-center justify-center gap-2 bg-stage-tile p-6 text-center"
    >
      {mark}
      <p className="mt-2 text-base font-semibold text-balance">{title}</p>
      {message && <p className="max-w-md text-sm text-balance text-muted-foreground">{message}</p>}
      <div className="mt-3 flex flex-wrap justify-center gap-2 empty:hidden">{children}</div>
    </div>
  )
}

/**
 * Mild is the warning color, used for a delay; the default is the destructive one.
 */
export const AlertMark = ({ isMild = false }: { isMild?: boolean }) => (
  <span
    className={cn(
      'grid size-14 shrink-0 place-items-center rounded-full',
      isMild ? 'bg-warning/15 text-warning' : 'bg-destructive/20 text-destructive',
    )}
  >
    <CircleAlert aria-hidden className="size-7" />
  </span>
)

/** Why a recording cannot be played yet, or any more. */
export function PlaybackUnavailableView({
  availability,
  onReportIssue,
  onRecoverPlayback,
  recoverPlaybackLabel,
  recoverPlaybackPending: isRecovering,
  unavailableTitle,
  unavailableDescription,
}: PlaybackUnavailableProps) {
  const t = useTranslation()
  // Nothing has gone wrong here, so no buttons are offered, even when handlers were passed.
  if (availability === 'processing') {
    return (
      <PlayerNotice
        mark={<LoaderMark size="min(36vw, 148px)" tone="dark" />}
        title={t('This recording is still processing')}
        message={t(
          'We are still preparing the video file. Extra session details will show up automatically once it is ready.',
        )}
      />
    )
  }
  // Catches "ready", a missing value and any unknown one, which leaves just failed and delayed for
  // the code below.
  if (availability !== 'failed' && availability !== 'delayed') {
    const mark = (
      <span className="playback-bob grid size-14 place-items-center rounded-2xl bg-brand-gradient text-white">
        <Play aria-hidden className="size-6 fill-current" />
      </span>
    )
    return <PlayerNotice mark={mark} title={t('No video available')} />
  }
  const isDelayed = availability === 'delayed'
  // The caller's title and message win, and an empty string counts as not given because of `||`.
  // The default message is the same for both states; only the title and the mark tell a delay from
  // a failure. While recovery is pending its button is disabled, which keeps a second click from
  // starting it again.
  return (
    <PlayerNotice
      mark={<AlertMark isMild={isDelayed} />}
      title={
        unavailableTitle || (isDelayed ? t('Recording upload delayed') : t('This recording is unavailable'))
      }
      message={
        unavailableDescription ||
        t(
          'The meeting record exists, but the video file never became playable. This usually means the recording upload or processing step failed.',
        )
      }
    >
      {onRecoverPlayback && (
        <Button disabled={isRecovering} aria-busy={isRecovering} onClick={onRecoverPlayback}>
          <RefreshCw aria-hidden className={cn(isRecovering && 'animate-spin')} />
          {recoverPlaybackLabel || t('Recover playback')}
        </Button>
      )}
      {onReportIssue && (
        <Button variant="outline" onClick={onReportIssue}>
          <Flag aria-hidden />
          {t('Report issue')}
        </Button>
      )}
    </PlayerNotice>
  )
}
