/*
 * Turns the statistics of a peer connection into figures for each direction and medium. The reader
 * keeps the last snapshot of each connection, and Comparison subtracts its counters from the new
 * ones to get growth and rates. One pass over the entries fills a single Readings object,
 * following ids to related entries such as the codec. Each read replaces the snapshot, so callers
 * that share a reader shorten each other's measuring interval.
 */
import type {
  LocalAudioStatistics,
  LocalVideoStatistics,
  RemoteAudioStatistics,
  RemoteVideoStatistics,
} from '../../statistics'

/** The figures of one connection. Rates are measured since the last look. */
export interface Readings {
  roundTripMs?: number
  /**
   * Bits per second, added up over the succeeded candidate pairs.
   */
  sentBits?: number
  receivedBits?: number
  /**
   * Both losses are shares from 0 to 1, taken from the stream that fares worst.
   */
  lossOut?: number
  lossIn?: number
  audioOut?: Omit<LocalAudioStatistics, 'sendVolumeLevel'>
  videoOut?: Omit<LocalVideoStatistics, 'captureResolutionWidth' | 'captureResolutionHeight'>
  audioIn?: RemoteAudioStatistics
  videoIn?: RemoteVideoStatistics
}

type Entry = Record<string, number | string | undefined> & { id: string; type: string; timestamp: number }

/**
 * A missing entry or field counts as 0, so figures a browser does not report never become NaN.
 */
const num = (entry: Entry | undefined, name: string) => Number(entry?.[name] ?? 0)
/**
 * Clamped because packetsLost can be negative when duplicates arrive: share(-2, 98) gives 0. An
 * empty whole also gives 0.
 */
const share = (part: number, whole: number) => (whole > 0 ? Math.min(1, Math.max(0, part / whole)) : 0)

/** Turns the browser's reports into the figures of the media boundary. */
export class ReportReader {
  /**
   * Weak keys let a snapshot go together with its connection, so nothing has to be cleaned up.
   */
  readonly #before = new WeakMap<RTCPeerConnection, Map<string, Entry>>()

  async read(connection: RTCPeerConnection | undefined): Promise<Readings> {
    if (!connection || connection.connectionState === 'closed') return {}
    const report = await connection.getStats()
    const entries = new Map<string, Entry>()
    report.forEach((entry: Entry) => entries.set(entry.id, entry))
    // Fetch the old snapshot before the next line overwrites it, or everything would be compared
    // with itself.
    const before = this.#before.get(connection)
    this.#before.set(connection, entries)
    return toReadings([...entries.values()], new Comparison(entries, before))
  }
}

class Comparison {
  readonly #entries: ReadonlyMap<string, Entry>
  readonly #before: ReadonlyMap<string, Entry> | undefined

  constructor(entries: ReadonlyMap<string, Entry>, before: ReadonlyMap<string, Entry> | undefined) {
    this.#entries = entries
    this.#before = before
  }

  get = (id: unknown) => (typeof id === 'string' ? this.#entries.get(id) : undefined)

  /**
   * Gives 0 for an entry that was not there last time, and also when a counter has fallen.
   */
  grown(entry: Entry, name: string): number {
    const before = this.#before?.get(entry.id)
    return before ? Math.max(0, num(entry, name) - num(before, name)) : 0
  }

  bitsPerSecond(entry: Entry, name: string): number {
    const elapsedMs = entry.timestamp - (this.#before?.get(entry.id)?.timestamp ?? entry.timestamp)
    // The 8 000 is 8 bits times 1 000 ms: 25 000 more bytes in 2 000 ms make 100 000 bits per
    // second. Without an earlier entry the elapsed time is 0, and so is the rate.
    return elapsedMs > 0 ? Math.round((this.grown(entry, name) * 8_000) / elapsedMs) : 0
  }
}

function toReadings(entries: readonly Entry[], compare: Comparison): Readings {
  const readings: Readings = {}
  for (const entry of entries) {
    if (entry.type === 'candidate-pair' && entry.state === 'succeeded') {
      // Seconds become milliseconds. With several succeeded pairs the last one sets the round
      // trip, while the bits add up.
      readings.roundTripMs = num(entry, 'currentRoundTripTime') * 1000
      readings.sentBits = (readings.sentBits ?? 0) + compare.bitsPerSecond(entry, 'bytesSent')
      readings.receivedBits = (readings.receivedBits ?? 0) + compare.bitsPerSecond(entry, 'bytesReceived')
    } else if (entry.type === 'outbound-rtp') readSent(readings, entry, compare)
    else if (entry.type === 'inbound-rtp') readReceived(readings, entry, compare)
  }
  return readings
}

function readSent(readings: Readings, entry: Entry, compare: Comparison) {
  // The loss comes from the receiver's report, found through remoteId; it is 0 until there is one.
  const loss = num(compare.get(entry.remoteId), 'fractionLost')
  readings.lossOut = Math.max(readings.lossOut ?? 0, loss)
  const common = {
    ...codecOf(entry, compare),
    sendBitrate: compare.bitsPerSecond(entry, 'bytesSent'),
    currentPacketLossRate: loss,
  }
  if (entry.kind === 'audio') {
    // Not merged: a later stream of the same kind replaces the figures of an earlier one.
    readings.audioOut = common
    return
  }
  // Frames since the last look, for the average delay below: 0.15 s of encoding over 30 frames is
  // 5 ms each.
  const encoded = compare.grown(entry, 'framesEncoded')
  readings.videoOut = {
    ...common,
    captureFrameRate: num(compare.get(entry.mediaSourceId), 'framesPerSecond'),
    sendFrameRate: num(entry, 'framesPerSecond'),
    sendResolutionWidth: num(entry, 'frameWidth'),
    sendResolutionHeight: num(entry, 'frameHeight'),
    targetSendBitrate: num(entry, 'targetBitrate'),
    encodeDelay: encoded ? (compare.grown(entry, 'totalEncodeTime') * 1000) / encoded : 0,
  }
}

function readReceived(readings: Readings, entry: Entry, compare: Comparison) {
  const lost = num(entry, 'packetsLost')
  const lostNow = compare.grown(entry, 'packetsLost')
  // Covers only the time since the last look: 5 lost and 95 received give 0.05. packetLossRate
  // below covers the stream's whole life.
  const loss = share(lostNow, lostNow + compare.grown(entry, 'packetsReceived'))
  readings.lossIn = Math.max(readings.lossIn ?? 0, loss)
  const isAudio = entry.kind === 'audio'
  const frozen = isAudio ? concealedSeconds(entry) : num(entry, 'totalFreezesDuration')
  const total = isAudio
    ? num(entry, 'totalSamplesDuration')
    : num(entry, 'totalPlayoutDuration') || playedSeconds(entry)
  const common = {
    receiveBytes: num(entry, 'bytesReceived'),
    receiveBitrate: compare.bitsPerSecond(entry, 'bytesReceived'),
    packetLossRate: share(lost, lost + num(entry, 'packetsReceived')),
    currentPacketLossRate: loss,
    totalFreezeTime: frozen,
    totalDuration: total,
    freezeRate: share(frozen, total),
  }
  if (isAudio) {
    readings.audioIn = { ...common, receiveLevel: num(entry, 'audioLevel') * 100 }
    return
  }
  readings.videoIn = {
    ...common,
    receiveFrameRate: num(entry, 'framesPerSecond'),
    decodeFrameRate: num(entry, 'framesPerSecond'),
    receiveResolutionWidth: num(entry, 'frameWidth'),
    receiveResolutionHeight: num(entry, 'frameHeight'),
  }
}

/** Sound that had to be made up because nothing had arrived; silence between words does not count. */
const concealedSeconds = (entry: Entry) =>
  Math.max(0, num(entry, 'concealedSamples') - num(entry, 'silentConcealedSamples')) / 48_000

const playedSeconds = (entry: Entry) => num(entry, 'totalInterFrameDelay')

const codecOf = (entry: Entry, compare: Comparison) => {
  // 'video/VP8' becomes 'VP8'. Without a codec entry the codecType key is left out altogether.
  const name = String(compare.get(entry.codecId)?.mimeType ?? '').split('/')[1]
  return name ? { codecType: name } : {}
}
