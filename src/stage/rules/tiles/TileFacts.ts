import { idText } from '@protocol/fields'
import type { MediaUid } from '@protocol/mediaUids'

type MaybeUid = MediaUid | null

/** What the stage's rules read of a tile: the media session's facts, and the room's marks once they are merged in. */
export interface TileFacts {
  id: string
  rawUid?: MaybeUid
  uid?: MaybeUid
  agoraUid?: MaybeUid
  ownerUid?: MaybeUid
  participantId?: string | null
  meetingParticipantId?: string | null
  ownerParticipantId?: string | null

  kind?: string
  isScreenShare?: boolean
  /** The room has announced this share; its picture may not have arrived. */
  isAnnouncedShare?: boolean
  isLocal?: boolean
  isHost?: boolean
  role?: string | null
  name?: string | null
  avatar?: string | null

  isActive?: boolean
  isMuted?: boolean
  isSpeaking?: boolean
  callInterrupted?: boolean
  isConnecting?: boolean
  isReconnecting?: boolean
  isCameraOn?: boolean
  isCameraAnnounced?: boolean
  isCameraStarting?: boolean
  isCameraReconnecting?: boolean
  isVideoFallback?: boolean
  isVideoNotArriving?: boolean

  hasRaisedHand?: boolean
  isHandRaised?: boolean
  handRaisedAt?: number | null
  isBRB?: boolean
  isAway?: boolean
  isSpotlighted?: boolean
  spotlightOrder?: number
  contractSigned?: boolean
}

export const isShareTile = (tile: TileFacts) => tile.isScreenShare === true || tile.kind === 'screen-share'

export const isCameraTile = (tile: TileFacts) => !isShareTile(tile)

/** The values as texts, without empty ones and duplicates. */
export const distinctIds = (values: readonly unknown[]) => [...new Set(values.map(idText).filter(Boolean))]

/** Every media uid that a tile carries. A share's id is no uid. */
export const tileUids = (tile: TileFacts) =>
  distinctIds([tile.rawUid, tile.ownerUid, tile.uid, tile.agoraUid, isCameraTile(tile) ? tile.id : null])

export const carriesUid = (tile: TileFacts, uid: MaybeUid | undefined) => tileUids(tile).includes(idText(uid))

/** The key under which a tile is drawn. The local camera keeps its element when its uid changes. */
export const tileKey = (tile: TileFacts) => (tile.isLocal && isCameraTile(tile) ? 'local-camera' : tile.id)

/** The list with one of its tiles in front; the same list without such a tile. */
export const withFirst = <Tile>(tiles: readonly Tile[], first: Tile | undefined): readonly Tile[] =>
  first ? [first, ...tiles.filter((tile) => tile !== first)] : tiles
