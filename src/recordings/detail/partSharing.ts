import type { AnyRecord } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { text, translate } from '@/lib/language/translate'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { toast } from '@/lib/toasts/toast'
import type { Recording } from '../record/recording'
import type { ShareUpdate } from '../record/recordingRequests'
import {
  ensureRecordingShareToken,
  NO_SHARE_LINK,
  openRecordingShareWindow,
  recordingShareUrl,
  shareTokenFromResponse,
} from '../sharing/shareLinks'

export interface SharedPart {
  recording: Recording
  /** Its id, when the recording has several parts. */
  partId: string | null
  updateShare: (update: ShareUpdate) => Promise<AnyRecord>
}

const NOT_COPIED = text('Failed to copy share link')

/** What is said if a recording was made public for its link, and is private again. */
const REVERTED: Record<string, string> = {
  [NO_SHARE_LINK]: text('Could not generate share link. The recording was reverted to private.'),
  [NOT_COPIED]: text('Failed to copy share link. The recording was reverted to private.'),
}

/** Returns why the link was not copied; null when it was. */
async function copyLinkOf(token: string | null, partId: string | null): Promise<string | null> {
  const address = recordingShareUrl({ token, partId })
  if (!address) return NO_SHARE_LINK
  return (await copyTextWithFallback(address)) ? null : NOT_COPIED
}

async function revertShareToPrivate({ updateShare }: SharedPart, fault: string): Promise<string> {
  try {
    await updateShare({ isPublic: false })
    return REVERTED[fault] ?? fault
  } catch {
    return text(
      'Failed to copy share link and could not revert to private. The recording is now public — open Sharing Settings to copy the link manually.',
    )
  }
}

/**
 * Copies a part's link and makes the part public. If the copy fails, the part is private again, or
 * the error says that it is not.
 */
export async function copyShareLink(part: SharedPart): Promise<void> {
  const { recording, partId, updateShare } = part
  if (recording.expired)
    throw new Error(
      text('This share link has expired. Update the expiration in Sharing Settings before copying it.'),
    )
  const isPrivate = recording.access_type === 'private'
  if (!recording.share_token) {
    const answer = await updateShare(isPrivate ? { isPublic: true } : {})
    const fault = await copyLinkOf(shareTokenFromResponse(answer), partId)
    if (fault) throw new Error(isPrivate ? await revertShareToPrivate(part, fault) : fault)
    return
  }
  // Browsers allow a copy during the click, and often no longer after a request.
  const fault = await copyLinkOf(recording.share_token, partId)
  if (fault) throw new Error(fault)
  if (!isPrivate) return
  await updateShare({ isPublic: true }).catch((cause: unknown) => {
    throw new Error(
      text(
        'Could not make this recording public — the copied link will stay private until sharing is enabled.',
      ),
      { cause },
    )
  })
}

/** Opens the page that people with the link see, or says why not. */
export async function openPublicRecordingPage({ recording, partId, updateShare }: SharedPart): Promise<void> {
  if (recording.access_type === 'private')
    return void toast.message(translate('Make this recording public before opening its public page.'))
  if (recording.expired)
    return void toast.error(
      translate('This share link has expired. Update the expiration before opening it.'),
    )
  try {
    await openRecordingShareWindow({
      partId,
      ensureToken: () => ensureRecordingShareToken({ existingToken: recording.share_token, updateShare }),
    })
  } catch (error) {
    toast.error(describeFailure(translate, error, translate('Failed to open public page')))
  }
}
