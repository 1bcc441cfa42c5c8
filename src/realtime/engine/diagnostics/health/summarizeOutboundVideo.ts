/*
 * Reduces a statistics report to totals over the video layers that are really being sent. Entries
 * are first narrowed to local outbound video without repair streams, then to the running layers,
 * whose values are summed. The returned counters must come back as `previous` with the next
 * report, since progress shows only between two reports.
 */
import { numberOrNull, recordOf, textOf } from '@protocol/fields'

type Entry = Readonly<Record<string, unknown>>

export type OutboundCounters = ReadonlyMap<string, { framesEncoded: number; bytesSent: number }>

/**
 * The name must start the text or follow a slash, so 'video/rtx' and 'video/flexfec-03' match and
 * 'video/VP8' does not.
 */
const REPAIR_CODEC = /(^|\/)(rtx|red|ulpfec|flexfec)\b/i

const layerIdOf = ({ id, ssrc, rid }: Entry) =>
  textOf(id) || `${numberOrNull(ssrc) ?? 'ssrc'}:${textOf(rid) || 'primary'}`

const countersOf = ({ framesEncoded, bytesSent }: Entry) => ({
  framesEncoded: numberOrNull(framesEncoded) ?? 0,
  bytesSent: numberOrNull(bytesSent) ?? 0,
})

function videoLayersOf(entries: Entry[]): Entry[] {
  const codecOf = ({ codecId }: Entry) => {
    const codec = entries.find(({ type, id }) => type === 'codec' && id === codecId)
    return textOf(codec?.mimeType ?? codec?.name)
  }
  return entries
    .filter(({ type, kind, mediaType }) => type === 'outbound-rtp' && (kind ?? mediaType) === 'video')
    .filter((entry) => !entry.isRemote && !entry.ended && !REPAIR_CODEC.test(codecOf(entry)))
}

/** What the camera's encoders really do, from the browser's own statistics. A layer counts while it makes progress. */
export function summarizeOutboundVideo(
  report: Iterable<unknown> | null,
  previous: OutboundCounters | null = null,
) {
  const layers = videoLayersOf([...(report ?? [])].map(recordOf))
  const running = layers.filter((layer) => {
    // Without earlier counters the active flag is all there is to go by, and a missing flag does
    // not count as running.
    if (layer.active === false || !previous) return layer.active === true
    const [before, now] = [previous.get(layerIdOf(layer)), countersOf(layer)]
    // A layer absent from the earlier counters is measured from zero, so its first frame or byte
    // counts as progress.
    return now.framesEncoded > (before?.framesEncoded ?? 0) || now.bytesSent > (before?.bytesSent ?? 0)
  })
  // Gives null when no running layer has a number, so that an unknown value is not taken for 0.
  const sum = (read: (layer: Entry) => unknown) => {
    const values = running.map((layer) => numberOrNull(read(layer))).filter((value) => value !== null)
    return values.length > 0 ? values.reduce((total, value) => total + value) : null
  }
  const reasons = new Set(running.map((layer) => textOf(layer.qualityLimitationReason)).filter(Boolean))
  // Keeps "no layer runs" apart from "cannot tell": a first report without any active flag gives
  // null, not 0.
  const isKnown = !!report && (!!previous || layers.some(({ active }) => typeof active === 'boolean'))
  // The counters cover stalled layers too, so one that resumes is compared with its own last count
  // and not with zero.
  return {
    videoOutboundLayers: isKnown ? running.length : null,
    videoQualityLimitationReason: [...reasons].toSorted().join(',') || null,
    videoFramesEncoded: sum((layer) => layer.framesEncoded),
    videoTotalEncodeTimeSeconds: sum((layer) => layer.totalEncodeTime),
    videoCpuLimitedSeconds: sum((layer) => recordOf(layer.qualityLimitationDurations).cpu),
    videoBandwidthLimitedSeconds: sum((layer) => recordOf(layer.qualityLimitationDurations).bandwidth),
    videoOutboundCounters: report && new Map(layers.map((layer) => [layerIdOf(layer), countersOf(layer)])),
  }
}
