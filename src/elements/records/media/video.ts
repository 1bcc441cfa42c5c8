import { choiceOf, numberOf, recordOf, textOf } from '@protocol/fields'
import {
  clampVolume,
  readClipSource,
  readPlaybackRuntime,
  trimOf,
  type ClipSource,
  type PlaybackRuntime,
  type Trim,
} from './playback'

export const VIDEO_MAX_UPLOAD_MB = 500
const DEFAULT_VIDEO_VOLUME = 50
const FULL_VOLUME = 100

const PIP_POSITIONS = ['top_left', 'top_right', 'bottom_left', 'bottom_right'] as const
export const PIP_SIZE = { min: 15, max: 40, step: 5, usual: 25 } as const

/** The data of a video element. */
export interface VideoPayload extends ClipSource {
  thumbnail_url: string
  /** A background video is always silent and always loops. */
  display_mode: 'fullscreen' | 'pip' | 'background'
  playback: Trim & {
    autoplay: boolean
    loop: boolean
    audio_mode: 'normal' | 'muted' | 'background'
    volume: number
    volume_explicit?: boolean
  }
  /** The size is a percentage of the stage's width. */
  pip_settings: { position: (typeof PIP_POSITIONS)[number]; size: number }
}

/** A video's stored volume. Older records hold 100 without anybody having chosen it. */
export function storedVideoVolume(video: unknown): number {
  const { volume, volume_explicit } = recordOf(recordOf(video).playback)
  const isUnset =
    volume === undefined || volume === null || (volume === FULL_VOLUME && volume_explicit !== true)
  return isUnset ? DEFAULT_VIDEO_VOLUME : clampVolume(volume)
}

/** Reads any data as a video. Missing fields get the values of a new one. */
export function readVideo(data: unknown): VideoPayload {
  const record = recordOf(data)
  const playback = recordOf(record.playback)
  const pip = recordOf(record.pip_settings)
  const source = readClipSource(record)
  return {
    ...source,
    thumbnail_url: textOf(record.thumbnail_url),
    display_mode: choiceOf(record.display_mode, ['pip', 'background'], 'fullscreen'),
    playback: {
      ...trimOf(playback, source.duration),
      autoplay: playback.autoplay !== false,
      loop: playback.loop === true,
      audio_mode: choiceOf(playback.audio_mode, ['muted', 'background'], 'normal'),
      volume: storedVideoVolume(record),
      ...(playback.volume_explicit === true && { volume_explicit: true }),
    },
    pip_settings: {
      position: choiceOf(pip.position, PIP_POSITIONS, 'bottom_right'),
      size: Math.min(PIP_SIZE.max, Math.max(PIP_SIZE.min, numberOf(pip.size, PIP_SIZE.usual))),
    },
  }
}

export const isBackgroundVideo = (video: VideoPayload) => video.display_mode === 'background'
export const isLoopingVideo = (video: VideoPayload) => video.playback.loop || isBackgroundVideo(video)

/** The slot `_videoRuntime` of a video on stage. */
export interface VideoRuntime extends PlaybackRuntime {
  /** A jump that every copy makes at once, however small. */
  seek?: boolean
  /** Set when somebody pressed a control; missing in reports of how the video plays. */
  playbackActionId?: string
}

export function readVideoRuntime(slot: unknown): VideoRuntime | null {
  const { seek, playbackActionId } = recordOf(slot)
  const runtime = readPlaybackRuntime(slot)
  return (
    runtime && {
      ...runtime,
      ...(seek === true && { seek }),
      ...(typeof playbackActionId === 'string' && { playbackActionId }),
    }
  )
}
