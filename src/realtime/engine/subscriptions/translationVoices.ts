import type { MediaClient } from '@/realtime/media/MediaClient'

/** How the listener to live translations and the subscription manager share the places of one client. */
export interface SharedPlaces {
  /** The voices that the listener has subscribed; the manager keeps their places free. */
  readonly translationSubscriptions: Set<string>
  /** The places that the manager takes. The whole ceiling during a pass, null while it is not in charge. */
  ordinarySubscriptionCount: () => number | null
}

const places = new WeakMap<MediaClient, SharedPlaces>()

export function sharedPlacesOf(client: MediaClient): SharedPlaces {
  const known = places.get(client) ?? {
    translationSubscriptions: new Set(),
    ordinarySubscriptionCount: () => null,
  }
  places.set(client, known)
  return known
}
