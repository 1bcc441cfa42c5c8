/*
 * Lays out one part of a recording: heading, player, transcript tabs, sharing and track list.
 * PartView holds the chosen track, the open state of the report dialog and one media core, which
 * the player, the transcript tabs and the start position from the address share. Choosing a track
 * in the list sets its id, which PartPlayer turns into a source address. Recovery, reports and
 * share changes go back through the capture, which reads the parts again so that new data flows
 * down as props.
 */
import { type ReactNode, Suspense, useEffect, useState } from 'react'
import { type AnyRecord, textOf } from '@protocol/fields'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { useTabTitle } from '@/lib/branding/useTabTitle'
import { useTranslation } from '@/lib/language/translate'
import { MediaCore } from '../player/MediaCore'
import { VideoPlayer, type VideoPlayerProps } from '../player/VideoPlayer'
import {
  getPartialRecordingReason,
  getPlaybackDelayNotice,
  getRecordingPlaybackState,
} from '../record/playbackState'
import { isViewOnly, normalizeRecording, recordingIdOf } from '../record/recording'
import { AccessBadges, RecordingFacts, StatusChips } from '../recordingMarks'
import { DETAIL_CARDS } from '../recordingPlaces'
import { TranscriptFailureNotice } from '../transcript/transcriptNotices'
import { WordsTabs } from '../WordsTabs'
import { DetailActions } from './DetailActions'
import { IssueReportDialog } from './IssueReportDialog'
import { CHECKING_UPLOAD, useRecovery } from './recovery'
import { ShareCard } from './ShareCard'
import { toApiOriginUrl, trackIdOf, TrackList } from './TrackList'
import { type RecordingParts, tracksOf } from './useRecordingParts'
import { useRecordingWords } from './useRecordingWords'
import { useStartFromAddress } from './useStartFromAddress'

interface OfPart {
  /** As the server gives it. */
  part: AnyRecord
  /**
   * The shared result of useRecordingParts, with the query, the merge of answers and the re-read
   * that the children use.
   */
  capture: RecordingParts
}

/**
 * Picks the chosen track's address, and falls back to the part's own video when no track is
 * chosen, the id is no longer listed or the track has no url. After a source expires this runs on
 * the re-read part; if that read fails, an empty record takes its place, so no track matches and
 * the fallback applies.
 */
function addressOf(part: AnyRecord, trackId: string | null): string {
  const track = tracksOf(part).find((one) => trackIdOf(one) === trackId)
  return toApiOriginUrl(textOf(track?.url) || getRecordingPlaybackState(part).videoUrl)
}

/** The player for a part or one of its tracks, with what its owner can do when it does not play. */
function PartPlayer({
  part,
  capture,
  trackId,
  ...player
}: OfPart & VideoPlayerProps & { trackId: string | null }) {
  const t = useTranslation()
  const recovery = useRecovery(part, capture)
  const { state, isProcessing } = getRecordingPlaybackState(part)
  // A running check takes precedence over the delay notice. The notice also decides what the
  // recover button asks for: with a notice on a part that has not failed it looks for the upload,
  // and otherwise it asks for a plain recovery.
  const notice = recovery.isChecking ? CHECKING_UPLOAD : getPlaybackDelayNotice(part)
  // Only an upload that is late can still be looked for.
  const isUploadCheck = notice !== '' && part.status !== 'failed'
  // Viewers without ownership get no recover handler at all, though they still see the notice.
  const isOwn = !isViewOnly(part)
  const { core } = player
  // Choosing a track starts it at once, while going back to the part's own file (null) does not
  // call play. React runs a child's effects before its parent's, so the effects of VideoPlayer for
  // the new source have run by then.
  useEffect(() => {
    if (trackId) core?.play()
  }, [trackId, core])
  // A chosen track counts as ready whatever the state of the part, since a track can be playable
  // while the part's own file is still being processed.
  return (
    <>
      <VideoPlayer
        {...player}
        src={addressOf(part, trackId)}
        availability={trackId ? 'ready' : state}
        onSourceExpired={async () => addressOf((await capture.reread(recordingIdOf(part))) ?? {}, trackId)}
        unavailableDescription={notice && t(notice)}
        onRecoverPlayback={isOwn ? () => void recovery.run(isUploadCheck) : undefined}
        recoverPlaybackLabel={isUploadCheck ? t('Check for upload') : undefined}
        recoverPlaybackPending={recovery.isBusy || recovery.isChecking}
      />
      {isProcessing && (
        <Button
          variant="outline"
          className="self-center"
          disabled={capture.query.isFetching}
          onClick={() => void capture.applyAnswer()}
        >
          {t('Check Status')}
        </Button>
      )}
    </>
  )
}

export interface PartViewProps extends OfPart {
  /** Stands under the heading. */
  partChoice: ReactNode
  onDeleted: () => void
}

/** One part of a recording with all that belongs to it. Mount it anew for another. */
export function PartView({ part, capture, partChoice, onDeleted }: PartViewProps) {
  const t = useTranslation()
  // The children get two forms of the same data: the normalized recording for display and sharing,
  // and the raw part for playback state, tracks and recovery.
  const recording = normalizeRecording(part)
  const words = useRecordingWords(part, capture)
  // The initializer function makes the core once per mount. Creating it directly in render would
  // give the player and the transcript a different core on each render.
  const [core] = useState(() => new MediaCore())
  // Null means the part's own file. This state would survive a change of part without a new mount,
  // and the id would then point to a track of the previous part.
  const [trackId, setTrackId] = useState<string | null>(null)
  const [isReporting, setIsReporting] = useState(false)
  useTabTitle(recording.title)
  useStartFromAddress(core)
  const { transcript } = words
  // Here applyAnswer gets no answer, so there is no record to merge and it just has the capture
  // and the library read again.
  const actions = { onReportIssue: () => setIsReporting(true), onChanged: () => void capture.applyAnswer() }
  // The share card is left out for view-only parts and failed recordings. A transcript failure in
  // the state read_failed is not announced under the player, unlike the other failures.
  return (
    <>
      <header className="flex flex-wrap items-end justify-between gap-4">
        <div className="flex min-w-0 flex-1 basis-96 flex-col gap-2">
          <div className="flex flex-wrap items-center gap-1.5">
            <h1 className="mr-2 line-clamp-3 text-2xl font-semibold tracking-tight wrap-anywhere">
              {recording.title}
            </h1>
            <StatusChips recording={recording} />
            <AccessBadges recording={recording} />
          </div>
          <RecordingFacts recording={recording} />
        </div>
        <DetailActions part={part} recording={recording} words={words} onDeleted={onDeleted} {...actions} />
      </header>
      {partChoice}
      <div className="grid grid-cols-1 items-start gap-4 lg:grid-cols-[minmax(0,1fr)_26rem] lg:grid-rows-[auto_1fr] lg:gap-x-6">
        <div className="flex flex-col gap-4">
          <PartPlayer
            part={part}
            capture={capture}
            trackId={trackId}
            core={core}
            segments={transcript.segments}
            onReportIssue={actions.onReportIssue}
          />
          {part.partial === true && (
            <Alert role="status" severity="warning">
              {t(getPartialRecordingReason(part))}
            </Alert>
          )}
          {transcript.failure?.state !== 'read_failed' && <TranscriptFailureNotice {...transcript} />}
        </div>
        <WordsTabs
          {...words}
          transcript={{ ...transcript, recordingId: recording.id }}
          core={core}
          className="h-128 lg:sticky lg:top-6 lg:row-span-2 lg:h-[max(28rem,100dvh-11.5rem)]"
        />
        <div className="flex flex-col gap-4">
          {!isViewOnly(part) && recording.status !== 'failed' && (
            <ShareCard recording={recording} capture={capture} />
          )}
          <Suspense>
            {DETAIL_CARDS.map((DetailCard, index) => (
              <DetailCard key={index} recording={recording} />
            ))}
          </Suspense>
          <TrackList tracks={tracksOf(part)} selectedId={trackId} onSelect={setTrackId} />
        </div>
      </div>
      <IssueReportDialog
        recordingId={recording.id}
        isOpen={isReporting}
        onClose={() => setIsReporting(false)}
        onChanged={actions.onChanged}
      />
    </>
  )
}
