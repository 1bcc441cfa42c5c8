import { useQueryClient } from '@tanstack/react-query'
import { CLIP_PLATFORM_IDS, CLIP_RATIO_IDS, type ClipPlatformId, type ClipRatio } from '@protocol/clips'
import { type AnyRecord, choiceOf, idText, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { text } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { firstFilledText } from '../record/playbackState'
import { recordingIdOf } from '../record/recording'

type ClipStatus = 'pending' | 'processing' | 'ready' | 'failed'

/** What every clip editor writes. The platform cuts a clip whose status is "pending". */
export interface ClipDraft {
  recording_id: string | null
  folder_id?: string | null
  title: string
  description: string
  start_time_seconds: number
  end_time_seconds: number
  duration_seconds: number
  platform: ClipPlatformId
  aspect_ratio: ClipRatio
  tags: readonly string[]
  status?: ClipStatus
}

/** A stored clip: all fields of the server's record, and these. */
export interface RepurposedClip extends ClipDraft, AnyRecord {
  id: string
  status: ClipStatus
  file_url: string
  thumbnail_url: string
  error_message: string
  /** Empty when the recording has been deleted. */
  recording_name: string
}

export const CLIP_PLATFORMS: Readonly<Record<ClipPlatformId, { name: string; ratio: ClipRatio }>> = {
  youtube: { name: 'YouTube', ratio: '16:9' },
  instagram: { name: 'Instagram', ratio: '9:16' },
  tiktok: { name: 'TikTok', ratio: '9:16' },
  linkedin: { name: 'LinkedIn', ratio: '16:9' },
  twitter: { name: 'Twitter', ratio: '16:9' },
  facebook: { name: 'Facebook', ratio: '1:1' },
  custom: { name: text('Custom'), ratio: '16:9' },
}

/** The platforms that clips from lines and repurposed clips are made for. */
export const SHORT_FORM_PLATFORMS = ['youtube', 'instagram', 'tiktok', 'linkedin'] as const

export type ShortFormPlatform = (typeof SHORT_FORM_PLATFORMS)[number]

/** The start of the query key of every list of clips. */
export const CLIPS_KEY = ['repurposed-clips'] as const

/** Has every list of clips read again. */
export function useRefreshClips(): () => void {
  const cache = useQueryClient()
  return () => void cache.invalidateQueries({ queryKey: CLIPS_KEY })
}

export const CLIPS_PAGE_PATH = '/Dashboard?tab=clips'

export function readClip(record: AnyRecord): RepurposedClip {
  return {
    ...record,
    id: recordingIdOf(record),
    recording_id: idText(record.recording_id) || null,
    recording_name: textOf(record.recording_name),
    folder_id: idText(record.folder_id) || null,
    title: textOf(record.title),
    description: textOf(record.description),
    start_time_seconds: numberOf(record.start_time_seconds),
    end_time_seconds: numberOf(record.end_time_seconds),
    duration_seconds: numberOf(record.duration_seconds),
    platform: choiceOf(record.platform || 'youtube', CLIP_PLATFORM_IDS, 'custom'),
    aspect_ratio: choiceOf(record.aspect_ratio, CLIP_RATIO_IDS, '16:9'),
    tags: listOf(record.tags).map(textOf),
    status: choiceOf(record.status, ['processing', 'ready', 'failed'], 'pending'),
    file_url: firstFilledText(record, 'file_url', 'fileUrl'),
    thumbnail_url: textOf(record.thumbnail_url),
    error_message: textOf(record.error_message) || textOf(recordOf(record.metadata).error_message),
  }
}

export const isBeingCut = ({ status }: RepurposedClip): boolean =>
  status === 'pending' || status === 'processing'

export const createClip = async (draft: ClipDraft): Promise<RepurposedClip> =>
  readClip(await apiClient.entities.RepurposedClip.create(draft))

/** Creates a clip, and says whether that worked. A failure is logged under the given words. */
export const tryToCreateClip = (draft: ClipDraft, logAs: string): Promise<boolean> =>
  createClip(draft).then(
    () => true,
    (error: unknown) => {
      logger.error(logAs, error)
      return false
    },
  )

/** The three fields that hold a clip's range. */
export const rangeFields = (start: number, end: number) => ({
  start_time_seconds: start,
  end_time_seconds: end,
  duration_seconds: end - start,
})
