/*
 * Judges health samples by a table of rules. A rule has a key, a layer, a test and, where the key
 * does not name the field to show, a reader for the value. The tests share small predicates, so
 * that one rule can stand back when another explains the trouble. The caller tells begun from
 * ongoing alerts by key, so keys in the table must stay unique.
 */
import { THERMAL_STATE } from '../../thermal/thermalRules'
import type { CallHealthSample } from './buildCallHealthSample'

const MOBILE_DIAG_THRESHOLDS = {
  audioSendLossPct: 5,
  videoSendLossPct: 10,
  audioRecvLossPct: 5,
  audioFreezeRatePct: 5,
  rttMs: 500,
  videoEncodeFrameRateFloor: 7,
  expectedMicSampleRate: 48_000,
  quietSystemVolume: 0.2,
  appOutputVolumeMaxed: 100,
}
/**
 * With a policy of 1280, an edge of 1282 still passes and 1283 does not.
 */
const EDGE_TOLERANCE = 2

export interface HealthAlert {
  layer: string
  key: string
  value: unknown
}

type Sample = Partial<CallHealthSample>
type Figure = number | null | undefined
/**
 * Only the truth of what `holds` returns matters, so it may hand back a count, a flag or null.
 */
type Rule = [
  key: string,
  layer: string,
  holds: (sample: Sample) => unknown,
  valueOf?: (sample: Sample) => unknown,
]

/** NaN fails every comparison, so an unknown figure raises no alert. */
const known = (figure: Figure) => figure ?? Number.NaN

const losesAudio = (sample: Sample) =>
  sample.publishingAudio && known(sample.audioSendLossPct) >= MOBILE_DIAG_THRESHOLDS.audioSendLossPct
const losesVideo = (sample: Sample) =>
  sample.publishingVideo && known(sample.videoSendLossPct) >= MOBILE_DIAG_THRESHOLDS.videoSendLossPct
const missesAudio = (sample: Sample) =>
  known(sample.remoteAudioRecvLossPct) >= MOBILE_DIAG_THRESHOLDS.audioRecvLossPct
const isSlow = (sample: Sample) => known(sample.rttMs) >= MOBILE_DIAG_THRESHOLDS.rttMs
/**
 * Without a policy the right side is NaN, and no edge exceeds it.
 */
const exceedsPolicy = (sample: Sample, edge: Figure) =>
  sample.publishingVideo && known(edge) > known(sample.cameraPolicyMaxLongEdge) + EDGE_TOLERANCE

/** Few frames are the encoder's fault only when the network does not explain them. */
function isEncoderStarved(sample: Sample) {
  // A target of 30 frames gives a floor of 15; with no target, or 0, the floor is 7.
  const floor = sample.cameraPolicyTargetFps
    ? sample.cameraPolicyTargetFps / 2
    : MOBILE_DIAG_THRESHOLDS.videoEncodeFrameRateFloor
  // Written as a negated `<=` so that an unknown frame rate, being NaN, leaves here too; `> floor`
  // would let it through.
  if (!sample.publishingVideo || !(known(sample.videoEncodeFps) <= floor)) return false
  const reasons = sample.videoQualityLimitationReason?.split(',')
  // The browser's reasons, where present, decide alone: 'bandwidth' raises nothing,
  // 'bandwidth,cpu' does. Otherwise the network is judged by loss and round-trip time.
  if (reasons) return reasons.some((reason) => reason !== 'bandwidth')
  return !losesAudio(sample) && !losesVideo(sample) && !isSlow(sample)
}

/**
 * The two volumes treat the unknown differently: an unknown system volume prevents the alert,
 * while an unknown app volume does not, because its comparison is negated. Other output ports,
 * such as headphones, are left out.
 */
const isTurnedDown = (sample: Sample) =>
  known(sample.nativeOutputVolume) < MOBILE_DIAG_THRESHOLDS.quietSystemVolume &&
  ['Speaker', 'Receiver'].includes(sample.nativeOutputPort ?? '') &&
  known(sample.remoteUsers) > 0 &&
  !sample.speakerMuted &&
  !(known(sample.appOutputVolume) < MOBILE_DIAG_THRESHOLDS.appOutputVolumeMaxed)

/**
 * Some rules depend on others: silent remote audio is blamed on the pipeline only when the
 * downlink loses little. The microphone rule holds from half the expected rate down, so 24,000 and
 * 16,000 raise it and 44,100 does not.
 */
const RULES: readonly Rule[] = [
  ['audioSendLossPct', 'network-uplink', losesAudio],
  ['videoSendLossPct', 'network-uplink', losesVideo],
  ['remoteAudioRecvLossPct', 'network-downlink', missesAudio],
  [
    'remoteAudioFreezeRatePct',
    'network-downlink',
    (sample) => known(sample.remoteAudioFreezeRatePct) >= MOBILE_DIAG_THRESHOLDS.audioFreezeRatePct,
  ],
  ['rttMs', 'network', isSlow],
  ['silentRemoteAudio', 'audio-pipeline', (sample) => sample.silentRemoteAudio && !missesAudio(sample)],
  ['videoEncodeFps', 'video-encoder', isEncoderStarved],
  [
    'videoOutboundLayers',
    'video-encoder-policy',
    (sample) => sample.dualStreamPolicy === 'single' && known(sample.videoOutboundLayers) > 1,
  ],
  [
    'videoCaptureEnvelope',
    'video-encoder-policy',
    (sample) => exceedsPolicy(sample, sample.videoCaptureLongEdge),
    (sample) => sample.videoCaptureLongEdge,
  ],
  [
    'videoSendEnvelope',
    'video-encoder-policy',
    (sample) => exceedsPolicy(sample, sample.videoSendLongEdge),
    (sample) => sample.videoSendLongEdge,
  ],
  ['thermalState', 'thermal', (sample) => known(sample.thermalState) >= THERMAL_STATE.SERIOUS],
  [
    'micSampleRate',
    'os-route',
    (sample) => known(sample.micSampleRate) <= MOBILE_DIAG_THRESHOLDS.expectedMicSampleRate / 2,
  ],
  ['audioRoute', 'os-route', (sample) => sample.audioRoute === 'carplay'],
  [
    'receiverRouting',
    'os-route',
    (sample) => sample.receiverRouting && sample.nativeSpeakerOn,
    (sample) => sample.nativeOutputPort ?? 'receiver',
  ],
  ['nativeOutputVolume', 'os-route', isTurnedDown],
]

/** What is wrong in two samples in a row. */
export function detectHealthAlerts(sample: Sample, previous: Sample | null): HealthAlert[] {
  // The first sample has no predecessor and raises nothing, and a single bad reading is passed
  // over. The value comes from the newer sample.
  return RULES.filter(([, , holds]) => previous && holds(previous) && holds(sample)).map(
    ([key, layer, , valueOf]) => ({
      layer,
      key,
      value: valueOf ? valueOf(sample) : sample[key as keyof Sample],
    }),
  )
}
