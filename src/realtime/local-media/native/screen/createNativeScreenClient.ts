/*
 * Presents the seat of a shared screen as an ordinary media client. Joining reports the uid, asks
 * the bridge for the seat and then follows its connection and token events. Each join opens a stay
 * that bounds those subscriptions, and leaving or removing the listeners ends it.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { Listeners } from '@/realtime/media/Listeners'
import type { ConnectionState, MediaClient, MediaClientEvents } from '@/realtime/media/MediaClient'
import type { LocalTrack } from '@/realtime/media/tracks'
import { NativeVoiceClient } from '../bridge/NativeVoiceClient'

const done = async () => {}

/** The seat of a phone's shared screen. The engine sends the capture by itself, so publishing only keeps the list. */
export function createNativeScreenClient(onSeat: (uid: number) => void): MediaClient {
  const events = new Listeners<MediaClientEvents>()
  const stays = createStillWanted()

  // Listeners hear only of real changes. join() and leave() set the state directly, so what is
  // told here are drops and recoveries in between.
  function moveTo(state: ConnectionState) {
    const before = client.connectionState
    client.connectionState = state
    if (state !== before) events.tell('connection-state-change', state, before, 'NETWORK_ERROR')
  }

  const client = {
    isNativeEngineClient: true,
    connectionState: 'DISCONNECTED' as ConnectionState,
    localTracks: [] as LocalTrack[],
    on: events.on.bind(events),
    off: events.off.bind(events),
    setClientRole: done,
    // Takes one track or several and replaces the list instead of adding to it.
    publish: async (tracks: LocalTrack | LocalTrack[]) => void (client.localTracks = [tracks].flat()),
    unpublish: async () => void (client.localTracks = []),
    renewToken: NativeVoiceClient.renewScreenToken,

    async join(_appId: string, channel: string, token: string | null, uid: number) {
      const stay = stays.begin()
      // The uid is handed over before the engine joins, so the seat can be recognised when the
      // engine announces it as a user.
      onSeat(uid)
      await NativeVoiceClient.joinScreenShare({ token, channel, uid })
      client.connectionState = 'CONNECTED'
      NativeVoiceClient.on(
        'screenConnection',
        ({ connected }) => moveTo(connected ? 'CONNECTED' : 'RECONNECTING'),
        stay,
      )
      NativeVoiceClient.on('screenTokenWillExpire', () => events.tell('token-privilege-will-expire'), stay)
      return uid
    },
    async leave() {
      // The stay ends before the engine is asked to leave, so that events from the closing
      // connection no longer move the state.
      stays.end()
      client.connectionState = 'DISCONNECTED'
      await NativeVoiceClient.leaveScreenShare()
    },
    removeAllListeners() {
      stays.end()
      events.clear()
    },
  }
  // A screen's client receives nothing and measures nothing.
  return client as unknown as MediaClient
}
