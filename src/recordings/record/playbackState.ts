import { type AnyRecord, firstField, numberOf, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { serverNow } from '@/lib/time/serverNow'

/** For this long after its creation a recording without a video may still get one. */
const PROCESSING_WINDOW_MS = 5_400_000
export const UPLOAD_DELAYED_NOTICE = text(
  'The recording upload is taking longer than expected. We’ll keep checking for it.',
)
export const NO_UPLOAD_NOTICE = text(
  'The cloud recorder didn’t upload any playable video for this recording.',
)

const DEFAULT_PARTIAL_REASON = text(
  'Some recording segments did not finish uploading from the cloud recorder, so a portion of the session is missing from this video. Every playable segment we received is here.',
)
const SMALLEST_VIDEO_BYTES = 131_072
const FEWEST_BYTES_PER_SECOND = 24_576

/** A recording as a server or the library spells it, or none. */
export type AnyRecording = AnyRecord | null | undefined

type PlaybackAvailability = 'missing' | 'delayed' | 'failed' | 'processing' | 'ready'

interface MediaFacts {
  status: string
  compressionStatus: string
  createdAtMs: number | null
  duration: number
  fileSize: number
  hasVideoUrl: boolean
  hasUploadedVideo: boolean
  hasMediaMetrics: boolean
  hasUndersizedMedia: boolean
  isWithinProcessingWindow: boolean
}

/** Whether a recording can be played, and why not. A missing recording has no media facts. */
export interface RecordingPlaybackState extends Partial<MediaFacts> {
  /** "failed" also stands for "nothing to play and nothing under way"; `isFailed` is false then. */
  state: PlaybackAvailability
  canPlay: boolean
  isFailed: boolean
  isProcessing: boolean
  videoUrl: string
}

/** A status word under the first of its names, trimmed and in lower case. */
export const wordOf = (record: AnyRecord, ...names: string[]): string =>
  trimmedTextOf(firstField(record, ...names)).toLowerCase()

/** A date in milliseconds; null for an empty or unreadable one. */
export function timeOf(value: unknown): number | null {
  if (!value || (typeof value !== 'string' && typeof value !== 'number')) return null
  const time = new Date(value).getTime()
  return Number.isFinite(time) ? time : null
}

/** The first of the named fields that holds a text. */
export const firstFilledText = (record: AnyRecord, ...names: string[]): string =>
  names.map((name) => textOf(record[name])).find(Boolean) ?? ''

/** The address of the video file, whether or not it can be played yet. */
export const rawVideoUrl = (recording: AnyRecord) =>
  firstFilledText(recording, 's3VideoUrl', 'fileUrl', 'file_url')

const isVerified = (recording: AnyRecord) =>
  recording.playbackReady === true || recording.playback_ready === true

const isInFlight = (recording: AnyRecord) =>
  ['recording', 'processing'].includes(wordOf(recording, 'status')) && !isVerified(recording)

const getPlayableVideoUrl = (recording: AnyRecord) => (isInFlight(recording) ? '' : rawVideoUrl(recording))

const minimumVideoBytes = (seconds: number) =>
  Math.max(SMALLEST_VIDEO_BYTES, Math.ceil(seconds * FEWEST_BYTES_PER_SECOND))

function readMediaFacts(recording: AnyRecord, hints: AnyRecord): MediaFacts {
  const fileSize = numberOf(firstField(recording, 'fileSize', 'file_size_bytes'))
  const duration = numberOf(firstField(recording, 'duration', 'duration_seconds'))
  const createdAtMs = timeOf(
    firstField(recording, 'createdAt', 'created_date', 'recorded_at', 'updatedAt', 'updated_at'),
  )
  const hasVideoUrl = Boolean(hints.hasVideo ?? rawVideoUrl(recording))
  return {
    status: wordOf(recording, 'status'),
    compressionStatus: wordOf(recording, 'compressionStatus', 'compression_status'),
    createdAtMs,
    duration,
    fileSize,
    hasVideoUrl,
    hasUploadedVideo: Boolean(hints.hasUploadedVideo ?? recording.s3VideoUrl),
    hasMediaMetrics: fileSize > 0 || duration > 0,
    hasUndersizedMedia:
      hasVideoUrl && fileSize > 0 && duration >= 5 && fileSize < minimumVideoBytes(duration),
    isWithinProcessingWindow: createdAtMs === null || serverNow() - createdAtMs < PROCESSING_WINDOW_MS,
  }
}

/** Whether the server reports on this recording's playback. Others are judged by their files. */
const isTracked = (recording: AnyRecord, hints: AnyRecord) =>
  isVerified(recording) ||
  ['recording', 'processing', 'failed'].includes(wordOf(recording, 'status')) ||
  Boolean(firstField(recording, 'playbackVerifiedAt', 'playback_verified_at')) ||
  wordOf(recording, 'playbackFailureReason', 'playback_failure_reason') !== '' ||
  hints.hasPlaybackFailure === true

/** Staff get no addresses, but hints: `hasVideo`, `hasUploadedVideo`, `hasPlaybackFailure`. */
export function getRecordingPlaybackState(
  recording: AnyRecording,
  hints: AnyRecord = {},
): RecordingPlaybackState {
  if (!recording)
    return { state: 'missing', canPlay: false, isFailed: false, isProcessing: false, videoUrl: '' }
  const facts = readMediaFacts(recording, hints)
  const { status, compressionStatus: compression, hasVideoUrl, fileSize, isWithinProcessingWindow } = facts
  const notice = status === 'processing' ? recording.playbackFailureReason : ''
  const hasEnded = status === 'completed' || status === 'failed'
  const hasMedia = hasVideoUrl && (facts.hasUploadedVideo || facts.hasMediaMetrics)
  const isSettled = hasVideoUrl && hasEnded
  // A short or silent recording is small, too. So a small file only counts as broken after the time
  // in which the server checks it.
  const isTinyAndOld =
    hasVideoUrl &&
    !isVerified(recording) &&
    fileSize > 0 &&
    fileSize < SMALLEST_VIDEO_BYTES &&
    !isWithinProcessingWindow
  const isCompressing =
    ['downloading', 'compressing', 'uploading'].includes(compression) ||
    (compression === 'pending' && !hasVideoUrl && !hasEnded)
  const isAwaited = !isTracked(recording, hints) && !hasMedia && isWithinProcessingWindow

  const hasFailedStep = status === 'failed' || compression === 'failed' || notice === NO_UPLOAD_NOTICE
  const isFailed = isTinyAndOld || (hasFailedStep && !isSettled)
  const isIncomplete = !isSettled && (facts.hasUndersizedMedia || isAwaited)
  const isInProgress = isInFlight(recording) || isCompressing || isIncomplete
  const isPlayable = hasVideoUrl && (isVerified(recording) || isSettled || (status === '' && hasMedia))
  function stateNow() {
    if (notice === UPLOAD_DELAYED_NOTICE) return 'delayed'
    if (isFailed) return 'failed'
    if (isInProgress) return 'processing'
    return isPlayable ? 'ready' : 'failed'
  }
  const state = stateNow()
  return {
    ...facts,
    state,
    canPlay: state === 'ready',
    isFailed,
    isProcessing: state === 'processing',
    videoUrl: getPlayableVideoUrl(recording),
  }
}

/** How far the meeting's overlays have been drawn onto a video that gets them afterwards. */
export function getCompositeRenderState(recording: AnyRecording) {
  const applies = recording?.recordingPipeline === 'composite' && Boolean(recording.overlayRender)
  const render = applies ? recordOf(recording.overlayRender) : {}
  const status = wordOf(render, 'status')
  return {
    applies,
    status,
    busy: status === 'queued' || status === 'rendering',
    assembling: applies && (render.sourceReady === false || recording.partial === true),
    hasOriginal: render.hasOriginal === true,
  }
}

/** Why a stretch of the session is missing from the video. */
export const getPartialRecordingReason = (recording: AnyRecording): string =>
  trimmedTextOf(recording?.partialReason) ||
  trimmedTextOf(recordOf(recording?.localMix).failureReason) ||
  DEFAULT_PARTIAL_REASON

/** What the server says about an upload that is late or never came; empty for every other reason. */
export const getPlaybackDelayNotice = (recording: AnyRecording): string =>
  [UPLOAD_DELAYED_NOTICE, NO_UPLOAD_NOTICE].find((notice) => notice === recording?.playbackFailureReason) ??
  ''
