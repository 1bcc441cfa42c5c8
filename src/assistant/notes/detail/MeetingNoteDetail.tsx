/*
 * Shows one meeting's summary, transcript, insights and assistant tools, starting from the note
 * that was picked in the list. `useFilledNote` loads the notes and the transcript in two queries
 * and merges them into that note, so the heading is there at once and the tabs fill as answers
 * arrive. `usePlayFrom` turns the note's recording into a function that plays from a given second,
 * used by the watch button and by the transcript. Deleting the transcript closes the view and
 * drops what was cached for the meeting.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { ArrowLeft, Lightbulb, Play, Trash2 } from 'lucide-react'
import { useNavigate } from 'react-router'
import { useAction } from '@/components/actions/useAction'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Spinner } from '@/components/ui/Spinner'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { requestJson } from '@/lib/api/requestJson'
import { confirmDialog, type ConfirmDialogConfig } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { openLinkInNewWindow, toSameOriginPath } from '@/lib/platform/openLinks'
import { LIBRARY_KEY, recordingPagePath, recordingPath } from '@/recordings/record/recordingRequests'
import { buildSummaryText, readSummary } from '@/recordings/summary/readSummary'
import { RecordingSummaryPanel } from '@/recordings/summary/RecordingSummaryPanel'
import { readTranscriptAnswer } from '@/recordings/transcript/transcriptLines'
import { TranscriptPanel } from '@/recordings/transcript/TranscriptPanel'
import { AIMeetingAssistantPanel } from '../generators/AIMeetingAssistantPanel'
import {
  extractStructuredNotes,
  type MeetingNote,
  mergeStructuredNotes,
  normalizeTranscriptEntries,
} from '../meetingNote'
import { MeetingNoteHeading } from '../MeetingNoteCard'
import { OxaRecapCard } from '../recap/OxaRecapCard'
import { recordingPlaybackUrl, timestampPlaybackUrl } from './playbackLinks'
import { listInsights, ScenarioInsights } from './ScenarioInsights'

/**
 * The texts are marked with `text` only, as a constant outside a component has no translator at
 * hand.
 */
const DELETE_TRANSCRIPT: ConfirmDialogConfig = {
  title: text('Delete this meeting transcript?'),
  description: text(
    'This will remove the transcript and AI notes for this meeting. This cannot be undone. A recap from Oxa stays.',
  ),
  badge: text('Permanent delete'),
  confirmLabel: text('Delete transcript'),
  cancelLabel: text('Keep transcript'),
  tone: 'danger',
  icon: 'trash',
}

interface MeetingNoteDetailProps {
  transcript: MeetingNote
  onBack: () => void
  /**
   * Called after a successful deletion, so that the owner of the list can load it again.
   */
  onTranscriptDeleted?: () => void
}

/** The picked note, filled with its recording's notes and transcript as they arrive. */
function useFilledNote(picked: MeetingNote) {
  const { id } = picked
  const notes = useQuery({
    queryKey: ['recording-notes', id],
    queryFn: async ({ signal }) =>
      extractStructuredNotes(await requestJson(recordingPath(id, '/notes'), { signal })),
  })
  const words = useQuery({
    queryKey: ['recording-transcript', id],
    queryFn: async ({ signal }) =>
      readTranscriptAnswer(await requestJson(recordingPath(id, '/transcript'), { signal })),
  })
  // Before the transcript arrives there are no segments to pass, so this call gets undefined.
  const transcript_entries = normalizeTranscriptEntries(words.data?.segments)
  // `transcript_entries` is written after the spread, so the loaded transcript replaces whatever
  // the merged note held under that name. The raw queries are returned too, because the tabs need
  // their loading and error flags.
  return { note: { ...mergeStructuredNotes(picked, notes.data), transcript_entries }, notes, words }
}

/** Plays a note's recording from a moment; undefined when there is no video. */
function usePlayFrom({ id, recording }: MeetingNote) {
  const navigate = useNavigate()
  // The recording's own playback address goes first. Its page is the second choice, and only when
  // `playbackReady` is exactly true: a missing value doesn't count as ready. Otherwise the address
  // is empty.
  const address =
    recordingPlaybackUrl(recording) || (recording.playbackReady === true ? recordingPagePath(id) : '')
  // Tries the address with second 0 to learn whether a link can be made at all. Returning
  // undefined, and not a function that does nothing, lets the caller leave out the watch button
  // and hand the transcript no way to seek.
  if (!timestampPlaybackUrl(address, 0)) return undefined
  return (seconds: number) => {
    const link = timestampPlaybackUrl(address, seconds) ?? ''
    // A link within this site goes through the router, which keeps the app loaded. Anything else
    // opens in a new window, so the note stays open behind it.
    const ownPath = toSameOriginPath(link)
    if (ownPath) void navigate(ownPath)
    else openLinkInNewWindow(link)
  }
}

function DeleteTranscriptButton({ transcript: { id }, onBack, onTranscriptDeleted }: MeetingNoteDetailProps) {
  const t = useTranslation()
  const cache = useQueryClient()
  // The two messages are translated here, as they are handed over as finished strings. `onDone`
  // holds what must happen only after the server has deleted the transcript.
  const deletion = useAction(() => requestJson(recordingPath(id, '/transcript'), { method: 'DELETE' }), {
    done: t('Transcript deleted.'),
    failed: t('Failed to delete transcript. Please try again.'),
    onDone() {
      onBack()
      onTranscriptDeleted?.()
      // Without this, opening the meeting again could show the deleted notes and transcript from
      // the cache. `removeQueries` matches by the start of a key, so `LIBRARY_KEY` also covers
      // longer keys that begin with it.
      for (const queryKey of [LIBRARY_KEY, ['recording-notes', id], ['recording-transcript', id]])
        cache.removeQueries({ queryKey })
    },
  })
  // The request is sent only after a yes: a dialog that was closed or declined ends the chain at
  // `&&`.
  const deleteMeetingTranscript = async () => (await confirmDialog(DELETE_TRANSCRIPT)) && deletion.run()
  return (
    <Button
      variant="outline"
      size="icon"
      aria-label={t('Delete transcript')}
      title={t('Delete transcript')}
      disabled={deletion.isBusy || !id}
      onClick={() => void deleteMeetingTranscript()}
    >
      {deletion.isBusy ? <Spinner /> : <Trash2 aria-hidden className="text-destructive" />}
    </Button>
  )
}

/** One meeting's summary, transcript and insights, with what the assistant and the model can add. */
export default function MeetingNoteDetail(props: MeetingNoteDetailProps) {
  const t = useTranslation()
  const { note, notes, words } = useFilledNote(props.transcript)
  // Takes the filled note and not the picked one, so it works on the recording as it stands after
  // the merge.
  const playFrom = usePlayFrom(note)
  // Built from the query's raw notes together with the recording. When there is no summary, the
  // copy button gets an empty text.
  const summary = readSummary(notes.data, note.recording)
  // The summary tab gives way to an error only when the first load failed, so a failed refetch
  // leaves a summary that was already loaded in view. The tabs sit beside the recap card on wide
  // screens and above it on narrow ones. The insights tab asks `listInsights` whether there is
  // anything to show, and explains which meetings get insights when the list is empty.
  return (
    <div className="flex flex-col gap-6">
      <div className="flex items-center gap-2">
        <Button variant="ghost" className="mr-auto -ml-3 text-muted-foreground" onClick={props.onBack}>
          <ArrowLeft aria-hidden />
          {t('Meeting Notes')}
        </Button>
        {playFrom && (
          <Button variant="outline" onClick={() => playFrom(0)}>
            <Play aria-hidden />
            <span className="max-sm:sr-only">{t('Watch recording')}</span>
          </Button>
        )}
        <CopyButton size="icon" label={t('Copy notes')} value={summary ? buildSummaryText(summary) : ''} />
        <DeleteTranscriptButton {...props} />
      </div>
      <MeetingNoteHeading note={note}>
        <h1 className="line-clamp-2 text-2xl font-semibold wrap-anywhere">{note.title}</h1>
      </MeetingNoteHeading>
      <Tabs defaultValue="summary">
        <TabsList>
          <TabsTrigger value="summary">{t('Summary')}</TabsTrigger>
          <TabsTrigger value="transcript">{t('Transcript')}</TabsTrigger>
          <TabsTrigger value="insights">{t('Insights')}</TabsTrigger>
          <TabsTrigger value="assistant">{t('Assistant')}</TabsTrigger>
        </TabsList>
        <div className="flex gap-x-4 max-lg:flex-col lg:items-start">
          <div className="min-w-0 flex-1">
            <TabsContent value="summary">
              {notes.isLoadingError ? (
                <ReadFailure message={t('Could not load the summary.')} onRetry={notes.refetch} />
              ) : (
                <Card className="overflow-hidden">
                  <RecordingSummaryPanel
                    allowExport
                    notes={notes.data}
                    session={note.recording}
                    loading={notes.isPending}
                    hasTranscript={note.transcript_entries.length > 0}
                  />
                </Card>
              )}
            </TabsContent>
            <TabsContent value="transcript">
              <Card className="h-[max(28rem,100dvh-17rem)] overflow-hidden">
                <TranscriptPanel
                  allowExport
                  recordingId={note.id}
                  segments={words.data?.segments}
                  availability={words.data?.availability}
                  loading={words.isPending}
                  currentTime={-1}
                  onSeek={playFrom}
                  {...(words.isError && {
                    failure: { state: 'read_failed' },
                    nextAction: 'reload',
                    // The failure props are spread in only when the query has an error, so
                    // otherwise the panel doesn't receive them at all. Unlike the summary, this
                    // checks `isError`, which is also true when a refetch fails after an earlier
                    // success.
                    onRetry: () => void words.refetch(),
                  })}
                />
              </Card>
            </TabsContent>
            <TabsContent value="insights" className="flex flex-col gap-3">
              <ScenarioInsights note={note} />
              {listInsights(note).length === 0 && (
                <EmptyState
                  icon={Lightbulb}
                  title={t('No insights for this meeting')}
                  message={t('Sales calls, coaching sessions and podcasts get insights of their own.')}
                />
              )}
            </TabsContent>
            {/* It stays mounted, so that what was generated outlasts a look at another tab. */}
            <TabsContent forceMount value="assistant" className="data-[state=inactive]:hidden">
              <AIMeetingAssistantPanel transcript={note} />
            </TabsContent>
          </div>
          <OxaRecapCard recording={note.recording} className="mt-4 shrink-0 lg:w-88" />
        </div>
      </Tabs>
    </div>
  )
}
