import { type AnyRecord, firstField, idText, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { serverNow } from '@/lib/time/serverNow'
import {
  type AnyRecording,
  firstFilledText,
  getCompositeRenderState,
  getRecordingPlaybackState,
  timeOf,
} from './playbackState'

/** "delayed": the upload is late, and the server keeps checking. */
type RecordingStatus = 'processing' | 'delayed' | 'failed' | 'ready'

/** Who may open a recording's link: nobody, whoever is signed in, or everybody. */
export type AccessType = 'private' | 'registered' | 'public'

/** A recording in the library: all fields of the server's record, and these. */
export interface Recording extends AnyRecord {
  id: string
  title: string
  room_name: string
  file_url: string
  duration_seconds: number
  file_size_bytes: number
  recorded_at: string | null
  folder_id: string | null
  share_token: string | null
  access_type: AccessType
  expires_at: string | null
  expired: boolean
  download_enabled: boolean
  view_count: number
  participant_count: number
  recording_type: string
  /** Not the server's status word: rules for playback need the server's record, not this one. */
  status: RecordingStatus
  overlay_finishing: boolean
}

/** Whether a name was made by a machine: a record id, a UUID, or one word with a long number. */
const looksLikeGeneratedId = (name: string): boolean =>
  /^[\da-f]{24}$|^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$|^\S*\d{10}\S*$/i.test(name)

/** Whether a date is set and has come. An unreadable one has not. */
export const isPastExpiry = (value: unknown): boolean => (timeOf(value) ?? Infinity) <= serverNow()

/** Whether the user may only open and download the recording: it is somebody else's. */
export const isViewOnly = (recording: AnyRecord): boolean => recording.access === 'viewer'

export const recordingIdOf = (recording: AnyRecording): string =>
  idText(firstField(recording ?? {}, 'id', '_id'))

function getRecordingParticipantCount(recording: AnyRecording): number {
  const count = recording?.participantCount
  return typeof count === 'number' && Number.isInteger(count) && count >= 0
    ? count
    : listOf(recording?.participants).length
}

function titleOf(record: AnyRecord): string {
  const name = textOf(record.name)
  const isOwnName = name !== '' && name !== 'Meeting' && !looksLikeGeneratedId(name)
  return isOwnName ? name : textOf(record.roomName) || translate('Untitled Recording')
}

function libraryStatusOf(record: AnyRecord, withEligibility: boolean): RecordingStatus {
  const playback = getRecordingPlaybackState(record, withEligibility ? record : {})
  const code = withEligibility ? recordOf(record.viewOnlyLinkEligibility).code : null
  if (playback.state === 'delayed') return 'delayed'
  if (playback.isFailed) return 'failed'
  if (playback.isProcessing || code === 'RECORDING_NOT_READY') return 'processing'
  return code === 'RECORDING_UNAVAILABLE' && record.hasVideo !== true ? 'failed' : 'ready'
}

/** `withEligibility`: the staff's account view says which files exist, but not where. */
export function normalizeRecording(record: AnyRecord, withEligibility = false): Recording {
  const share = recordOf(record.shareSettings)
  const meetingId = textOf(record.meetingId)
  const openTo = share.requiresAuth ? 'registered' : 'public'
  return {
    ...record,
    id: recordingIdOf(record),
    title: titleOf(record),
    room_name: textOf(record.roomName) || (looksLikeGeneratedId(meetingId) ? '' : meetingId),
    file_url: firstFilledText(record, 's3VideoUrl', 'fileUrl'),
    duration_seconds: numberOf(record.duration),
    file_size_bytes: numberOf(record.fileSize),
    recorded_at: firstFilledText(record, 'createdAt', 'updatedAt') || null,
    folder_id: idText(record.folderId) || null,
    share_token: textOf(record.shareToken) || null,
    access_type: share.isPublic ? openTo : 'private',
    expires_at: textOf(share.expiresAt) || null,
    expired: isPastExpiry(share.expiresAt),
    download_enabled: share.allowDownload !== false,
    view_count: numberOf(firstField(record, 'viewCount', 'view_count')),
    participant_count: getRecordingParticipantCount(record),
    recording_type: textOf(record.recordingType) || 'agora_cloud',
    status: libraryStatusOf(record, withEligibility),
    overlay_finishing: getCompositeRenderState(record).busy,
  }
}
