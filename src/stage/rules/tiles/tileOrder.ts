/*
 * Turns the session's tiles into the list that the stage draws. Each tile first gets its current
 * muted and speaking state, then hidden tiles drop out, and one rule at most moves tiles to the
 * front. Since hiding comes first, a pin or a spotlight cannot bring a hidden tile back. Nothing
 * here changes the tiles or lists that are passed in.
 */
import { numberOrNull } from '@protocol/fields'
import type { MediaUid } from '@protocol/mediaUids'
import { isManagerRole } from '@protocol/roles'
import { MAX_SPOTLIGHTS, type StageLayoutConfig } from '../layouts/layoutConfigs'
import { carriesUid, isCameraTile, isShareTile, type TileFacts, withFirst } from './TileFacts'

const SPOTLIGHT_LIMIT = 4

/**
 * Tiles without a place sort behind all numbered ones.
 */
const orderOf = (tile: TileFacts) => numberOrNull(tile.spotlightOrder) ?? Number.MAX_SAFE_INTEGER

/** The spotlighted cameras in the order of the spotlight list; one tile for each place in it. */
export function orderSpotlighted<Tile extends TileFacts>(
  tiles: readonly Tile[],
  limit = SPOTLIGHT_LIMIT,
): Tile[] {
  const lit = tiles.filter((tile) => isCameraTile(tile) && tile.isSpotlighted)
  // Of several tiles with the same place, the first in the list keeps it. Tiles without a place do
  // not compete, so they all stay.
  const holdsItsPlace = (tile: Tile) =>
    numberOrNull(tile.spotlightOrder) === null ||
    lit.find((other) => orderOf(other) === orderOf(tile)) === tile
  return lit
    .filter(holdsItsPlace)
    .toSorted((one, other) => orderOf(one) - orderOf(other))
    .slice(0, Math.max(0, limit))
}

/** Puts the first camera that carries the uid in front. */
const moveUidFirst = <Tile extends TileFacts>(tiles: readonly Tile[], uid: MediaUid | null | undefined) =>
  withFirst(
    tiles,
    tiles.find((tile) => isCameraTile(tile) && carriesUid(tile, uid)),
  )

export interface OrderFacts {
  config: StageLayoutConfig
  /** The local microphone. */
  isMuted?: boolean
  /**
   * Nobody who is muted counts as speaking, even if named here.
   */
  activeSpeakerId?: MediaUid | null
  lastSpeakerId?: MediaUid | null
  /** Somebody whom the layout features, whoever speaks. */
  featuredUid?: MediaUid | null
  /**
   * Compared with the tile's `id`, not with its uids.
   */
  pinnedId?: string | null
  hideSelfView?: boolean
  hideNoVideoParticipants?: boolean
}

function withSpeaking<Tile extends TileFacts>(tile: Tile, facts: OrderFacts): Tile {
  const isMuted = !!(tile.isLocal ? (facts.isMuted ?? tile.isMuted) : tile.isMuted)
  const isSpeaking = !isMuted && carriesUid(tile, facts.activeSpeakerId)
  // An unchanged tile stays the same object, so comparing by identity still works.
  return isMuted === !!tile.isMuted && isSpeaking === !!tile.isSpeaking
    ? tile
    : { ...tile, isMuted, isSpeaking }
}

function isHidden(tile: TileFacts, { hideSelfView, hideNoVideoParticipants }: OrderFacts): boolean {
  if (isShareTile(tile)) return false
  if (hideSelfView && tile.isLocal) return true
  // A camera that is off but expected back keeps its tile, so it does not vanish and return.
  const expectsPicture =
    tile.isCameraAnnounced || tile.isVideoFallback || tile.isCameraReconnecting || tile.isCameraStarting
  return !!hideNoVideoParticipants && tile.isCameraOn === false && !expectsPicture
}

const isRemoteHost = (tile: TileFacts) =>
  isCameraTile(tile) && !tile.isLocal && (!!tile.isHost || isManagerRole(tile.role))

/** The tiles that the stage shows, in its order: the pin first, then spotlights, then whom the layout features. */
export function orderStageTiles<Tile extends TileFacts>(
  all: readonly Tile[],
  facts: OrderFacts,
): readonly Tile[] {
  const tiles = all.map((tile) => withSpeaking(tile, facts)).filter((tile) => !isHidden(tile, facts))
  const pinned = tiles.find((tile) => tile.id === facts.pinnedId)
  if (pinned) return withFirst(tiles, pinned)
  const lit = orderSpotlighted(tiles, MAX_SPOTLIGHTS)
  // Spotlighted tiles beyond the limit are not lost; they follow among the rest.
  if (lit.length > 0) return [...lit, ...tiles.filter((tile) => !lit.includes(tile))]

  const { config } = facts
  if (facts.featuredUid) return moveUidFirst(tiles, facts.featuredUid)
  // The last speaker keeps the front while nobody speaks.
  const speaker = config.trackSpeaker ? (facts.activeSpeakerId ?? facts.lastSpeakerId) : null
  if (speaker) return moveUidFirst(tiles, speaker)
  // Such a layout would fill the stage with the local person's own picture. Without a remote host
  // the order stays.
  const wouldShowOnlySelf = config.featured && config.fullscreen && tiles[0]?.isLocal
  return wouldShowOnlySelf ? withFirst(tiles, tiles.find(isRemoteHost)) : tiles
}
