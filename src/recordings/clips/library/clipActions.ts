/*
 * Holds what can be done with a single clip outside of any component: naming, downloading, cutting
 * again, deleting and explaining a failed cut. The download reports its own failures as toasts,
 * while a rejected retry or delete request is passed on to the caller.
 */
import { apiClient } from '@/lib/api/apiClient'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { downloadWithToken } from '../../files/downloads'
import type { RepurposedClip } from '../clipRecord'

/**
 * An empty title falls back too, not just a missing one. The name also serves as the download's
 * file name.
 */
export const clipTitleOf = ({ title }: RepurposedClip): string => title || translate('Untitled Clip')

export async function downloadClipFile(clip: RepurposedClip): Promise<void> {
  // The path is built from the id, so without one there is nothing to ask for.
  if (!clip.id) return void toast.error(translate('Download is not available for this clip yet'))
  const path = `/recording/repurposed-clip/${encodeURIComponent(clip.id)}`
  // Only "unavailable" is reported here; any other outcome ends the function without a message.
  if ((await downloadWithToken({ path, fileName: `${clipTitleOf(clip)}.mp4` })) !== 'unavailable') return
  logger.error('Download failed:', clip.id)
  toast.error(translate('Failed to download clip'))
}

/** Has a failed clip cut again. */
export const retryClip = ({ id }: RepurposedClip) =>
  apiClient.entities.RepurposedClip.update(id, { status: 'pending', file_url: null, fileUrl: null })

/** Asks, and deletes a clip. */
export async function deleteClip(clip: RepurposedClip): Promise<void> {
  const isSure = await confirmDialog({
    title: text('Delete this clip?'),
    description: text(
      'Once removed, this clip leaves your library for good — keep it if you still want to share or download it.',
    ),
    subject: clipTitleOf(clip),
    badge: text('Quick check'),
    confirmLabel: text('Delete clip'),
    cancelLabel: text('Keep clip'),
    tone: 'danger',
    icon: 'trash',
  })
  // Declining resolves quietly without a request, so a resolved promise doesn't prove that the
  // clip was deleted.
  if (isSure) await apiClient.entities.RepurposedClip.delete(clip.id)
}

/** Why a clip could not be cut, as an English sentence; empty when nobody knows. */
export const describeCutFailure = ({ error_message: message }: RepurposedClip): string =>
  /cannot find ffmpeg/i.test(message)
    ? text('This clip failed on an older version. Click retry to remake it.')
    : message
