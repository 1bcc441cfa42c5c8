/*
 * Saves the video of the watched part in one of two ways. An open share link is handed to the
 * browser as a download from the server; everyone else saves the video's own address under the
 * recording's name. A toast reports the result, or why there is nothing to save.
 */
import { recordOf } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { toast } from '@/lib/toasts/toast'
import { saveVideoAddress, showDownloadOutcome, startDownload } from '@/recordings/files/downloads'
import { firstFilledText, getRecordingPlaybackState, rawVideoUrl } from '@/recordings/record/playbackState'
import { recordingIdOf } from '@/recordings/record/recording'
import { type Replay, type ReplaySource, sharePath } from './replayRequests'

/** Saves the watched part as a file, and says how that went. */
export async function downloadReplay(source: ReplaySource, { recording, isOwner }: Replay): Promise<void> {
  const { canPlay, isProcessing } = getRecordingPlaybackState(recording)
  if (!canPlay) {
    const processing = translate('This recording is still processing')
    toast.error(isProcessing ? processing : translate('This recording is not available to download'))
    return
  }
  // A browser's download sends no sign-in. Whoever needs one saves the video's own address.
  const { isPublic, requiresAuth } = recordOf(recording.shareSettings)
  // All four conditions must hold. An absent isPublic counts as public, and an owner takes the
  // other way even on an open link.
  if (source.by === 'link' && !isOwner && !requiresAuth && isPublic !== false) {
    const part = encodeURIComponent(recordingIdOf(recording))
    // The id 'v1' gives '/download/v1' below the share path, while an empty id gives plain
    // '/download' without a trailing slash.
    startDownload(API_BASE_URL + sharePath(source.token, `/download${part && `/${part}`}`))
    showDownloadOutcome('downloaded')
    return
  }
  // A name goes before a title, and the plain word is used when both are empty.
  const fileName = firstFilledText(recording, 'name', 'title') || 'recording'
  const outcome = await saveVideoAddress(rawVideoUrl(recording), fileName)
  if (outcome === 'unavailable') toast.error(translate('No download available'))
  else showDownloadOutcome(outcome)
}
