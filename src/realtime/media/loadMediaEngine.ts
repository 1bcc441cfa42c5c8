import { LOCAL_MEDIA_APP_ID } from '@protocol/mediaSignalling'
import { appParams } from '@/lib/settings/appParams'
import type { MediaEngine } from './MediaEngine'

let loading: { isLocal: boolean; engine: Promise<MediaEngine> } | null = null

/**
 * The media network that the answer to a media-token request belongs to: the one of this machine, or the vendor's,
 * whose large client is loaded only here. A page has one; a failed load is tried again by the next caller.
 */
export function loadMediaEngine({ appId }: { appId: string }): Promise<MediaEngine> {
  const isLocal = appId === LOCAL_MEDIA_APP_ID
  if (loading?.isLocal === isLocal) return loading.engine
  const engine = isLocal
    ? import('./local/localMediaEngine').then((module) => module.createLocalMediaEngine())
    : import('./vendor/vendorMediaEngine').then((module) => module.loadVendorMediaEngine())
  const current = { isLocal, engine }
  loading = current
  engine.catch(() => {
    if (loading === current) loading = null
  })
  return engine
}

/**
 * For pages on the way into a room: begins to load what the token will name, so that nobody waits for it once they are
 * let in. The deployment's settings tell which one that is; should the token name the other, that one is loaded then.
 */
export function preloadMediaEngine() {
  loadMediaEngine({ appId: appParams.agoraAppId || LOCAL_MEDIA_APP_ID }).catch(() => undefined)
}

/** The media network that this page already uses, else the one that the deployment's settings name. */
export const loadPageMediaEngine = (): Promise<MediaEngine> =>
  loading?.engine ?? loadMediaEngine({ appId: appParams.agoraAppId || LOCAL_MEDIA_APP_ID })
