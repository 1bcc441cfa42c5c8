/*
 * Holds a phone camera's encoder to the frame rate and long edge of the current thermal level, and
 * notes the proof on the track. The proving loop reads level and capture, sets the encoder, then
 * checks that both still hold. A setting that is refused or cannot be confirmed goes to a settling
 * step, which keeps an earlier proof, accepts the camera's own settings, or throws unless the
 * rollback is on. A fresh camera runs the loop once and then gets it as a hook to run before
 * publishing.
 */
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { EncoderConfiguration, LocalVideoTrack } from '@/realtime/media/tracks'
import { computeEncoderConfig } from '../surfaces/encoderSizing'
import {
  getCaptureSettings,
  getSdkMediaStreamTrack,
  getTrackDimensions,
  isTrackLive,
} from '../surfaces/trackTools'
import {
  getProvenPolicy,
  isMobileCameraPolicyRollback,
  makeMobileCameraPolicyError,
  markCameraTrack,
  type MobileEncoderPolicy,
} from './cameraMarks'
import { type CaptureCaps, getThermalCaptureCaps, type ThermalLevel } from './thermalCaps'

const NORMAL_CAPTURE_FPS_ALLOWANCE = 30
const EDGE_TOLERANCE = 2
const DIMENSIONS_WAIT_MS = 200
const MAX_PASSES = 3

/** What to log when the caps could not be proven, by the step that set the encoder. */
const UNPROVEN: Record<Setter, string> = {
  'encoder-setter': 'Bitrate-only encoder config applied before capture dimensions were readable.',
  'pre-publish-setter': 'Bitrate-only pre-publish config could not prove capture dimensions.',
  'thermal-governor': 'Bitrate-only thermal config could not prove the capture envelope.',
}

type Size = { width?: number | undefined; height?: number | undefined }
type Proof = Pick<MobileEncoderPolicy, 'level' | 'encoderConfig' | 'source'>
type Setter = Exclude<Proof['source'], 'verified-capture-settings'>

/**
 * A missing or zero edge makes the whole size unknown, and an unknown size never counts as
 * fitting.
 */
const isKnown = ({ width = 0, height = 0 }: Size) => width > 0 && height > 0

const fitsEdge = (size: Size, caps: CaptureCaps) =>
  isKnown(size) && Math.max(size.width ?? 0, size.height ?? 0) <= caps.maxLongEdge + EDGE_TOLERANCE

/** Whether this configuration keeps a capture of this size within the caps. */
export function isEncoderConfigWithinPhoneCaps(
  capture: Size,
  config: EncoderConfiguration,
  caps: CaptureCaps,
): boolean {
  const { frameRate = 0 } = config
  // The size in the configuration decides when it is known, since that is what gets sent; a
  // bitrate-only configuration falls back on the size of the capture. A missing frame rate counts
  // as 0 and fails.
  return frameRate > 0 && frameRate <= caps.frameRate && fitsEdge(isKnown(config) ? config : capture, caps)
}

/** Whether the camera by itself gives no more than the caps. */
function captureMatchesPhoneCaps(track: LocalVideoTrack, caps: CaptureCaps): boolean {
  const { frameRate = 0, ...size } = getCaptureSettings(getSdkMediaStreamTrack(track))
  // With a cap of 20 frames a camera may still report up to 31, that is 30 plus 1 for rounding.
  // Under stricter caps the cap itself counts: 15 allows 16 and 10 allows 11.
  const allowance = caps.frameRate >= 20 ? NORMAL_CAPTURE_FPS_ALLOWANCE : caps.frameRate
  return fitsEdge(size, caps) && frameRate > 0 && frameRate <= allowance + 1
}

/** Writes a proof down for the capture that runs now. */
function recordMobileEncoderPolicy(track: LocalVideoTrack, proof: Proof): MobileEncoderPolicy {
  const mediaTrack = getSdkMediaStreamTrack(track)
  // The proof is tied to this media track, so one that is absent or has ended cannot carry it.
  if (!mediaTrack || mediaTrack.readyState === 'ended') {
    throw makeMobileCameraPolicyError(
      'Camera source identity was unavailable while confirming phone-safe settings.',
    )
  }
  const { frameRate: targetFrameRate, maxLongEdge } = getThermalCaptureCaps(proof.level)
  const policy = { ...proof, targetFrameRate, maxLongEdge, mediaTrack, appliedAt: Date.now() }
  markCameraTrack(track, { policy, policyFailure: null })
  return policy
}

/**
 * For a setting that failed or proved nothing: keeps a stricter earlier proof, or accepts a capture
 * that is within the caps by itself.
 */
function settleMobileEncoderPolicy(
  track: LocalVideoTrack,
  { level, encoderConfig, error }: Omit<Proof, 'source'> & { error: unknown },
): MobileEncoderPolicy | null {
  const kept = getProvenPolicy(track)
  const failure = errorMessageOf(error) || 'encoder policy unavailable'
  // Higher levels are stricter, so a proof for level 2 also covers level 1, but not the reverse.
  // The camera must still fit the caps of the kept level: for level 2 that is 642 pixels and 11
  // frames at most.
  if (kept && kept.level >= level && captureMatchesPhoneCaps(track, getThermalCaptureCaps(kept.level))) {
    logger.warn('[Agora] Retaining last confirmed mobile camera policy after setter failure:', failure)
    return kept
  }
  if (captureMatchesPhoneCaps(track, getThermalCaptureCaps(level))) {
    return recordMobileEncoderPolicy(track, { level, encoderConfig, source: 'verified-capture-settings' })
  }
  // The failure is noted before the throw, so that it stays on the track whichever way this ends.
  markCameraTrack(track, { policyFailure: failure })
  if (!isMobileCameraPolicyRollback()) {
    throw makeMobileCameraPolicyError('Phone-safe camera settings could not be applied.', error)
  }
  logger.warn('[Agora] Mobile camera policy failed open by explicit rollback:', failure)
  return null
}

/** Sets the encoder to the current level and proves it; again when the capture or the level moves meanwhile. */
export async function proveMobileCameraPolicy(
  track: LocalVideoTrack,
  getLevel: () => ThermalLevel,
  source: Setter,
): Promise<void> {
  for (let pass = 1; pass <= MAX_PASSES; pass++) {
    // Level, capture and size are read anew in each pass, because all of them can change while the
    // encoder is being set.
    const level = getLevel()
    const caps = getThermalCaptureCaps(level)
    const capture = getSdkMediaStreamTrack(track)
    const size = getTrackDimensions(track)
    const encoderConfig = computeEncoderConfig({ ...size, ...caps, bitrateOnlyWhenUnknown: true })
    // Returns nothing when an earlier proof, the camera's own settings or the rollback settles the
    // matter; otherwise the error passes through to the caller of the loop.
    const settle = (error: unknown) => void settleMobileEncoderPolicy(track, { level, encoderConfig, error })
    try {
      await track.setEncoderConfiguration(encoderConfig)
    } catch (error) {
      logger.warn('[Agora] Failed to apply adaptive encoder config:', errorMessageOf(error))
      return settle(error)
    }
    // The configuration was computed from the size of the earlier capture and says nothing about a
    // new one, so the pass is repeated. After the third pass the case is settled instead.
    if (getSdkMediaStreamTrack(track) !== capture) {
      if (pass === MAX_PASSES) settle('Camera source kept changing during pre-publish configuration.')
      continue
    }
    // Either proof is enough: the configuration keeps the picture within the caps, or the camera
    // does so unaided.
    if (!isEncoderConfigWithinPhoneCaps(size, encoderConfig, caps) && !captureMatchesPhoneCaps(track, caps)) {
      return settle(UNPROVEN[source])
    }
    recordMobileEncoderPolicy(track, { level, encoderConfig, source })
    // A level that moved during the await makes this proof outdated, so another pass follows while
    // there are passes left.
    if (getLevel() === level) return
  }
}

/** Holds a phone's fresh camera to its thermal caps, or fails with an error that `isMobileCameraPolicyError` knows. */
export async function applyMobileCameraPolicy(
  track: LocalVideoTrack,
  getLevel: () => ThermalLevel,
): Promise<void> {
  // A fresh camera may not report its dimensions yet. It gets one pause of 200 ms; if they are
  // still unknown, the loop goes on with a bitrate-only configuration.
  if (!getTrackDimensions(track).aspectRatio) {
    await wait(DIMENSIONS_WAIT_MS)
    if (!isTrackLive(track)) {
      throw makeMobileCameraPolicyError('Camera ended before phone-safe settings could be verified.')
    }
  }
  await proveMobileCameraPolicy(track, getLevel, 'encoder-setter')
  // The hook is set after the first proof, so a camera that failed it gets none. It takes the
  // getter and not a level, so that a phone that has warmed up since is held to its new caps.
  markCameraTrack(track, {
    prepareForPublish: () => proveMobileCameraPolicy(track, getLevel, 'pre-publish-setter'),
  })
}
