/*
 * Works out where a video stands at a given time from the last known runtime and the moment it
 * took hold, without playing through what lies between. Each list of elements yields a new map of
 * entries, built from the map before it, so lists must be handled in time order. A later lookup
 * adds the elapsed time to an entry and applies trim, duration and looping.
 */
import { idText } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import {
  isBackgroundVideo,
  readVideo,
  readVideoRuntime,
  type VideoPayload,
  type VideoRuntime,
} from '@/elements/records/media/video'
import { parseEmbeddedVideoUrl } from '@/lib/links/embeddedVideo'

/** The last thing that the room said of a video, and since when it holds. */
export interface TimelineVideoEntry {
  runtime: VideoRuntime
  sig: string
  at: number
  playback: Pick<VideoPayload['playback'], 'start_at' | 'end_at' | 'loop'>
  background: boolean
  embed: boolean
  source: string
}

/** By element id. */
export type TimelineVideos = ReadonlyMap<string, TimelineVideoEntry>

const timelineVideoId = (element: StageElement): string => idText(element.id) || 'video'

function entryOf(
  { data }: StageElement,
  at: number,
  earlier: TimelineVideoEntry | undefined,
): TimelineVideoEntry {
  const video = readVideo(data)
  const { playback, file_url: source } = video
  const background = isBackgroundVideo(video)
  const embed = parseEmbeddedVideoUrl(source) !== null
  const before = earlier?.source === source ? earlier : undefined
  const isEmbeddedBackground = background && embed
  const opening = {
    currentTime: playback.start_at,
    isPlaying: isEmbeddedBackground || playback.autoplay,
  }
  // A runtime sent by the room wins, then the one carried over for the same file, and only then
  // the opening from the video's settings.
  const runtime = readVideoRuntime(data._videoRuntime) ?? before?.runtime ?? opening
  const sig = JSON.stringify(runtime)
  // An unchanged runtime keeps its old start time. With a new one the video would jump back:
  // started at 0 s and repeated at 4 s, it would stand at 2 instead of 6 when the time is 6 s.
  return { runtime, sig, at: before?.sig === sig ? before.at : at, playback, background, embed, source }
}

/** The videos among a stage's elements. One that was there before with the same file runs on. */
export const timelineVideosOf = (
  elements: readonly StageElement[],
  at: number,
  before?: TimelineVideos,
): TimelineVideos =>
  new Map(
    elements
      .filter(({ type }) => type === 'video')
      .map((element) => [
        timelineVideoId(element),
        entryOf(element, at, before?.get(timelineVideoId(element))),
      ]),
  )

/**
 * The position of a video at a time, and whether it plays. Without `duration` only its trim can end
 * it.
 */
export function videoRuntimeAt(
  { runtime, at, playback, background, embed }: TimelineVideoEntry,
  t: number,
  duration = 0,
) {
  const isEmbeddedBackground = background && embed
  const trimEnd = isEmbeddedBackground ? null : playback.end_at
  // With neither a trim nor a known duration the end is infinite, so the video simply runs on.
  const end = Math.min(trimEnd ?? Infinity, duration > 0 ? duration : Infinity)
  const loopStart = trimEnd ? Math.min(playback.start_at, end) : 0
  const loops = playback.loop || (background && !trimEnd)
  const plays = runtime.isPlaying === true
  const position = (runtime.currentTime ?? 0) + (plays ? Math.max(0, t - at) : 0)
  // A seek counts only at the exact moment of its entry; later times must not repeat it.
  const known = { ...runtime, seek: t === at && runtime.seek === true }
  if (position < end) return { ...known, currentTime: position, isPlaying: plays }
  // The last condition also keeps the remainder below from dividing by zero when the loop has no
  // length.
  if (!plays || !loops || end <= loopStart) return { ...known, currentTime: end, isPlaying: false }
  return { ...known, currentTime: loopStart + ((position - loopStart) % (end - loopStart)), isPlaying: true }
}
