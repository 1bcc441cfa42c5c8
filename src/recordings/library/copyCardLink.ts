/*
 * Turns a click on a card's copy action into a copied link, creating the share token first when
 * the recording has none, and falls back to the sharing settings or an error toast.
 */
import { describeFailure } from '@/components/actions/useAction'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { toast } from '@/lib/toasts/toast'
import type { Recording } from '../record/recording'
import { updateRecordingShare } from '../record/recordingRequests'
import { shareUpdateOf } from '../sharing/settings/saveSharing'
import { NO_SHARE_LINK, recordingShareUrl, shareTokenFromResponse } from '../sharing/shareLinks'

/**
 * Copies the link of a shared recording, and returns whether it did. Where none can be copied, its
 * settings open.
 */
export async function copyCardLink(
  recording: Recording,
  openSharing: (recording: Recording) => void,
): Promise<boolean> {
  // Checked before any request, so a private or expired recording is never given a new token here.
  if (recording.access_type === 'private' || recording.expired) {
    openSharing(recording)
    if (recording.access_type === 'private')
      toast.info(translate('Choose Public Link or Authenticated Viewers before copying a share link.'))
    else toast.error(translate('This share link has expired. Update the expiration before copying it.'))
    return false
  }
  try {
    // A request is made only when there is no token yet; it sends the sharing settings the
    // recording already has.
    const token =
      recording.share_token ??
      shareTokenFromResponse(await updateRecordingShare(recording.id, shareUpdateOf(recording)))
    const address = recordingShareUrl({ token })
    if (!address) throw new Error(NO_SHARE_LINK)
    if (await copyTextWithFallback(address)) return true
    // The clipboard refused. The new token is put into the copy handed over, because the caller's
    // recording may not have it yet.
    openSharing({ ...recording, share_token: token })
    toast.info(
      recording.share_token
        ? translate('Tap Copy to copy your share link.')
        : translate('Share link is ready — tap Copy to copy it.'),
    )
  } catch (error) {
    logger.error('Share failed:', error)
    // Failed requests and a missing address both end here, and the settings stay closed.
    toast.error(describeFailure(translate, error, translate('Failed to copy share link.')))
  }
  return false
}
