/*
 * Offers the actions for the shown part of a recording: share, download, clip, report and delete.
 * Which of them appear depends on whether the part can be played, whether it has transcript text
 * and whether the viewer may do more than look. Deleting and publishing are reported to the parent
 * through callbacks, which decides what to reload or where to go. The share window gets a session
 * put together from the recording and its transcript and summary.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronDown, Download, Ellipsis, Flag, Share2, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { type AnyRecord, isRecord, listOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation } from '@/lib/language/translate'
import { CreateClipMenu } from '../CreateClipMenu'
import { deleteRecording } from '../files/deleteRecording'
import { downloadRecordingFile, fetchRecordingFileSize, showDownloadOutcome } from '../files/downloads'
import { getCompositeRenderState, getRecordingPlaybackState, rawVideoUrl } from '../record/playbackState'
import { isViewOnly, type Recording } from '../record/recording'
import { formatFileSize, formatRecordingDate } from '../record/recordingFormats'
import { MeetingShareModal } from '../sharing/recap/MeetingShareModal'
import type { MeetingSession } from '../sharing/recap/recapMail'
import type { RecordingWords } from './useRecordingWords'

/** One button, or a choice where the file without the meeting's overlays is kept too. */
function DownloadButton({ recording }: { recording: Recording }) {
  const t = useTranslation()
  const recordingId = recording.id
  // Decides between the two forms of the button: a plain download, or a menu with two versions.
  const { hasOriginal } = getCompositeRenderState(recording)
  // Asked for only when there is an original to offer. The size is just a hint in the menu, so a
  // failure is not retried and the entry then stands without one.
  const originalSize = useQuery({
    queryKey: ['recording-original-size', recordingId],
    // The signal lets the query cancel the request when its result is no longer wanted.
    queryFn: ({ signal }) => fetchRecordingFileSize({ recordingId, signal }),
    enabled: hasOriginal,
    retry: false,
  }).data
  // Without a version the file with overlays is fetched, which is also the one plain button's
  // choice. The outcome goes to showDownloadOutcome, so neither caller handles it.
  const downloadRecordingVersion = (version?: 'original') =>
    void downloadRecordingFile({ recordingId, directUrl: rawVideoUrl(recording), version }).then(
      showDownloadOutcome,
    )
  // With an original present the button has no click handler of its own: it becomes the menu's
  // trigger, and a handler here would start a download each time the menu is opened.
  const button = (
    <Button variant="outline" onClick={hasOriginal ? undefined : () => downloadRecordingVersion()}>
      <Download aria-hidden />
      {t('Download')}
      {hasOriginal && <ChevronDown aria-hidden className="size-3.5 text-muted-foreground" />}
    </Button>
  )
  if (!hasOriginal) return button
  // An unknown size arrives as undefined, becomes 0 and shows nothing, so the menu can be used
  // before the size is known.
  const sizeOf = (bytes = 0) =>
    bytes > 0 && <span className="ml-auto pl-4 text-xs text-muted-foreground">{formatFileSize(bytes)}</span>
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>{button}</DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onSelect={() => downloadRecordingVersion()}>
          {t('With overlays')}
          {sizeOf(recording.file_size_bytes)}
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={() => downloadRecordingVersion('original')}>
          {t('Original, without overlays')}
          {sizeOf(originalSize)}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * Puts the part into the shape the share window reads. Only an access type of exactly "private"
 * makes it not public; a missing or different value counts as public. The summary is undefined
 * while there are no notes, and participants that are not records are dropped.
 */
const sessionOf = (
  recording: Recording,
  { transcript, summary }: RecordingWords,
  hasReplay: boolean,
): MeetingSession => ({
  recordingId: recording.id,
  shareToken: recording.share_token,
  isPublic: recording.access_type !== 'private',
  expiresAt: recording.expires_at,
  hasReplay,
  meetingSummary: summary.notes?.summary,
  transcriptSegments: transcript.segments,
  participants: listOf(recording.participants).filter(isRecord),
  custom_session_name: recording.title,
  startDate: formatRecordingDate(recording.recorded_at),
})

export interface DetailActionsProps {
  /** The part as the server gives it, and as the library reads it. */
  part: AnyRecord
  recording: Recording
  words: RecordingWords
  onReportIssue: () => void
  /**
   * Called when the share window reports that it has published, as the recording's sharing data
   * may then differ from what is shown.
   */
  onChanged: () => void
  /**
   * Called only when the recording is really gone, not when the deletion came to nothing.
   */
  onDeleted: () => void
}

/** What can be done with the shown part, beside the page's title. */
export function DetailActions({
  part,
  recording,
  words,
  onReportIssue,
  onChanged,
  onDeleted,
}: DetailActionsProps) {
  const t = useTranslation()
  const [isSharing, setIsSharing] = useState(false)
  // Read from the server's own record, while the other checks use the library's reading of it.
  const { canPlay } = getRecordingPlaybackState(part)
  // Gates sharing, clipping and deleting. Downloading needs only a playable part, and reporting an
  // issue is open to everyone who sees the page. Sharing is offered without a playable video too,
  // as long as the transcript has at least one segment; hasReplay then tells the share window that
  // there is no video.
  const isOwn = !isViewOnly(recording)
  return (
    <div className="flex flex-wrap gap-2">
      {isOwn && (canPlay || words.transcript.segments.length > 0) && (
        <Button onClick={() => setIsSharing(true)}>
          <Share2 aria-hidden />
          {t('Share')}
        </Button>
      )}
      {canPlay && <DownloadButton recording={recording} />}
      {canPlay && isOwn && <CreateClipMenu variant="outline" recording={recording} />}
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            variant="outline"
            size="icon"
            aria-label={t('Open recording actions for {title}', { title: recording.title })}
          >
            <Ellipsis aria-hidden />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem onSelect={onReportIssue}>
            <Flag aria-hidden />
            {t('Report issue')}
          </DropdownMenuItem>
          {isOwn && (
            <DropdownMenuItem
              variant="destructive"
              onSelect={() => void deleteRecording(t, recording).then((isGone) => isGone && onDeleted())}
            >
              <Trash2 aria-hidden />
              {t('Delete Recording')}
            </DropdownMenuItem>
          )}
        </DropdownMenuContent>
      </DropdownMenu>
      <MeetingShareModal
        isOpen={isSharing}
        session={sessionOf(recording, words, canPlay)}
        onClose={() => setIsSharing(false)}
        onPublished={onChanged}
      />
    </div>
  )
}
