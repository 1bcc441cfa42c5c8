/*
 * Lays out one part of a recording: heading, copy and download buttons, player, notices and the
 * tabs with its words. The words come from useReplayWords, and a single MediaCore connects the
 * player with the tabs. Rights are worked out here from the owner flag, the source and the share
 * settings, then passed down.
 */
import { Download } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { type AnyRecord, recordOf } from '@protocol/fields'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { useTabTitle } from '@/lib/branding/useTabTitle'
import { useTranslation } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import { MediaCore } from '@/recordings/player/MediaCore'
import { VideoPlayer } from '@/recordings/player/VideoPlayer'
import { getPartialRecordingReason, getRecordingPlaybackState } from '@/recordings/record/playbackState'
import { normalizeRecording } from '@/recordings/record/recording'
import { RecordingFacts } from '@/recordings/recordingMarks'
import { recordingShareUrl } from '@/recordings/sharing/shareLinks'
import { TranscriptFailureNotice } from '@/recordings/transcript/transcriptNotices'
import { WordsTabs } from '@/recordings/WordsTabs'
import { downloadReplay } from './downloadReplay'
import type { Replay, ReplaySource } from './replayRequests'
import { useReplayWords } from './useReplayWords'

/**
 * Gives an empty string both for an address that safeLink turns down and for a recording that
 * reread could not get.
 */
const videoAddressOf = (recording: AnyRecord | undefined) =>
  safeLink(getRecordingPlaybackState(recording).videoUrl) ?? ''

export interface ReplayViewProps {
  source: ReplaySource
  replay: Replay
  /** Reads the recording anew; nothing when it is no longer given. */
  reread: () => Promise<AnyRecord | undefined>
  /** Stands under the heading. */
  partChoice: ReactNode
}

/** One part of a recording with its words. Mount it anew for another. */
export function ReplayView({ source, replay, reread, partChoice }: ReplayViewProps) {
  const t = useTranslation()
  const { recording, allParts, isOwner } = replay
  // The normalized copy serves the title, facts, id and access type. Share settings, playback
  // state and the partial mark are read from the recording as the server gave it.
  const shown = normalizeRecording(recording)
  const words = useReplayWords(source, replay)
  // The initializer runs once per mount, so renders caused by polling keep the same core. A new
  // one on each render would cut the tabs off from the video that is playing.
  const [core] = useState(() => new MediaCore())
  useTabTitle(shown.title)
  // Compared with false further down, so a setting that is absent allows the action. Only an
  // explicit false hides download or export.
  const { allowDownload, allowExport } = recordOf(recording.shareSettings)
  // Whoever comes through the library may do everything, even when the recording is view-only and
  // isOwner is therefore false.
  const mayDoAll = isOwner || source.by === 'library'
  // False for a library source or a private recording, which hides the copy button. The part is
  // named only where there is a choice: with one part partId is null, with three it is the id of
  // the part shown.
  const link =
    source.by === 'link' &&
    shown.access_type !== 'private' &&
    recordingShareUrl({ token: source.token, partId: allParts.length > 1 ? shown.id : null })
  // When the video's address expires, the player's callback rereads the recording and takes the
  // address from the new answer. A transcript that could not be read gets no notice under the
  // video, but the tabs receive the same transcript state with its retry.
  return (
    <>
      <header className="flex flex-wrap items-end justify-between gap-4">
        <div className="flex min-w-0 flex-1 basis-96 flex-col gap-2">
          <h1 className="line-clamp-3 text-2xl font-semibold tracking-tight wrap-anywhere">{shown.title}</h1>
          <RecordingFacts recording={{ ...shown, recordingTypeKnown: false, file_size_bytes: 0 }} />
        </div>
        <div className="flex gap-2">
          {link && <CopyButton value={link} label={t('Copy link')} />}
          {(mayDoAll || allowDownload !== false) && (
            <Button variant="outline" onClick={() => void downloadReplay(source, replay)}>
              <Download aria-hidden />
              {t('Download')}
            </Button>
          )}
        </div>
      </header>
      {partChoice}
      <div className="grid grid-cols-1 gap-4 lg:grid-cols-[minmax(0,1fr)_26rem] lg:gap-6">
        <div className="flex flex-col gap-4">
          <VideoPlayer
            core={core}
            src={videoAddressOf(recording)}
            availability={getRecordingPlaybackState(recording).state}
            segments={words.transcript.segments}
            onSourceExpired={async () => videoAddressOf(await reread())}
          />
          {recording.partial === true && (
            <Alert role="status" severity="warning">
              {t(getPartialRecordingReason(recording))}
            </Alert>
          )}
          {words.transcript.failure?.state !== 'read_failed' && (
            <TranscriptFailureNotice {...words.transcript} />
          )}
        </div>
        <WordsTabs
          {...words}
          core={core}
          allowExport={mayDoAll || allowExport !== false}
          className="h-128 lg:h-0 lg:min-h-[max(100%,26rem)]"
        />
      </div>
    </>
  )
}
