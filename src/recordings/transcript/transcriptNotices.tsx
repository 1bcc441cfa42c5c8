/*
 * Explains to the viewer why a transcript is missing, incomplete or failed, and offers a retry
 * where one makes sense. The three notices serve different places: instead of the lines, above
 * them, and beside a player. Each asks transcriptFailureCopy for wording first; the two inside the
 * panel fall back on the general status when there is no failure. The retry itself belongs to the
 * caller, and its absence removes the button.
 */
import { FileText, MicOff, TriangleAlert } from 'lucide-react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { PlainButton } from '@/components/ui/PlainButton'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import type { TranscriptFailure } from '../record/transcriptState'
import {
  describeIncomplete,
  describeNoTranscript,
  isRetryUseful,
  transcriptFailureCopy,
  type TranscriptStatus,
} from './transcriptWording'

export interface TranscriptRetry {
  /** Loads, retries or makes the transcript, as the page decides. */
  onRetry?: () => void
  /**
   * While true the button stays in place but is disabled and shows what is under way.
   */
  retrying?: boolean
}

/** With no line on screen, the wording must not promise any. */
const NO_WORDS = {
  hasDisplayedWords: false,
  hasSavedTranscript: false,
  isLiveTranscript: false,
  isSnapshotPending: false,
}

/**
 * The label comes from the caller, since the same button may load, retry or generate.
 */
function RetryButton({ onRetry, retrying, label }: TranscriptRetry & { label: string }) {
  return (
    <Button variant="outline" size="sm" disabled={retrying} aria-busy={retrying} onClick={onRetry}>
      {retrying && <Spinner />}
      {label}
    </Button>
  )
}

/** In place of a transcript without lines: why, and what can be done. */
export function NoTranscript({ onRetry, retrying, ...status }: TranscriptStatus & TranscriptRetry) {
  const t = useTranslation()
  const { failure, nextAction, reason, availability } = status
  // NO_WORDS is spread last so that it overrides the failure's own flags: a failure with
  // hasSavedTranscript set is worded here as if nothing were saved. With no failure, the empty
  // value is passed on unchanged.
  const copy = transcriptFailureCopy(failure && { ...failure, ...NO_WORDS }, t)
  // After a failed read, the retry fetches what exists, so the busy label must not speak of a new
  // transcription.
  const busyLabel =
    failure?.state === 'read_failed' ? t('Loading transcript...') : t('Starting transcription...')
  // A deleted transcript is offered as a new one to generate, not as a retry.
  const isFirstTry = nextAction === 'generate_transcript' || reason === 'deleted'
  const idleLabel = copy?.retryLabel ?? (isFirstTry ? t('Generate transcript') : t('Retry transcription'))
  // A failure outranks silence, so the crossed-out microphone appears only when no failure is
  // being explained.
  const isSilent = availability === 'no_speech' && !copy
  const retry = onRetry && isRetryUseful(status, copy) && (
    <RetryButton onRetry={onRetry} retrying={retrying} label={retrying ? busyLabel : idleLabel} />
  )
  if (copy) {
    // The second sentence tells what happens next. It is left out when there is no button and no
    // automatic retry, as it would then point to something the viewer cannot do.
    const message = retry || failure?.state === 'retrying' ? `${copy.reason} ${copy.next}` : copy.reason
    const severity = failure?.state === 'failed' ? 'error' : 'warning'
    return (
      <NoticePanel
        className="my-auto"
        headingTag="h3"
        severity={severity}
        title={copy.title}
        message={message}
      >
        {retry}
      </NoticePanel>
    )
  }
  // Reached only without a failure; the title and detail come back as keys and are translated
  // below.
  const { title, detail } = describeNoTranscript(status)
  return (
    <EmptyState className="my-auto" icon={isSilent ? MicOff : FileText} title={t(title)} message={t(detail)}>
      {retry}
    </EmptyState>
  )
}

/** Over the lines of a transcript that is partial or whose update failed. */
export function IncompleteNotice({ onRetry, retrying, ...status }: TranscriptStatus & TranscriptRetry) {
  const t = useTranslation()
  // Unlike in NoTranscript, the failure is passed unchanged, because lines are on screen and a
  // saved transcript may be mentioned.
  const copy = transcriptFailureCopy(status.failure, t)
  // Complete transcripts without a failure get no notice; a partial one gets it even when nothing
  // has failed.
  if (!copy && status.availability !== 'partial') return null
  const sentence = describeIncomplete(status, copy)
  const [idleLabel, busyLabel] =
    status.nextAction === 'reload'
      ? [t('Try again'), t('Loading transcript...')]
      : [copy?.retryLabel ?? t('Retry transcription'), t('Starting transcription...')]
  // A sentence from describeIncomplete replaces both the title and the reason of the failure;
  // without one, those two are shown. The outlook on the next attempt is added only while the
  // service retries by itself.
  return (
    <div
      role="status"
      className="mx-3 mb-2 flex gap-2 rounded-lg border border-warning/35 bg-warning/10 px-3 py-2 text-xs"
    >
      <TriangleAlert aria-hidden className="mt-px size-3.5 shrink-0 text-warning" />
      <p>
        {!sentence && <strong className="block">{copy?.title}</strong>}
        {sentence ? t(sentence) : copy?.reason}
        {status.failure?.state === 'retrying' && ` ${copy?.next}`}{' '}
        {onRetry && isRetryUseful(status, copy) && (
          <PlainButton
            type="button"
            className="focus-ring rounded-sm font-medium underline underline-offset-2 disabled:opacity-60"
            disabled={retrying}
            onClick={onRetry}
          >
            {retrying ? busyLabel : idleLabel}
          </PlainButton>
        )}
      </p>
    </div>
  )
}

/** Beside a player: that the transcription has failed. Nothing when it has not. */
export function TranscriptFailureNotice({
  failure,
  onRetry,
  retrying,
}: TranscriptRetry & { failure?: TranscriptFailure | null }) {
  const t = useTranslation()
  const copy = transcriptFailureCopy(failure, t)
  // Hooks have already run by here, so leaving early is allowed.
  if (!copy) return null
  // The button depends on onRetry alone; isRetryUseful is not asked here, so a caller that wants
  // no retry must leave the handler out. The next step is still told during an automatic retry,
  // which needs no button.
  return (
    <Alert role="status" severity="warning" title={copy.title}>
      <p>
        {copy.reason} {(onRetry || failure?.state === 'retrying') && copy.next}
      </p>
      {onRetry && (
        <div className="mt-2">
          <RetryButton
            onRetry={onRetry}
            retrying={retrying}
            label={retrying ? t('Starting transcription...') : copy.retryLabel}
          />
        </div>
      )}
    </Alert>
  )
}
