import type { MediaUid } from '@protocol/mediaUids'

/** The operating system took the sound away, or gave it back. */
export const EXTERNAL_INTERRUPTION_EVENT = 'halvo-external-audio-interruption'
/** Remote players start their track again; with a uid, only that person's. */
export const REMOTE_AUDIO_REPLAY_EVENT = 'halvo-remote-audio-replay'
/** The sound takes another route: remote players stop and start their track once the route has settled. */
export { NATIVE_AUDIO_ROUTE_EVENT } from '../local-media/devices/memory/routePreference'
/** The route changed outside of an interruption: remote players start their track again. */
export const NATIVE_ROUTE_CHANGED_EVENT = 'halvo-native-audio-route-changed'

export interface AudioEventDetail {
  uid?: MediaUid
  [field: string]: unknown
}

/** Sends one of the page's audio events. */
export function announceAudioEvent(name: string, detail?: AudioEventDetail) {
  window.dispatchEvent(new CustomEvent(name, { detail }))
}
