import { LOCAL_MEDIA_APP_ID } from '@protocol/mediaSignaling'
import { appParams } from '@/lib/settings/appParams'
import type { MediaEngine } from './MediaEngine'

let loading: { isLocal: boolean; engine: Promise<MediaEngine> } | null = null

/**
 * Loads the media network that a media token belongs to: the local one, or the vendor's, whose
 * large client is loaded only here. A page has one. After a failed load, the next caller tries
 * again.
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
 * For pages on the way into a room: loads the media network before the token is there. The
 * deployment's settings tell which one to expect. If the token names the other one, that is loaded
 * later.
 */
export function preloadMediaEngine() {
  loadMediaEngine({ appId: appParams.agoraAppId || LOCAL_MEDIA_APP_ID }).catch(() => undefined)
}

/** The media network that this page already uses, else the one that the deployment's settings name. */
export const loadPageMediaEngine = (): Promise<MediaEngine> =>
  loading?.engine ?? loadMediaEngine({ appId: appParams.agoraAppId || LOCAL_MEDIA_APP_ID })
