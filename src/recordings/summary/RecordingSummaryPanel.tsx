/*
 * Shows a recording's AI summary or, without one, explains why and offers to generate it where
 * that is possible. The notes and the recording are read into one summary on each render; loading
 * comes first, then the no-summary view, then the sections with their buttons. Generation itself
 * belongs to the parent, which passes the handler, the busy flag and the error text back in as
 * props. Nothing is kept in state here, so the view follows the props alone.
 */
import { Brain, Download, MicOff, RefreshCw, Sparkles } from 'lucide-react'
import type { AnyRecord } from '@protocol/fields'
import { utcDayOf } from '@protocol/utcDays'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { downloadText } from '@/lib/platform/downloadBlob'
import { getTranscriptState, type NotesState } from '../record/transcriptState'
import { buildSummaryText, readSummary } from './readSummary'
import { SummarySections } from './summarySections'

export interface RecordingSummaryPanelProps {
  notes?: AnyRecord | null
  /** The recording as the server gives it. */
  session?: AnyRecord | null
  loading?: boolean
  /**
   * Without a handler, neither the generate nor the regenerate button is drawn.
   */
  onGenerate?: () => void
  generating?: boolean
  /**
   * Takes the place of the hint in the no-summary view, where it is announced as an alert.
   */
  generateError?: string
  hasTranscript?: boolean
  /**
   * Left out, it counts as true; only an explicit false removes the download button.
   */
  allowExport?: boolean
}

/**
 * Picks the line under the title when there is no error text. The failed wording asks the reader
 * to try again, so it is used only when there is a button to do so; a failed state without one
 * gets the same words as any other state.
 */
function hintOf(state: NotesState, canGenerate: boolean, hasTranscript: boolean): string {
  if (canGenerate) {
    return state === 'failed'
      ? text('The summary service couldn’t generate a summary right now. Please try again.')
      : text('Your transcript is ready. Generate a summary when you’d like.')
  }
  return hasTranscript
    ? text('No summary was generated for this recording.')
    : text('There isn’t a summary for this recording. A transcript is needed to generate one.')
}

function NoSummary({
  notes,
  session,
  onGenerate,
  generating,
  generateError,
  hasTranscript = false,
}: RecordingSummaryPanelProps) {
  const t = useTranslation()
  // The order of the checks matters: too little speech ends the matter even while generating is
  // set, and a run in progress hides an error left from an earlier try.
  const state = getTranscriptState(session, notes)
  if (state === 'insufficient_speech') {
    const message = t("There wasn't enough speech in this recording to generate a summary.")
    return <EmptyState icon={MicOff} title={t('No summary available')} message={message} />
  }
  // Both cases share one layout, but a run started here wins the wording, because only then is the
  // waiting time given.
  if (generating || state === 'processing') {
    return (
      <div role="status" className="flex flex-col items-center">
        <LoaderMark size={96} />
        <EmptyState
          className="pt-3"
          title={generating ? t('Generating summary...') : t('Summary is processing')}
          message={generating ? t('This takes about 15 seconds') : t('It will appear here when it’s ready.')}
        />
      </div>
    )
  }
  // Needs the transcript as well as the handler, so a parent may pass the handler at all times.
  const canGenerate = hasTranscript && onGenerate !== undefined
  // An absent or empty error is falsy, which lets the hint take its place below.
  const failure = generateError && (
    <span role="alert" className="text-destructive">
      {t(generateError)}
    </span>
  )
  return (
    <EmptyState
      icon={Brain}
      title={t('No summary available')}
      message={failure || t(hintOf(state, canGenerate, hasTranscript))}
    >
      {canGenerate && (
        <Button onClick={onGenerate}>
          <Sparkles aria-hidden />
          {t('Generate Summary')}
        </Button>
      )}
    </EmptyState>
  )
}

/** The AI summary of a recording, or why there is none. */
export function RecordingSummaryPanel(props: RecordingSummaryPanelProps) {
  const t = useTranslation()
  const { loading, onGenerate, generating, hasTranscript, allowExport = true } = props
  const summary = readSummary(props.notes, props.session)
  // Loading hides even a summary that could already be read, so that old notes do not flash up
  // before the new ones.
  if (loading || !summary) {
    return (
      <div className="flex h-full flex-col justify-center">
        {loading ? (
          <LoaderScene variant="compact" label={t('Loading summary...')} />
        ) : (
          <NoSummary {...props} />
        )}
      </div>
    )
  }
  // During a new run the present summary stays readable, and only the regenerate button is
  // disabled.
  return (
    <div className="flex flex-col gap-2 p-3">
      <SummarySections summary={summary} />
      {hasTranscript && onGenerate && (
        <Button
          variant="outline"
          className="w-full"
          disabled={generating}
          aria-busy={generating}
          onClick={onGenerate}
        >
          {generating ? <Spinner /> : <RefreshCw aria-hidden />}
          {generating ? t('Regenerating...') : t('Regenerate Summary')}
        </Button>
      )}
      {allowExport && (
        <Button
          variant="outline"
          className="w-full"
          onClick={() => downloadText(buildSummaryText(summary), `ai-summary-${utcDayOf()}.txt`)}
        >
          <Download aria-hidden />
          {t('Download Summary')}
        </Button>
      )}
    </div>
  )
}
