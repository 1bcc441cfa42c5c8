/*
 * Turns a media client's raw statistics into values ready to display. measure takes one sample,
 * and describeQuality and describeMedia turn it into labelled entries; both accept null and then
 * answer with placeholders or default codec names. The statistics are untyped records, so fields
 * pass through numberOrNull or textOf before they are used.
 */
import { numberOrNull, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { getUiLocale } from '@/lib/language/activeLocale'
import { text } from '@/lib/language/translate'
import type { MediaClient } from '@/realtime/media/MediaClient'
import type { NetworkQuality } from '@/realtime/media/statistics'
import { readSafely } from '../../surfaces/trackTools'

export type QualityMark = 'good' | 'warn' | 'bad' | 'unknown'

export interface MeasuredConnection {
  link: AnyRecord
  video: AnyRecord
  audio: AnyRecord
}

const NO_VALUE = '--'

const withOneDecimal = (value: number) =>
  value.toLocaleString(getUiLocale(), { minimumFractionDigits: 1, maximumFractionDigits: 1 })

/**
 * As a type guard it lets measure call the client's methods afterwards without null checks.
 */
const hasRtcStats = (client: MediaClient | null | undefined): client is MediaClient =>
  client?.connectionState === 'CONNECTED' && typeof client.getRTCStats === 'function'

/** Some media networks answer one record for each track. */
function firstTrackOf(statistics: unknown): AnyRecord {
  const values = Object.values(recordOf(statistics))
  // A number or string directly among the values marks a flat record, which is used itself.
  // Otherwise the first value is taken: { a: { sendFrameRate: 30 } } gives the inner record.
  const isFlat = values.some((value) => typeof value === 'number' || typeof value === 'string')
  return recordOf(isFlat ? statistics : values[0])
}

/** What the client measures now; null while it is not connected. */
export function measure(client: MediaClient | null | undefined): MeasuredConnection | null {
  if (!hasRtcStats(client)) return null
  return {
    link: recordOf(readSafely(() => client.getRTCStats())),
    video: firstTrackOf(readSafely(() => client.getLocalVideoStats())),
    audio: firstTrackOf(readSafely(() => client.getLocalAudioStats())),
  }
}

/**
 * The lower bound belongs to the worse mark: with 150 and 300, 149 is good, 150 and 299 are warn,
 * and 300 is bad.
 */
function markOf(value: number | null, goodBelow: number, badFrom: number): QualityMark {
  if (value === null) return 'unknown'
  if (value < goodBelow) return 'good'
  return value < badFrom ? 'warn' : 'bad'
}

function formatBitrate(value: unknown): string {
  // A missing value becomes negative and so shows the placeholder, while a real 0 shows as 0 Kbps.
  // The unit is chosen before rounding: 999,999 gives 1000 Kbps, 1,000,000 gives 1.0 Mbps.
  const kilobits = (numberOrNull(value) ?? -1) / 1000
  if (kilobits < 0) return NO_VALUE
  return kilobits >= 1000 ? `${withOneDecimal(kilobits / 1000)} Mbps` : `${Math.round(kilobits)} Kbps`
}

/** The four tiles. Loss is measured as a fraction of 1 and shown in percent. */
export function describeQuality(measured: MeasuredConnection | null, grades: Partial<NetworkQuality> = {}) {
  const { link = {}, video = {}, audio = {} } = measured ?? ({} as Partial<MeasuredConnection>)
  const latency = numberOrNull(link.RTT)
  // The empty array drops a missing rate, but a measured 0 stays in.
  const rates = [video, audio].flatMap((sent) => numberOrNull(sent.currentPacketLossRate) ?? [])
  // The worse rate counts. Its mark comes from the unrounded number, so 0.0496 reads 5.0% and is
  // still warn.
  const loss = rates.length > 0 ? Math.max(...rates) * 100 : null
  // Higher grades are worse: 1 and 2 are good, 3 and 4 warn, 5 and up bad. Grade 0 or no sample
  // gives unknown.
  const gradeMark = (grade: number | undefined) => markOf((measured && grade) || null, 3, 5)
  return [
    {
      label: text('Latency'),
      value: latency === null ? NO_VALUE : `${Math.round(latency)}ms`,
      mark: markOf(latency, 150, 300),
    },
    {
      label: text('Packet Loss'),
      value: loss === null ? NO_VALUE : `${withOneDecimal(loss)}%`,
      mark: markOf(loss, 2, 5),
    },
    {
      label: text('Bandwidth (Send)'),
      value: formatBitrate(link.SendBitrate),
      mark: gradeMark(grades.uplinkNetworkQuality),
    },
    {
      label: text('Bandwidth (Receive)'),
      value: formatBitrate(link.RecvBitrate),
      mark: gradeMark(grades.downlinkNetworkQuality),
    },
  ]
}

/** What is sent. */
export function describeMedia(measured: MeasuredConnection | null) {
  const { video = {}, audio = {} } = measured ?? ({} as Partial<MeasuredConnection>)
  const frameRate = numberOrNull(video.sendFrameRate)
  const [width, height] = [video.sendResolutionWidth, video.sendResolutionHeight].map(numberOrNull)
  return [
    { label: text('Video Codec'), value: textOf(video.codecType).toUpperCase() || 'VP8' },
    { label: text('Audio Codec'), value: textOf(audio.codecType).toUpperCase() || 'OPUS' },
    { label: text('Frame Rate'), value: frameRate === null ? NO_VALUE : `${Math.round(frameRate)} fps` },
    { label: text('Resolution'), value: width && height ? `${width}x${height}` : NO_VALUE },
  ]
}
