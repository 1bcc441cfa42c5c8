/*
 * Feeds the events of each media client into the page's debug bridge. `recordSession` gets the
 * bridge once; the function it returns runs per binding, refreshes the bridge's `meta` from the
 * engine's inputs and then listens for each event in `SUMMARIES`. The summary becomes the message,
 * while the event's arguments go along as data. Without a bridge, nothing is attached.
 */
import { idText, recordOf, textOf } from '@protocol/fields'
import type { MediaClient, MediaClientEvents } from '@/realtime/media/MediaClient'
import type { ClientBinding, Engine } from '../../core/Engine'
import { initRealtimeDebugBridge, type RealtimeDebugBridge } from './RealtimeDebugBridge'

/** Events that come all the time are recorded one in twenty. */
const SAMPLED = { events: ['network-quality', 'volume-indicator'], share: 0.05 }

const fields = (record: unknown, ...names: string[]) =>
  names.map((name) => `${name}=${idText(recordOf(record)[name])}`).join(' ')
const ofMedia = (user: unknown, mediaType: unknown) => `${fields(user, 'uid')} mediaType=${textOf(mediaType)}`

/** The recorded events, each with its summary. Null logs the event's name alone. */
const SUMMARIES: Record<string, ((...details: unknown[]) => string) | null> = {
  'connection-state-change': (state, before, reason) =>
    `${textOf(before)} -> ${textOf(state)} (${textOf(reason) || 'no-reason'})`,
  exception: (exception) => fields(exception, 'code', 'msg', 'uid'),
  'network-quality': (quality) =>
    `uplink=${idText(recordOf(quality).uplinkNetworkQuality)} downlink=${idText(recordOf(quality).downlinkNetworkQuality)}`,
  'user-joined': (user) => fields(user, 'uid'),
  'user-left': (user, reason) => `${fields(user, 'uid')} reason=${textOf(reason)}`,
  'user-published': ofMedia,
  'user-unpublished': ofMedia,
  'user-info-updated': null,
  'token-privilege-will-expire': () => 'token expiring soon',
  'token-privilege-did-expire': null,
  'media-reconnect-start': null,
  'media-reconnect-end': null,
  'stream-fallback': null,
  'stream-type-changed': null,
  'volume-indicator': null,
  'is-using-cloud-proxy': null,
  'live-streaming-error': null,
  'live-streaming-warning': null,
}

function attachRealtimeDebugClient(bridge: RealtimeDebugBridge, client: MediaClient) {
  for (const [event, summarize] of Object.entries(SUMMARIES)) {
    client.on(event as keyof MediaClientEvents, (...details: unknown[]) => {
      // A draw is spread evenly from 0 up to 1, so about 19 in 20 exceed 0.05 and are dropped.
      // Events outside the list skip the draw and are all recorded.
      if (SAMPLED.events.includes(event) && Math.random() > SAMPLED.share) return
      // A null summary makes the optional call undefined, and `??` then puts the event's name in
      // its place.
      bridge.logRealtimeDebug(
        event === 'exception' ? 'error' : 'info',
        `agora:${event}`,
        summarize?.(...details) ?? event,
        details,
      )
    })
  }
}

/** Sets up the page's debug bridge. Call the returned function with each client's binding. */
export function recordSession(engine: Engine): (binding: ClientBinding) => void {
  const bridge = initRealtimeDebugBridge()
  return ({ client }) => {
    if (!bridge) return
    const { channelName, uid, role, localDisplayName } = engine.inputs.get()
    // Replaced as a whole at each binding and read when a batch is flushed, so inputs that change
    // between bindings show up from the next binding on.
    bridge.meta = { channel: channelName, uid, role, user: localDisplayName }
    attachRealtimeDebugClient(bridge, client)
  }
}
