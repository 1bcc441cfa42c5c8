import type { AnyRecord } from '@protocol/fields'
import type { AccessType, Recording } from '../../record/recording'
import {
  recordingDetailRequest,
  recordingPath,
  type ShareUpdate,
  updateRecordingShare,
} from '../../record/recordingRequests'

export interface SharingForm {
  name: string
  access_type: AccessType
  /** A calendar date; null for a link that does not expire. */
  expires_at: string | null
  download_enabled: boolean
}

/** All four share settings, from a form or a recording. */
export const shareUpdateOf = (form: Omit<SharingForm, 'name'>): ShareUpdate => ({
  isPublic: form.access_type !== 'private',
  requiresAuth: form.access_type === 'registered',
  allowDownload: form.download_enabled,
  expiresAt: form.expires_at,
})

/** Stores the sharing dialog's form. A changed name is saved first; when that fails, nothing is shared. */
export async function saveSharing({ id, title }: Recording, form: SharingForm): Promise<AnyRecord> {
  if (form.name !== title)
    await recordingDetailRequest(recordingPath(id), { method: 'PUT', body: { name: form.name } })
  return updateRecordingShare(id, shareUpdateOf(form))
}
