/*
 * Plays a media client inside the page: calls settle at once, and joining or leaving only changes
 * `connectionState` and tells the listeners. `on`, `off` and `emit` share one map of listeners
 * that belongs to this client. `emit` is handed out with the client, so a check can play events
 * itself.
 */
import type { MediaUid } from '@protocol/mediaUids'
import { logger } from '@/lib/logging/logger'
import type { ConnectionState, MediaClientEvents, RemoteUser } from './MediaClient'

type AnyListener = (...details: unknown[]) => void

/** A client without any network, for checks of the pages around it: it joins, and nobody else ever comes. */
export function createE2EMockClient() {
  const listeners = new Map<string, Set<AnyListener>>()

  const emit = <Name extends keyof MediaClientEvents>(event: Name, ...details: MediaClientEvents[Name]) => {
    for (const listener of listeners.get(event) ?? []) {
      try {
        listener(...details)
      } catch (error) {
        logger.warn('[Agora][E2E] Listener failed:', event, error instanceof Error ? error.message : error)
      }
    }
  }
  // The state changes at once, but the event waits for a timer, so code that awaits `join` has its
  // uid before listeners hear 'CONNECTED'. The old state must be read before it is overwritten.
  const moveTo = (state: ConnectionState, reason: string) => {
    const before = client.connectionState
    client.connectionState = state
    setTimeout(() => emit('connection-state-change', state, before, reason), 0)
  }
  // Resolves without a value, so `subscribe` yields no track here.
  const succeed = async (..._details: unknown[]): Promise<void> => {}

  const client = {
    uid: null as MediaUid | null,
    remoteUsers: [] as RemoteUser[],
    connectionState: 'DISCONNECTED' as ConnectionState,
    __halvoDualStreamEnabled: false,

    on(event: string, listener: AnyListener) {
      // A set holds each function once: adding the same listener twice still calls it once.
      listeners.set(event, (listeners.get(event) ?? new Set()).add(listener))
    },
    off: (event: string, listener: AnyListener) => void listeners.get(event)?.delete(listener),
    removeAllListeners: () => listeners.clear(),
    emit,

    async join(_appId: string, _channel: string, _token: string | null, uid?: MediaUid | null) {
      // Only null and undefined become 1; a uid of 0 would be kept.
      client.uid = uid ?? 1
      moveTo('CONNECTED', 'E2E_MOCK')
      return client.uid
    },
    async leave() {
      moveTo('DISCONNECTED', 'E2E_MOCK_LEAVE')
    },
    async enableDualStream() {
      client.__halvoDualStreamEnabled = true
    },
    async disableDualStream() {
      client.__halvoDualStreamEnabled = false
    },
    setClientRole: succeed,
    publish: succeed,
    unpublish: succeed,
    subscribe: succeed,
    renewToken: succeed,
    enableAudioVolumeIndicator: () => {},
    setLowStreamParameter: () => {},
  }
  return client
}
