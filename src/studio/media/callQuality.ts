import { numberOrNull } from '@protocol/fields'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'

/** "Very bad" on the media network's scale of 1 to 6. */
const SEVERE_GRADE = 5

type Call = Pick<RealtimeSession, 'localUser' | 'remoteUsers' | 'networkQualities' | 'rtcClient'>

/**
 * What the call tells the stream's health monitor. The media network gives no more than latency and
 * loss.
 */
export interface CallQualitySample {
  source: 'agora-rtc'
  /** The round trip, in milliseconds. */
  latency: number | null
  /** The lost share of the packets that this page sends, in percent. */
  packetLoss: number | null
  bitrate: null
  availableBandwidth: null
  jitter: null
}

const isSending = ({ localUser }: Call) => !!(localUser?.audioTrack ?? localUser?.videoTrack)
const isReceiving = ({ remoteUsers }: Call) =>
  remoteUsers.some(({ hasAudio, hasVideo }) => hasAudio || hasVideo)

/** Whether the own connection is very bad in a direction in which something flows. */
export function isSevereNetwork(call: Call): boolean {
  const quality = call.localUser && call.networkQualities.get(String(call.localUser.uid))
  if (!quality) return false
  return (
    (isSending(call) && quality.uplinkNetworkQuality >= SEVERE_GRADE) ||
    (isReceiving(call) && quality.downlinkNetworkQuality >= SEVERE_GRADE)
  )
}

/** A client that is between two connections throws instead of answering. */
function readNumber(read: () => unknown): number | null {
  try {
    return numberOrNull(read())
  } catch {
    return null
  }
}

/** The quality of the call right now; null while nothing flows. */
export function sampleCallQuality(call: Call): CallQualitySample | null {
  const { rtcClient: client, localUser } = call
  if (client?.connectionState !== 'CONNECTED' || !(isSending(call) || isReceiving(call))) return null
  const losses = [
    localUser?.videoTrack && readNumber(() => client.getLocalVideoStats().currentPacketLossRate),
    localUser?.audioTrack && readNumber(() => client.getLocalAudioStats().currentPacketLossRate),
  ].filter((loss) => typeof loss === 'number')
  return {
    source: 'agora-rtc',
    latency: readNumber(() => client.getRTCStats().RTT),
    packetLoss: losses.length > 0 ? 100 * Math.max(...losses) : null,
    bitrate: null,
    availableBandwidth: null,
    jitter: null,
  }
}
