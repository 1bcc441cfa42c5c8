/*
 * Asks before a recording is deleted, sends the request and reports the result in toasts. The
 * question is put together from what is lost and what stays, and a declined question ends the call
 * before anything is sent.
 */
import type { AnyRecord } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import type { Translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { Recording } from '../record/recording'
import { recordingDetailRequest, recordingPath } from '../record/recordingRequests'

/**
 * In milliseconds, so the notice stays for 15 seconds.
 */
const CLEANUP_NOTICE_MS = 15_000

function confirmDeleteRecording(t: Translate, { title, isRegistrantsReplay }: Recording): Promise<boolean> {
  const description = t(
    "This recording leaves your account right away and you can't undo this. Once its files are removed, our storage keeps a protected backup copy for about 30 days, then erases it for good.",
  )
  const loss = t(
    'People who registered for the event can watch this recording as its replay. They lose it too.',
  )
  const clips = t('Clips that were cut from it stay, and so do their links.')
  // The loss for registrants goes first. When the flag is false or unset, that entry is false and
  // filter drops it, so join leaves no stray space. An empty title also falls back to the untitled
  // label.
  return confirmDialog({
    title: t('Delete this recording?'),
    description: [isRegistrantsReplay === true && loss, description, clips].filter(Boolean).join(' '),
    subject: title || t('Untitled Recording'),
    badge: t('Quick check'),
    confirmLabel: t('Delete recording'),
    cancelLabel: t('Keep recording'),
    tone: 'danger',
    icon: 'trash',
  })
}

/** Says so when the answer to a delete leaves files to be removed later. */
function showRecordingCleanupNotice(t: Translate, result?: AnyRecord | null): void {
  // Only a literal true counts; a null answer or one without the field shows no notice.
  if (result?.pending !== true) return
  toast.message(t('File cleanup is still pending'), {
    description: t(
      "Some of this recording's files are still being removed. Cleanup retries on its own, so you don't need to delete it again.",
    ),
    duration: CLEANUP_NOTICE_MS,
  })
}

/** Asks, deletes and says how it went. Returns whether the recording is gone. */
export async function deleteRecording(t: Translate, recording: Recording): Promise<boolean> {
  // A declined question and a failed request both return false, so callers can refresh their list
  // on true alone.
  if (!(await confirmDeleteRecording(t, recording))) return false
  try {
    const result = await recordingDetailRequest(recordingPath(recording.id), { method: 'DELETE' })
    toast.success(t('Recording deleted.'))
    showRecordingCleanupNotice(t, result)
    // Also true while files wait for cleanup, because the recording has already left the account.
    return true
  } catch (error) {
    toast.error(describeFailure(t, error, t('Failed to delete recording.')))
    return false
  }
}
