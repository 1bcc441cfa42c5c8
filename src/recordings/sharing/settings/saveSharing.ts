import type { AnyRecord } from '@protocol/fields'
import { parseDateText, toDateText } from '@/lib/time/clockTexts'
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

/** A link is shared until its last day is over on the host's own clock. */
export const endOfLastDay = (day: string): string => new Date(`${day}T23:59:59.999`).toISOString()

/** The last day of a link that expires then; one without a time is that day already. */
export const lastDayOf = (expiresAt: string): string =>
  parseDateText(expiresAt) ? expiresAt : toDateText(new Date(expiresAt))

/** The share settings that a form or a recording names. */
export const shareUpdateOf = ({
  access_type,
  download_enabled,
  expires_at,
}: Partial<SharingForm>): ShareUpdate => ({
  ...(access_type && { isPublic: access_type !== 'private', requiresAuth: access_type === 'registered' }),
  allowDownload: download_enabled,
  expiresAt: expires_at && parseDateText(expires_at) ? endOfLastDay(expires_at) : expires_at,
})

/** Stores what was edited in the sharing dialog. A changed name is saved first; when that fails, nothing is shared. */
export async function saveSharing({ id, title }: Recording, edits: Partial<SharingForm>): Promise<AnyRecord> {
  const { name = title } = edits
  if (name !== title) await recordingDetailRequest(recordingPath(id), { method: 'PUT', body: { name } })
  return updateRecordingShare(id, { ...shareUpdateOf(edits), endsSupportLinks: true })
}
