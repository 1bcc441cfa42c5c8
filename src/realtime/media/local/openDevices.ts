/*
 * Opens microphone, camera or screen through the browser and hands out bare media tracks. Options
 * become constraints: a chosen device is binding, while the picture size and rate of a camera are
 * only wishes. Refusals by the browser pass through to the caller unchanged.
 */
import type { CameraOptions, MediaEngine, MicrophoneOptions } from '../MediaEngine'
import { MediaError } from '../mediaErrors'
import type { EncoderConfiguration } from '../tracks'

function onlyTrack(tracks: readonly MediaStreamTrack[]): MediaStreamTrack {
  const [track] = tracks
  if (!track) throw new MediaError('DEVICE_NOT_FOUND', 'The device gave nothing.')
  return track
}

/**
 * With `exact` the browser fails rather than take another device. Without an id there is no
 * constraint, and the browser chooses.
 */
const exactly = (value: string | undefined) => (value ? { exact: value } : undefined)

export async function openMicrophone(
  options: MicrophoneOptions,
  deviceId?: string,
): Promise<MediaStreamTrack> {
  const { AEC = true, AGC = true, ANS = true, encoderConfig } = options
  // The encoding is either a preset name or an object; 'high_quality_stereo' asks for two
  // channels, and no encoding at all for one.
  const isStereo =
    typeof encoderConfig === 'string' ? encoderConfig.endsWith('stereo') : encoderConfig?.stereo === true
  const audio: MediaTrackConstraints = {
    echoCancellation: AEC,
    autoGainControl: AGC,
    noiseSuppression: ANS,
    channelCount: isStereo ? 2 : 1,
  }
  const device = exactly(deviceId)
  if (device) audio.deviceId = device
  return onlyTrack((await navigator.mediaDevices.getUserMedia({ audio })).getAudioTracks())
}

export async function openCamera(options: CameraOptions, deviceId?: string): Promise<MediaStreamTrack> {
  const { width = 640, height = 480, frameRate = 30 } = options.encoderConfig ?? {}
  // Plain numbers are ideals, so a camera without 640×480 still opens with the nearest it has.
  const video: MediaTrackConstraints = { width, height, frameRate }
  const device = exactly(deviceId)
  // A chosen device wins over the facing mode, as the two could contradict each other.
  if (device) video.deviceId = device
  else if (options.facingMode) video.facingMode = options.facingMode
  return onlyTrack((await navigator.mediaDevices.getUserMedia({ video })).getVideoTracks())
}

const FULL_HD: EncoderConfiguration = { width: 1920, height: 1080, frameRate: 5, bitrateMax: 3_000 }

export async function openScreen(
  { encoderConfig = '1080p_1' }: Parameters<MediaEngine['createScreenVideoTrack']>[0],
  withAudio: 'auto' | 'disable',
) {
  const encoding = encoderConfig === '1080p_1' ? FULL_HD : encoderConfig
  const { width = 1920, height = 1080, frameRate = 30 } = encoding
  // Only upper limits: a small window keeps its size, and a large screen is scaled down.
  const capture = await navigator.mediaDevices.getDisplayMedia({
    video: { width: { max: width }, height: { max: height }, frameRate: { max: frameRate } },
    audio: withAudio === 'auto',
  })
  // A missing picture is an error, but missing sound is not, since a screen may be shared without
  // it.
  return { picture: onlyTrack(capture.getVideoTracks()), sound: capture.getAudioTracks()[0], encoding }
}
