import { isPhoneThermalGovernorEnabled } from '@/lib/platform/device'
import { MediaError } from '@/realtime/media/mediaErrors'
import type { EncoderConfiguration, LocalTrack } from '@/realtime/media/tracks'
import { getSdkMediaStreamTrack } from '../surfaces/trackTools'
import type { ThermalLevel } from './thermalCaps'

/** The proof that a phone's camera is sent within the caps of a thermal level. */
export interface MobileEncoderPolicy {
  level: ThermalLevel
  targetFrameRate: number
  maxLongEdge: number
  encoderConfig: EncoderConfiguration
  source: 'encoder-setter' | 'verified-capture-settings' | 'pre-publish-setter' | 'thermal-governor'
  appliedAt: number
  /** The proof is void for any other capture. */
  mediaTrack: MediaStreamTrack
}

/** What capturing, the thermal governor and publishing tell each other about a camera. */
export interface CameraMarks {
  policy?: MobileEncoderPolicy
  /** Why the last proof failed; null after one that held. */
  policyFailure?: string | null
  /** Brings the encoder to the thermal level of the moment; publishing runs it first. */
  prepareForPublish?: () => Promise<void>
}

const cameras = new WeakMap<LocalTrack, CameraMarks>()

/** Notes that the track shows a camera, not a screen, and lays marks over those it has. */
export function markCameraTrack<Track extends LocalTrack>(track: Track, marks: CameraMarks = {}): Track {
  cameras.set(track, { ...cameras.get(track), ...marks })
  return track
}

/** Undefined for a track that is no camera. */
export const getCameraMarks = (track: LocalTrack): CameraMarks | undefined => cameras.get(track)

/** The track's policy, if it was proven on the capture that runs now. */
export function getProvenPolicy(track: LocalTrack): MobileEncoderPolicy | null {
  const policy = cameras.get(track)?.policy
  const capture = getSdkMediaStreamTrack(track)
  return policy?.mediaTrack === capture && capture.readyState !== 'ended' ? policy : null
}

const POLICY_ERROR_CODE = 'MOBILE_CAMERA_POLICY'

/** A phone's camera could not be held to safe settings, so it must not be sent. */
export const makeMobileCameraPolicyError = (message: string, cause?: unknown): Error =>
  new MediaError(POLICY_ERROR_CODE, message, { cause })

export const isMobileCameraPolicyError = (error: unknown): boolean =>
  error instanceof MediaError && error.code === POLICY_ERROR_CODE

/** Whether a phone's camera is sent without a proof: the build that switches thermal care off switches this off too. */
export const isMobileCameraPolicyRollback = (): boolean => !isPhoneThermalGovernorEnabled()
