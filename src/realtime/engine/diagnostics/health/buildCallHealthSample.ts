/*
 * Takes a snapshot of a call by merging the media client's statistics with the extras. The
 * statistics getters run through `readSafely`, and most figures through converters that bring them
 * to one unit and pass null on, so a missing statistic leaves a null in its field. The extras are
 * spread last and win over a field of the same name.
 */
import { numberOrNull } from '@protocol/fields'
import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import type { MediaClient } from '@/realtime/media/MediaClient'
import type { MobileDiagnosticsExtras } from './DiagnosticExtras'

/**
 * Null is returned before scaling, since arithmetic would turn it into 0 and make an unknown
 * figure look measured.
 */
const scaled = (scale: (value: number) => number) => (value: unknown) => {
  const number = numberOrNull(value)
  return number === null ? null : scale(number)
}
/**
 * Bits to kilobits with one decimal: 123,456 becomes 1,235 after the first division and rounding,
 * then 123.5.
 */
const kbps = scaled((bits) => Math.round(bits / 100) / 10)
/**
 * A share to a percentage with two decimals: 0.05123 becomes 512, then 5.12.
 */
const percent = scaled((rate) => Math.round(rate * 10_000) / 100)
const milliseconds = scaled((seconds) => seconds * 1_000)

/**
 * An empty list must be caught, because `Math.max()` without arguments is -Infinity.
 */
function highest(values: unknown[]): number | null {
  const numbers = values.map(numberOrNull).filter((value) => value !== null)
  return numbers.length > 0 ? Math.max(...numbers) : null
}

/**
 * The overall rate steps in only when no entry has a current one. A current rate of 0 is an answer
 * and does not fall back.
 */
const worstLoss = (received: { currentPacketLossRate: number; packetLossRate: number }[]) =>
  percent(
    highest(received.map((one) => one.currentPacketLossRate)) ??
      highest(received.map((one) => one.packetLossRate)),
  )

type Extras = Partial<MobileDiagnosticsExtras>

function describeSentVideo(client: MediaClient, extras: Extras) {
  const video = readSafely(() => client.getLocalVideoStats())
  // `||` lets a size of 0 fall back to the camera's own settings, as a missing one does.
  const captured = [
    video?.captureResolutionWidth || extras.cameraCaptureWidth,
    video?.captureResolutionHeight || extras.cameraCaptureHeight,
  ]
  // The long edge is the larger of the two, so 720 by 1280 and 1280 by 720 both give 1280.
  const sent = [video?.sendResolutionWidth, video?.sendResolutionHeight]
  return {
    videoSendLossPct: percent(video?.currentPacketLossRate),
    videoSendBitrateKbps: kbps(video?.sendBitrate),
    videoTargetSendBitrate: numberOrNull(video?.targetSendBitrate),
    videoCaptureFps: numberOrNull(video?.captureFrameRate),
    videoSendFps: numberOrNull(video?.sendFrameRate),
    videoEncodeFps: numberOrNull(video?.sendFrameRate),
    videoEncodeDelayMs: numberOrNull(video?.encodeDelay),
    videoCodec: video?.codecType ?? null,
    videoCaptureWidth: numberOrNull(captured[0]),
    videoCaptureHeight: numberOrNull(captured[1]),
    videoCaptureLongEdge: highest(captured),
    videoSendWidth: numberOrNull(sent[0]),
    videoSendHeight: numberOrNull(sent[1]),
    videoSendLongEdge: highest(sent),
  }
}

/**
 * A user who has audio but no track object is not counted as silent: `isPlaying` is then
 * undefined, not false.
 */
function describeReceiving(client: MediaClient) {
  const sounds = Object.values(readSafely(() => client.getRemoteAudioStats()) ?? {})
  return {
    remoteAudioRecvLossPct: worstLoss(sounds),
    remoteVideoRecvLossPct: worstLoss(Object.values(readSafely(() => client.getRemoteVideoStats()) ?? {})),
    remoteAudioFreezeRatePct: percent(highest(sounds.map(({ freezeRate }) => freezeRate))),
    remoteAudioFreezeMs: milliseconds(highest(sounds.map(({ totalFreezeTime }) => totalFreezeTime))),
    remoteUsers: client.remoteUsers.length,
    silentRemoteAudio: client.remoteUsers.filter(
      ({ hasAudio, audioTrack }) => hasAudio && audioTrack?.isPlaying === false,
    ).length,
  }
}

/** How a call is doing at this moment. What cannot be read is null. */
export function buildCallHealthSample(client: MediaClient, extras: Extras = {}) {
  const call = readSafely(() => client.getRTCStats())
  const audio = readSafely(() => client.getLocalAudioStats())
  return {
    at: Date.now(),
    rttMs: numberOrNull(call?.RTT),
    sendBitrateKbps: kbps(call?.SendBitrate),
    recvBitrateKbps: kbps(call?.RecvBitrate),
    audioSendLossPct: percent(audio?.currentPacketLossRate),
    audioSendBitrateKbps: kbps(audio?.sendBitrate),
    ...describeSentVideo(client, extras),
    ...describeReceiving(client),
    ...extras,
  }
}

export type CallHealthSample = ReturnType<typeof buildCallHealthSample>
