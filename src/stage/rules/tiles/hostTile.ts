import { idText } from '@protocol/fields'
import { isManagerRole, normalizePermissionRole } from '@protocol/roles'
import type { LiveBranding } from '../branding/liveBranding'
import { distinctIds, isCameraTile, isShareTile, type TileFacts } from './TileFacts'

/** Who the host is, for the lower third and the logo. */
export interface HostIdentity {
  hostAgoraUid?: string | null
  hostParticipantId?: string | null
  localIsHost?: boolean
}

/** Whether the tile is the host's camera. */
export function isHostTile(tile: TileFacts | null | undefined, host: HostIdentity = {}): boolean {
  if (!tile || isShareTile(tile)) return false
  if (tile.isLocal || host.localIsHost) return !!tile.isLocal && !!host.localIsHost
  const uid = idText(host.hostAgoraUid)
  if (uid) return distinctIds([tile.rawUid, tile.uid, tile.id]).includes(uid)
  return distinctIds([tile.participantId, tile.meetingParticipantId]).includes(idText(host.hostParticipantId))
}

/** Whether the tile carries the brand's logo. */
export const showsHostLogo = (tile: TileFacts, branding: Partial<LiveBranding>, host?: HostIdentity) =>
  !!branding.showLogo && !!branding.logoUrl && isHostTile(tile, host)

/** Whether the tile carries the words that were written for the host. Whoever stands in for them keeps their own name. */
export const showsHostWords = (tile: TileFacts, branding: Partial<LiveBranding>, host: HostIdentity = {}) =>
  !!branding.showLowerThird &&
  !!branding.lowerThirdName &&
  (!branding.lowerThirdHostUid || branding.lowerThirdHostUid === host.hostAgoraUid) &&
  isHostTile(tile, host)

const uidOf = (tile: TileFacts) => idText(tile.rawUid ?? tile.uid ?? tile.id)
const rankOf = (tile: TileFacts) => `${normalizePermissionRole(tile.role) === 'owner' ? 0 : 1}:${uidOf(tile)}`

/**
 * Chooses a host if the room's is not on stage. Every screen must choose the same, so uids are
 * compared as texts.
 */
export function resolveHostTileInfo(tiles: readonly TileFacts[], current: HostIdentity = {}): HostIdentity {
  const present = tiles.filter((tile) => !tile.isReconnecting && isCameraTile(tile))
  if (current.localIsHost || present.some((tile) => isHostTile(tile, current))) return current
  const managers = present.filter((tile) => isManagerRole(tile.role) && uidOf(tile))
  if (managers.length === 0) return current
  const host = managers.reduce((best, tile) => (rankOf(tile) < rankOf(best) ? tile : best))
  return { hostAgoraUid: uidOf(host), localIsHost: !!host.isLocal }
}
