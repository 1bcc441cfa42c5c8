/*
 * Draws the strip that tells the state of the recording, its latest message, and the actions open
 * to this person. `describeStrip` decides the words and which buttons appear; this component adds
 * marks, the clock and the camera warning. Stopping goes through the shared stop command, and
 * dismissing clears the notice in the recording state, from which the facts are read again.
 */
import { CircleCheck, Pause, TriangleAlert, VideoOff, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useStudioLayoutKind } from '../../../page/studioLayout'
import { useStudio } from '../../../state/useStudio'
import { recordingOf } from '../recordingState'
import { handleStopRecording } from '../stop/stopCloudRecording'
import { describeStrip, type StripMark } from './describeStrip'
import { RecordingClock } from './RecordingClock'
import { type RecordingFacts, useRecordingFacts } from './useRecordingFacts'

/**
 * One table serves the state's mark and the message's mark. `done` is extra, as no state uses it:
 * it belongs to a message alone.
 */
const MARKS: Record<StripMark | 'done', ReactNode> = {
  busy: <Spinner className="size-4 shrink-0 text-muted-foreground" />,
  warning: <TriangleAlert aria-hidden className="size-4 shrink-0 text-warning" />,
  paused: <Pause aria-hidden className="size-4 shrink-0 text-warning" />,
  live: <span aria-hidden className="size-2 rounded-full bg-live motion-safe:animate-breathe" />,
  done: <CircleCheck aria-hidden className="size-4 shrink-0 text-success" />,
}

function messageMark({ notice, isStopping }: RecordingFacts) {
  // While a stop is in progress even a "stopped" notice shows the spinner, and the check mark
  // follows once stopping ends. An "unconfirmed" notice is the exception and shows the warning
  // during the stop as well.
  if (notice?.kind === 'checking' || (isStopping && notice?.kind !== 'unconfirmed')) return MARKS.busy
  return notice?.kind === 'stopped' ? MARKS.done : MARKS.warning
}

/** The strip under the top bar that says what the recording is doing, and never claims more than is known. */
export default function RecordingStatusPill() {
  const t = useTranslation()
  const studio = useStudio()
  const facts = useRecordingFacts()
  // `useLive` stands before the `&&` so that the hook runs on each render. A dead camera matters
  // here only during a recording.
  const isCameraDead = useLive(studio.media, ({ cameraTrackDied }) => cameraTrackDied) && facts.isRecording
  // Any layout other than the desk counts as a phone. The layout hook has to be called before the
  // early return below, like the other hooks.
  const { state, message, stopLabel, canDismiss } = describeStrip(facts, useStudioLayoutKind() !== 'desk')
  if (!state && !message) return null
  // A screen reader hears "Recording" where the strip shows "REC". Without a state this stays null
  // and is filtered out of the spoken text.
  const spokenState = state && `${state.mark === 'live' ? t('Recording') : t(state.word)}. `
  // The hidden status element speaks state, camera warning and message as one text, so the visible
  // message is hidden from screen readers to avoid hearing it twice. The clock stays outside that
  // element; inside it, each second would change the announced text.
  return (
    <div
      data-testid="recording-status"
      className={cn(
        'pointer-events-auto relative flex max-w-xl flex-wrap items-center gap-x-3 border bg-popover px-4 text-sm shadow-float motion-safe:animate-rise',
        message ? 'min-h-11 rounded-xl' : 'studio-recording-mark rounded-full py-1',
        state && message && 'pt-3',
        !state && (stopLabel || canDismiss) && 'pr-1',
      )}
    >
      <span role="status" aria-atomic className="sr-only">
        {[spokenState, state && isCameraDead && t('CAM OFFLINE'), message && t(message)]
          .filter(Boolean)
          .join(' ')}
      </span>
      {state ? (
        <span className={cn('flex items-center gap-2 font-semibold', message && 'w-full')}>
          {MARKS[state.mark]}
          {t(state.word)}
          <RecordingClock />
          {isCameraDead && (
            <span className="flex items-center gap-1 text-xs text-warning">
              <VideoOff aria-hidden className="size-3.5" />
              {t('CAM OFFLINE')}
            </span>
          )}
        </span>
      ) : (
        messageMark(facts)
      )}
      {message && (
        <p aria-hidden className="min-w-40 flex-1 py-2">
          {t(message)}
        </p>
      )}
      {stopLabel && (
        <Button
          variant="destructive"
          className={cn('h-11', state ? 'my-3' : 'my-1')}
          onClick={() => void handleStopRecording(studio)}
        >
          {t(stopLabel)}
        </Button>
      )}
      {canDismiss && (
        <Button
          variant="ghost"
          size="icon"
          className={cn('size-11', state && 'absolute top-0 right-0')}
          aria-label={t('Dismiss recording message')}
          onClick={() => recordingOf(studio).patch({ notice: null })}
        >
          <X aria-hidden />
        </Button>
      )}
    </div>
  )
}
