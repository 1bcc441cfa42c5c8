import { isRecord, numberOrNull, textOf } from '@protocol/fields'

const QUALITY_LEVELS = ['unknown', 'excellent', 'good', 'fair', 'poor', 'critical'] as const

export type StreamQualityLevel = (typeof QUALITY_LEVELS)[number]

/** Rates in kbit/s, times in milliseconds, loss in percent. */
export interface StreamFigures {
  bitrate: number | null
  latency: number | null
  packetLoss: number | null
  jitter: number | null
  availableBandwidth: number | null
}

/** One reading of the host's outgoing path. */
export interface StreamHealthSample extends StreamFigures {
  source: string
  lastUpdate: number
  quality: StreamQualityLevel
}

export const EMPTY_SAMPLE: StreamHealthSample = {
  bitrate: null,
  latency: null,
  packetLoss: null,
  jitter: null,
  availableBandwidth: null,
  source: '',
  lastUpdate: 0,
  quality: 'unknown',
}

export const HIGH_LATENCY_MS = 500
/** Without packet loss, a latency up to this still counts as "good". */
const LATENCY_CEILING_MS = 800

const STREAM_QUALITY_THRESHOLDS = {
  excellent: { minBitrate: 4000, maxLatency: 100, maxPacketLoss: 0.5 },
  good: { minBitrate: 2500, maxLatency: 200, maxPacketLoss: 1 },
  fair: { minBitrate: 1200, maxLatency: 400, maxPacketLoss: 3 },
  poor: { minBitrate: 600, maxLatency: 800, maxPacketLoss: 8 },
} as const

export const STREAM_PROFILES = {
  minimal: { resolution: '360p', fps: 15, videoBitrate: 400, audioBitrate: 48 },
  low: { resolution: '480p', fps: 24, videoBitrate: 800, audioBitrate: 64 },
  medium: { resolution: '720p', fps: 30, videoBitrate: 2000, audioBitrate: 96 },
  high: { resolution: '1080p', fps: 30, videoBitrate: 4500, audioBitrate: 128 },
  ultra: { resolution: '1080p', fps: 60, videoBitrate: 6500, audioBitrate: 160 },
} as const

export type StreamProfile = keyof typeof STREAM_PROFILES

/** Whether a reading may raise alerts and change the profile. */
export const isTrusted = ({ source }: StreamHealthSample): boolean =>
  source === 'agora-rtc' || source === 'provider'

/** Grades a connection by bandwidth, latency and loss; what is not known counts against nothing. */
export function classifyStreamQuality({
  availableBandwidth,
  latency,
  packetLoss,
}: Partial<StreamFigures>): StreamQualityLevel {
  const [bandwidth, delay, loss] = [availableBandwidth ?? Infinity, latency ?? 0, packetLoss ?? 0]
  if (bandwidth === Infinity && typeof packetLoss !== 'number')
    return delay > HIGH_LATENCY_MS ? 'fair' : 'unknown'
  const isCleanFor = (level: keyof typeof STREAM_QUALITY_THRESHOLDS) =>
    bandwidth >= STREAM_QUALITY_THRESHOLDS[level].minBitrate &&
    loss <= STREAM_QUALITY_THRESHOLDS[level].maxPacketLoss
  if (isCleanFor('excellent') && delay <= STREAM_QUALITY_THRESHOLDS.excellent.maxLatency) return 'excellent'
  if (isCleanFor('good') && delay <= LATENCY_CEILING_MS) return 'good'
  if (isCleanFor('fair')) return 'fair'
  return isCleanFor('poor') ? 'poor' : 'critical'
}

export const toHundredths = (value: number | null): number | null => value && Math.round(value * 100) / 100

/** A sample from raw statistics under any of their usual names; null when they hold no figure. */
export function normalizeStreamStats(raw: unknown, defaultSource = 'provider'): StreamHealthSample | null {
  if (!isRecord(raw)) return null
  const figures: StreamFigures = {
    bitrate: numberOrNull(raw.bitrate ?? raw.sendBitrate ?? raw.videoSendBitrate),
    latency: numberOrNull(raw.latency ?? raw.rtt ?? raw.roundTripTime),
    packetLoss: toHundredths(numberOrNull(raw.packetLoss ?? raw.packetLossRate)),
    jitter: toHundredths(numberOrNull(raw.jitter)),
    availableBandwidth: numberOrNull(raw.availableBandwidth ?? raw.bandwidth),
  }
  if (Object.values(figures).every((figure) => figure === null)) return null
  const quality = QUALITY_LEVELS.find((level) => level === textOf(raw.quality).toLowerCase())
  return {
    ...figures,
    source: textOf(raw.source) || defaultSource,
    lastUpdate: Date.now(),
    quality: quality ?? classifyStreamQuality(figures),
  }
}

/** The profile that fits a reading; null if the reading doesn't tell the connection's capacity. */
export function adaptiveProfileFor(sample: StreamHealthSample): StreamProfile | null {
  const capacity = sample.availableBandwidth ?? sample.bitrate
  if (capacity === null || !isTrusted(sample) || sample.quality === 'unknown') return null
  const budget = 0.8 * capacity
  if (sample.quality === 'excellent') {
    if (budget > 6000) return 'ultra'
    return budget > 4000 ? 'high' : 'medium'
  }
  if (sample.quality === 'good') return budget > 3500 ? 'medium' : 'low'
  return sample.quality === 'fair' && budget > 2000 ? 'low' : 'minimal'
}
