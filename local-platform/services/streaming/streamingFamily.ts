import type { Family } from '../../platform'
import { destinationRoutes, STREAMING_DESTINATIONS } from './destinations'
import { broadcastRoutes, converterRoutes } from './liveStreamRoutes'

/** The places to which a workspace streams, and going live. */
export const streamingFamily: Family = {
  routes(api, platform) {
    destinationRoutes(api, platform)
    converterRoutes(api, platform)
    broadcastRoutes(api, platform)
  },

  seed({ records, seals }, { hostId, isForChecks }) {
    if (!isForChecks) return
    const add = (provider: string, label: string, rtmpUrl: string, more = {}) =>
      records.of(STREAMING_DESTINATIONS).create({
        ownerId: hostId,
        provider,
        label,
        rtmpUrl,
        enabled: true,
        hiddenKey: seals.encrypt('stream key', records.nextId()),
        ...more,
      })
    add('youtube', 'Lumen Labs channel', 'rtmp://a.rtmp.youtube.com/live2')
    add('twitch', 'Build nights', 'rtmp://live.twitch.tv/app')
    add('youtube', 'Old product channel', 'rtmp://a.rtmp.youtube.com/live2', { enabled: false })
    add('custom', 'Lobby screen', 'rtmps://stream.example.com/live', { hiddenKey: '' })
  },
}
