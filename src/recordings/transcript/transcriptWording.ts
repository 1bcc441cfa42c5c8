/*
 * Chooses the words shown about a transcript: what failed and what happens next, why there is no
 * line to show, and why a shown transcript may be incomplete. A failure first goes through
 * wordsLeftBy, which decides what words survive it; the title and the reason both follow from that
 * answer. The resulting text, or null, is a parameter of isRetryUseful and describeIncomplete,
 * which weigh it against the status. No state is kept here; apart from the arguments, only the
 * clock and the locale affect the result.
 */
import { getIntlLocale } from '@/lib/language/activeLocale'
import { text, type Translate } from '@/lib/language/translate'
import { serverNow } from '@/lib/time/serverNow'
import type { TranscriptFailure } from '../record/transcriptState'

export interface FailureCopy {
  title: string
  reason: string
  /** What happens next. */
  next: string
  retryLabel: string
}

/** Which words are on screen in spite of the failure. */
function wordsLeftBy(failure: TranscriptFailure): 'saved' | 'live' | null {
  // An explicit hasDisplayedWords wins even when it is false: with false here and a saved
  // transcript the answer is still null. hasSavedTranscript is consulted only when the first is
  // null or undefined.
  if (!(failure.hasDisplayedWords ?? failure.hasSavedTranscript)) return null
  if (failure.isLiveTranscript) return 'live'
  // While the snapshot is pending, words on screen are not called saved, so the texts below make
  // no promise about them.
  return failure.hasSavedTranscript && !failure.isSnapshotPending ? 'saved' : null
}

function causeOf({ state, kind, reason }: TranscriptFailure, isKept: boolean): string {
  const isSilent = state === 'failed' && reason === 'silent_source'
  // This must come before the general empty_result case. With a saved transcript kept, an empty
  // result is told as a fault of the new attempt and not as a recording without words.
  if (isKept && (isSilent || reason === 'empty_result'))
    return text('The new transcription returned no words.')
  if (reason === 'empty_result') {
    return kind === 'provider'
      ? text('The transcription service returned no words, even though the recording has audio.')
      : text('The transcription service returned no words.')
  }
  if (state === 'retrying') {
    return kind === 'provider'
      ? text('The transcription service returned an error.')
      : text("The transcription service didn't respond.")
  }
  // A failed silent source without a saved transcript also ends here, and its wording then depends
  // on kind alone.
  return kind === 'source'
    ? text("The complete recording wasn't available, or it had no audio to transcribe.")
    : text("Transcription didn't succeed.")
}

function reasonOf(failure: TranscriptFailure, t: Translate): string {
  const left = wordsLeftBy(failure)
  // causeOf returns its sentence untranslated by t, so it is translated here, before it is joined
  // with another one.
  const cause = t(causeOf(failure, left === 'saved'))
  if (!left) return cause
  const saved = failure.readOnly
    ? t('The saved transcript is still available.')
    : t('Your saved transcript is still available.')
  const available = left === 'live' ? t('Live captions from this recording are available.') : saved
  // Read-only viewers are told only what is available, not the cause. Where no words are left they
  // do get the cause, because the return above comes first.
  return failure.readOnly ? available : `${cause} ${available}`
}

function nextTryOf({ nextRetryAt = 0 }: TranscriptFailure, t: Translate, locale: string): string {
  // A missing nextRetryAt becomes 0, which is before any current time, so it reads as a retry that
  // is due now.
  if (nextRetryAt <= serverNow()) return t('Trying again automatically now.')
  const at = new Date(nextRetryAt)
  // The weekday is added only if the retry falls on another local calendar day: at 23:50 a retry
  // at 00:10 shows it, while at 09:00 a retry at 09:30 shows just the time.
  const weekday = at.toDateString() === new Date().toDateString() ? undefined : 'short'
  const time = at.toLocaleString(locale, { weekday, hour: 'numeric', minute: '2-digit' })
  return t('Trying again automatically at {time}.', { time })
}

/** What is said of a failed transcription; null when nothing has failed. */
export function transcriptFailureCopy(
  failure: TranscriptFailure | null | undefined,
  t: Translate,
  locale = getIntlLocale('en-US'),
): FailureCopy | null {
  // A failed load says nothing about the transcription itself, so it bypasses wordsLeftBy, and
  // next stays empty because nothing happens until the user acts.
  if (failure?.state === 'read_failed') {
    const title = t("Couldn't load the transcript")
    return { title, reason: t('Please try loading it again.'), next: '', retryLabel: t('Try again') }
  }
  if (failure?.state !== 'retrying' && failure?.state !== 'failed') return null
  // Live captions do not count as kept: the title then speaks of a transcription and not of an
  // update, while reasonOf still mentions the captions.
  const isKept = wordsLeftBy(failure) === 'saved'
  const reason = reasonOf(failure, t)
  const unfinished = isKept ? t("The transcript update didn't finish") : t("Transcription didn't finish")
  if (failure.state === 'retrying')
    return { title: unfinished, reason, next: nextTryOf(failure, t, locale), retryLabel: t('Retry now') }
  const failed = isKept ? t("We couldn't update your transcript") : t("We couldn't create your transcript")
  return {
    title: failure.readOnly ? unfinished : failed,
    reason,
    next: t('You can ask us to try transcribing this recording again.'),
    retryLabel: t('Retry transcription'),
  }
}

/** What the panel of a transcript needs to know about its state. */
export interface TranscriptStatus {
  /** The transcript is still being made or updated. */
  processing?: boolean
  availability?: string | null
  reason?: string | null
  /** "reload", "retry_transcription" or "generate_transcript"; any other word offers nothing. */
  nextAction?: string | null
  isLiveTranscript?: boolean | null
  failure?: TranscriptFailure | null
  allowExport?: boolean
}

/** Whether trying again could change anything. */
export function isRetryUseful(
  { nextAction, availability, reason, processing }: TranscriptStatus,
  copy: FailureCopy | null,
): boolean {
  // A named action settles the matter alone: "reload" gives true even with availability
  // "no_speech", and an unknown word gives false without a look at the rest.
  if (nextAction) return ['reload', 'retry_transcription', 'generate_transcript'].includes(nextAction)
  // Without a named action, a failure text makes a retry useful even during processing. With no
  // failure text it is useful only when nothing is being processed.
  return availability !== 'no_speech' && reason !== 'transcription_disabled' && (copy !== null || !processing)
}

/** Why there is no line to show, where nothing has failed. */
export function describeNoTranscript({ availability, reason, processing }: TranscriptStatus): {
  title: string
  detail: string
} {
  // The first match wins. The final reasons stand before processing, so a deleted transcript is
  // not announced as on its way while processing is still true.
  if (availability === 'no_speech')
    return {
      title: text('No speech detected'),
      detail: text('No spoken words were found in this recording.'),
    }
  if (reason === 'deleted')
    return {
      title: text('Transcript deleted'),
      detail: text('The transcript of this recording was deleted.'),
    }
  if (reason === 'transcription_disabled')
    return {
      title: text('No transcript'),
      detail: text('Transcription was off while this session was recorded.'),
    }
  if (processing || availability === 'processing')
    return { title: text('Transcript is processing'), detail: text('It will appear here when it’s ready.') }
  return { title: text('No transcript'), detail: text('There is no transcript for this recording.') }
}

/** The notice above an incomplete transcript; null if the text about a failure is shown instead. */
export function describeIncomplete(status: TranscriptStatus, copy: FailureCopy | null): string | null {
  // Leaving allowExport out counts as permission, so downloading goes unmentioned only after an
  // explicit false.
  const { reason, processing, allowExport = true } = status
  if (reason === 'transcript_snapshot_pending') {
    return allowExport
      ? text(
          'You can read and download your transcript. We could not finish saving it. We will try again automatically.',
        )
      : text('You can read this transcript. We could not finish saving it. We will try again automatically.')
  }
  if (reason === 'storage_read_failed')
    return text('Some saved transcript data could not be loaded. Please try loading it again.')
  if (reason === 'transcript_sources_unresolved')
    return text(
      'Some saved transcript versions could not be separated safely. All uncertain words are retained.',
    )
  // The reasons above are told even when a failure text exists; from here on the failure text
  // takes precedence.
  if (copy) return null
  // The flag of the status wins even when it is false; that of the failure only fills in for null
  // or undefined.
  const isLive = status.isLiveTranscript ?? status.failure?.isLiveTranscript
  if (processing) {
    return isLive
      ? text('Live transcript — the recording transcript is still being prepared.')
      : text('The recording transcript is still being updated.')
  }
  return isLive
    ? text('Live transcript only. The recording transcript could not be completed.')
    : text('This saved transcript may be incomplete.')
}
