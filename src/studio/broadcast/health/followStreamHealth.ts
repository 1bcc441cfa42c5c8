/*
 * Samples the host's outgoing path once a second into the studio's StreamHealth and, except on
 * mobile, limits the camera to a profile that the host chose. Each sample is built from the call's
 * own statistics and handed to the health object, which the monitor reads. The camera part watches
 * that object and the media together, since either a new choice or a new track calls for work. One
 * abort signal ends it all.
 */
import { logger } from '@/lib/logging/logger'
import { isMobileRuntime } from '@/lib/platform/device'
import { applyCameraResolution } from '@/realtime/local-media/camera/configureCamera'
import { computeEncoderConfig } from '@/realtime/local-media/surfaces/encoderSizing'
import { getOriginMediaStreamTrack, getTrackDimensions } from '@/realtime/local-media/surfaces/trackTools'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import { isSevereNetwork, sampleCallQuality } from '../../media/callQuality'
import type { Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'
import { watchAll } from '../../state/watch'
import { StreamHealth } from './StreamHealth'
import { normalizeStreamStats, STREAM_PROFILES, type StreamProfile } from './streamQuality'

const SAMPLE_EVERY_MS = 1000

export const streamHealthOf = studioPart(() => new StreamHealth())

/**
 * A named grade wins over the computed one in normalizeStreamStats, so "critical" overrides good
 * figures, while null leaves the grading to them. Without a single figure the result is null,
 * whatever the grade.
 */
function readSample({ media }: Studio) {
  const call = media.get()
  // The media network's worst grade counts even if latency and loss still look fine.
  return normalizeStreamStats({
    ...sampleCallQuality(call),
    quality: isSevereNetwork(call) ? 'critical' : null,
  })
}

/**
 * Derives the encoder limits from the profile. For medium, "720p" parses to 720, the long edge
 * becomes 720 * 16 / 9 = 1280, and the bitrate may range from 1000 to 2000.
 */
function capCamera(track: LocalVideoTrack, profile: StreamProfile): Promise<void> {
  const { resolution, fps, videoBitrate } = STREAM_PROFILES[profile]
  const size = getTrackDimensions(getOriginMediaStreamTrack(track))
  const maxLongEdge = (Number.parseInt(resolution) * 16) / 9
  const sized = computeEncoderConfig({ ...size, frameRate: fps, maxLongEdge, sizeToSource: true })
  return track.setEncoderConfiguration({ ...sized, bitrateMin: videoBitrate / 2, bitrateMax: videoBitrate })
}

/**
 * Limits the camera to a profile that the host chose. Phones limit their cameras by their
 * temperature instead.
 */
function applyManualProfile(studio: Studio, signal: AbortSignal) {
  const health = streamHealthOf(studio)
  // The track limited last. Only that track is restored once the manual profile ends, so a camera
  // that was never limited here is left alone.
  let capped: LocalVideoTrack | null = null
  const apply = (track: LocalVideoTrack | null, profile: StreamProfile | null) => {
    let work: Promise<unknown> | null = null
    if (track && profile) work = capCamera(track, profile)
    else if (track && track === capped) work = applyCameraResolution(track)
    // Null once no profile applies, so a repeated call without one doesn't restore the camera
    // again.
    capped = profile && track
    // Nobody awaits this work, so a failure is logged here instead of becoming an unhandled
    // rejection.
    work?.catch((error: unknown) => logger.warn('[Studio] Failed to apply the stream profile:', error))
  }
  // While the profile is adaptive this yields null, which means no manual limit.
  const read = () => {
    const { isAdaptive, currentProfile } = health.get()
    return {
      track: studio.media.get().localUser?.videoTrack ?? null,
      profile: isAdaptive ? null : currentProfile,
    }
  }
  watchAll([health, studio.media], read, ({ track, profile }) => apply(track, profile), signal)
  // Lifts the limit when the monitor stops; otherwise the camera would keep it.
  signal.addEventListener('abort', () => apply(read().track, null))
}

/** Reads the host's outgoing path once a second, until the signal aborts. */
export function followStreamHealth(studio: Studio, signal: AbortSignal): void {
  const health = streamHealthOf(studio)
  const sample = () => health.take(readSample(studio))
  const timer = setInterval(sample, SAMPLE_EVERY_MS)
  // The first reading is taken at once, not after the first interval.
  sample()
  if (!isMobileRuntime()) applyManualProfile(studio, signal)
  signal.addEventListener('abort', () => {
    clearInterval(timer)
    health.reset()
  })
}
