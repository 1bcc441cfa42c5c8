import { type AnyRecord, listOf, textOf } from '@protocol/fields'
import { streamPlatformOf } from '@/lib/streamPlatforms'

/** The platform's own stream among the destinations. */
const OWN_STREAM = 'halvo_cdn'

/** What a host asks to go live to. A saved destination is named by its id: its key stays on the server. */
export interface StreamStartRequest {
  platform: string
  name: string
  destinationId?: string | null
  streamUrl: string
  streamKey: string
  savedDestination?: boolean
}

export interface StreamOutputConfig {
  customResolution?: boolean
  resolution?: string
  bitrate?: number
  independentAudio?: boolean
  differentScene?: boolean
}

/** A destination in the page's list. */
export interface LiveStreamDestination extends StreamStartRequest {
  id: string
  /** Tells a typed destination apart in the server's answers. */
  requestIdentity: string | null
  /**
   * "connecting", "active" or "error". For the platform's own stream, the status that the server
   * gave.
   */
  status: string
  channelName?: string
  converterId?: string | null
  converterState?: string | null
  stopCapability?: string | null
  startedAt?: string
  playbackUrl?: string
  /** What the server has to say about this destination. */
  notice?: string
  stats?: { quality: string; bitrate: number; fps: number; viewers?: number }
  config?: StreamOutputConfig
}

/** An outside destination that another page has started, or this one before a reload. */
export interface OtherStream {
  converterId: string
  stopCapability: string
  platform: string
  name: string
}

export const isOwnStream = ({ platform }: StreamStartRequest): boolean => platform === OWN_STREAM

/** Two entries with the same identity are the same destination. */
export const identityOf = ({ destinationId, requestIdentity, platform }: LiveStreamDestination): string =>
  destinationId || requestIdentity || platform

/** Whether nothing runs for this destination, because its start has failed for good. */
export const sendsNothing = ({ status, converterState }: LiveStreamDestination): boolean =>
  status === 'error' && (!converterState || converterState === 'failed')

/** What starts the same destination once more. */
export const requestOf = ({
  platform,
  name,
  destinationId,
  streamUrl,
  streamKey,
  savedDestination,
}: LiveStreamDestination): StreamStartRequest => ({
  platform,
  name,
  destinationId,
  streamUrl,
  streamKey,
  savedDestination,
})

/** The entry of an outside destination that is about to be started. */
export function connectingEntry(request: StreamStartRequest): LiveStreamDestination {
  const { destinationId = null, platform } = request
  return {
    ...request,
    id: destinationId ? `stream-destination-${destinationId}` : `stream-${platform}-${Date.now()}`,
    destinationId,
    requestIdentity: destinationId ? null : crypto.randomUUID(),
    status: 'connecting',
    stats: { quality: '1080p', bitrate: 4500, fps: 30 },
  }
}

/** The entry of the platform's own stream, from the answer to its start. */
export const ownStreamEntry = (answer: AnyRecord, name?: string): LiveStreamDestination => ({
  id: `stream-halvo-cdn-${Date.now()}`,
  platform: OWN_STREAM,
  name: name || streamPlatformOf(OWN_STREAM).name,
  requestIdentity: null,
  streamUrl: '',
  streamKey: '',
  status: textOf(answer.status) || 'live',
  startedAt: textOf(answer.startedAt) || new Date().toISOString(),
  converterId: textOf(listOf(answer.converterIds)[0]),
  playbackUrl: textOf(answer.playbackUrl),
  stats: { quality: '720p', bitrate: 2000, fps: 30 },
})
