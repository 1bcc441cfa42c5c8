/*
 * Reduces a tile's many flags to one status, a kind and a translated sentence, by testing them in
 * a fixed order.
 */
import type { TileFacts } from './TileFacts'

export type TileVideoStatusKind =
  | 'call-interrupted'
  | 'camera-reconnecting'
  | 'weak-connection'
  | 'no-video'
  | 'camera-off'
  | 'no-picture'

const status = (statusKind: TileVideoStatusKind, statusLabel: string) => ({ statusKind, statusLabel })

/** Why a tile has no picture; the first reason that fits wins. */
export function tileVideoStatus(tile: TileFacts, t: (sentence: string) => string) {
  if (tile.callInterrupted) return status('call-interrupted', t('On a call'))
  if (tile.isConnecting) return status('camera-reconnecting', t('Connecting'))
  if (tile.isReconnecting) return status('camera-reconnecting', t('Reconnecting'))
  if (tile.isCameraReconnecting) return status('camera-reconnecting', t('Reconnecting camera'))
  if (tile.isVideoFallback) return status('weak-connection', t('Weak connection'))
  // Must come before the test for a camera that is off, since a starting camera can still be
  // marked so.
  if (tile.isCameraStarting) return status('no-video', t('Loading video'))
  // An unknown camera state is not taken for off.
  if (tile.isCameraOn === false) return status('camera-off', t('Camera off'))
  if (tile.isVideoNotArriving) return status('no-picture', t('No picture from camera'))
  // With no flag to explain it, the picture counts as still loading.
  return status('no-video', t('Loading video'))
}
