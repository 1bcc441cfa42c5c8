import { type ClipPlatformId, type ClipRatio, MAX_CLIP_SECONDS, MIN_CLIP_SECONDS } from '@protocol/clips'
import { translate } from '@/lib/language/translate'
import type { Recording } from '../../record/recording'
import { type ClipDraft, rangeFields, type RepurposedClip } from '../clipRecord'
import type { ClipRange } from './trim'

const DEFAULT_LENGTH_SECONDS = 60
const SAME_POINT_SECONDS = 0.05
/** A clip's length is the difference of two decimal fractions, which is not exact. */
const ROUNDING_SECONDS = 1e-6

export interface ClipForm {
  title: string
  description: string
  trim: ClipRange
  platform: ClipPlatformId
  ratio: ClipRatio
  /** Empty for none. */
  folderId: string
  tags: readonly string[]
}

export interface EditorSubject {
  recording?: Pick<Recording, 'id' | 'title' | 'duration_seconds' | 'file_url'> | null
  /** The clip that is edited; absent for a new one. */
  clip?: RepurposedClip
}

/** The editor's fields at its opening. The timeline never ends before the clip does. */
export function openClipForm({ recording, clip }: EditorSubject): ClipForm {
  const length = recording?.duration_seconds || clip?.duration_seconds || DEFAULT_LENGTH_SECONDS
  const end = clip?.end_time_seconds || length
  return {
    title: clip?.title ?? translate('{name} - Clip', { name: recording?.title || translate('Recording') }),
    description: clip?.description ?? '',
    trim: { start: clip?.start_time_seconds ?? 0, end, duration: Math.max(length, end) },
    platform: clip?.platform ?? 'youtube',
    ratio: clip?.aspect_ratio ?? '16:9',
    folderId: clip?.folder_id ?? '',
    tags: clip?.tags ?? [],
  }
}

/** Why the form cannot be saved; null when it can. */
export function findClipFault({ title, trim }: ClipForm): string | null {
  const length = trim.end - trim.start
  if (!title.trim()) return translate('Please enter a title for the clip')
  if (length <= 0) return translate('End time must be after start time')
  if (length < MIN_CLIP_SECONDS - ROUNDING_SECONDS) return translate('Clip must be at least 1 second long')
  if (length <= MAX_CLIP_SECONDS + ROUNDING_SECONDS) return null
  return translate('Clip is too long ({minutes} min). Maximum clip length is {limit} minutes.', {
    minutes: Math.round(length / 60),
    limit: MAX_CLIP_SECONDS / 60,
  })
}

/** Whether trim or format have changed, so that the clip's file no longer fits. */
export function needsNewCut({ trim, ratio, platform }: ClipForm, clip: RepurposedClip): boolean {
  const moved = Math.max(
    Math.abs(trim.start - clip.start_time_seconds),
    Math.abs(trim.end - clip.end_time_seconds),
  )
  return (
    moved > SAME_POINT_SECONDS + ROUNDING_SECONDS || ratio !== clip.aspect_ratio || platform !== clip.platform
  )
}

/** What is stored of the form. Only a new clip, or one that is to be cut again, names a status: "pending" asks for the cut. */
export function toClipDraft(form: ClipForm, { recording, clip }: EditorSubject): ClipDraft {
  const isCutAgain = clip && needsNewCut(form, clip)
  return {
    recording_id: recording?.id || (clip?.recording_id ?? null),
    title: form.title.trim(),
    description: form.description.trim(),
    ...rangeFields(form.trim.start, form.trim.end),
    aspect_ratio: form.ratio,
    platform: form.platform,
    // Null, not absent: an update keeps the fields that it does not name.
    folder_id: form.folderId || null,
    tags: form.tags,
    ...((!clip || isCutAgain) && { status: 'pending' }),
    ...(isCutAgain && { file_url: null, fileUrl: null }),
  }
}
