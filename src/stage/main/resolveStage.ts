import { type MediaUid, screenShareUidFor } from '@protocol/mediaUids'
import { isTrackPlayable } from '@/realtime/local-media/surfaces/trackTools'
import {
  GALLERY_CONFIG,
  getLayoutConfig,
  isShareSpecialized,
  layoutWithOthers,
  needsGenericShareView,
  resolveEffectiveLayoutConfig,
  type StageLayoutConfig,
} from '../rules/layouts/layoutConfigs'
import type { SceneCanvasItem } from '../rules/scenes/sceneCanvas'
import { type HostIdentity, isHostTile } from '../rules/tiles/hostTile'
import { carriesUid, isCameraTile, isShareTile } from '../rules/tiles/TileFacts'
import { type OrderFacts, orderSpotlighted, orderStageTiles } from '../rules/tiles/tileOrder'
import type { StageParticipant } from '../tile/StageSurroundings'

export type StageKind =
  | 'WHITEBOARD'
  | 'SCENE_SHARE'
  | 'SCENE'
  | 'EMPTY'
  | 'SHARE'
  | 'GRID'
  | 'SPLIT'
  | 'FEATURED_FILMSTRIP'
  | 'CTA_PANEL'
  | 'COMMENT_PANEL'
  | 'PIP'
  | 'SHARE_FULLSCREEN'
  | 'MEDIA_FULLSCREEN'
  | 'TERMINAL'

export interface StageFacts extends Omit<OrderFacts, 'config' | 'featuredUid'> {
  participants: readonly StageParticipant[]
  layout: string
  host?: HostIdentity
  sceneItems?: readonly SceneCanvasItem[]
  /** The media uids of the room's people, as they came: the same on every page. */
  arrivals?: readonly string[]
  whiteboardActive?: boolean
  /** This page shares its screen. */
  isScreenSharing?: boolean
  /** The page only watches. */
  isAudienceOnly?: boolean
  /** A phone, and not the recorder. */
  isLivePhone?: boolean
}

/** What the stage draws. */
export interface StageResolution {
  stageKind: StageKind
  config: StageLayoutConfig
  cameraParticipants: readonly StageParticipant[]
  shareParticipant: StageParticipant | null
  resolutionError: unknown
}

const OWN_SHARE: StageParticipant = {
  id: 'local-screen',
  kind: 'screen-share',
  isScreenShare: true,
  isLocal: true,
}

/**
 * Adds a tile for a share that the room has announced, until its picture is there. Then it alone is left: somebody whose
 * computer died while they shared leaves their last picture behind for a while.
 */
export function withAnnouncedScreenShare(
  tiles: readonly StageParticipant[],
  { presenterAgoraUid }: { presenterAgoraUid?: MediaUid | null },
): readonly StageParticipant[] {
  if (!presenterAgoraUid) return tiles
  const rawUid = String(screenShareUidFor(presenterAgoraUid))
  const id = `screen-${rawUid}`
  const arrived = tiles.filter(
    (tile) => isShareTile(tile) && !tile.isLocal && isTrackPlayable(tile.videoTrack),
  )
  if (arrived.some((tile) => tile.id === id))
    return tiles.filter((tile) => tile.id === id || !arrived.includes(tile))
  if (arrived.length > 0) return tiles
  if (tiles.some((tile) => tile.id === id))
    return tiles.map((tile) => (tile.id === id ? { ...tile, isAnnouncedShare: true } : tile))
  return [
    ...tiles,
    { id, rawUid, kind: 'screen-share', isScreenShare: true, isAnnouncedShare: true, name: 'Shared screen' },
  ]
}

function stageKindOf(
  config: StageLayoutConfig,
  facts: StageFacts,
  shareActive: boolean,
  cameraCount: number,
): StageKind {
  const { sceneItems = [] } = facts
  if (facts.whiteboardActive && !shareActive) return 'WHITEBOARD'
  if (sceneItems.length > 0)
    return shareActive && !sceneItems.some(({ type }) => type === 'screen_share') ? 'SCENE_SHARE' : 'SCENE'
  if (cameraCount === 0 && !shareActive) return 'EMPTY'
  if (needsGenericShareView(shareActive, isShareSpecialized(config))) return 'SHARE'
  if (config.grid) return 'GRID'
  if (config.split) return 'SPLIT'
  if (config.featured && config.sidebar)
    return facts.isLivePhone && !shareActive ? 'GRID' : 'FEATURED_FILMSTRIP'
  if (config.ctaPanel) return 'CTA_PANEL'
  if (config.commentPanel) return 'COMMENT_PANEL'
  if (config.pip && (config.media || config.screenShare)) return 'PIP'
  if (config.screenShare && config.fullscreen) return 'SHARE_FULLSCREEN'
  return config.media && config.fullscreen ? 'MEDIA_FULLSCREEN' : 'TERMINAL'
}

/** The person that a layout puts first. A gallery keeps its order, so that tiles don't jump. */
function whoLeads(config: StageLayoutConfig, facts: StageFacts, cameras: readonly StageParticipant[]) {
  const host = cameras.find((tile) => isHostTile(tile, facts.host))
  const keepsOrder = config.grid || config.sidebar
  if (!config.trackSpeaker) return { featuredUid: keepsOrder ? null : host?.id }
  // In a layout with one person, speakers see the host instead of themselves, or else somebody: in a
  // breakout room there is no host.
  const hidesSelf = config.fullscreen && !host?.isLocal
  const speakers = [facts.activeSpeakerId, facts.lastSpeakerId]
    .map((uid) => cameras.find((tile) => carriesUid(tile, uid)))
    .filter((tile) => !hidesSelf || !tile?.isLocal)
  // Before anybody has spoken, show somebody else rather than the viewer.
  const others = [host, ...cameras].filter((tile) => tile && !tile.isLocal)
  return { featuredUid: [...speakers, ...others].find(Boolean)?.id }
}

/** A scene is one picture for everybody: the host, then the others as they came, whatever layout a page has chosen. */
function orderForScene(cameras: readonly StageParticipant[], facts: StageFacts) {
  const { arrivals = [] } = facts
  const arrivalOf = (tile: StageParticipant) => {
    const at = arrivals.findIndex((uid) => carriesUid(tile, uid))
    return at === -1 ? arrivals.length : at
  }
  const config = GALLERY_CONFIG
  const featuredUid = cameras.find((tile) => isHostTile(tile, facts.host))?.id
  const asTheyCame = cameras.toSorted((one, other) => arrivalOf(one) - arrivalOf(other))
  return orderStageTiles(asTheyCame, { ...facts, config, featuredUid })
}

function resolve(facts: StageFacts): StageResolution {
  const cameras = facts.participants.filter(isCameraTile)
  const shares = facts.participants.filter(isShareTile)
  const shareParticipant = facts.isScreenSharing
    ? OWN_SHARE
    : (shares.find((tile) => tile.videoTrack) ?? shares[0] ?? null)
  const shareActive = shareParticipant !== null
  const layout = shareActive
    ? facts.layout
    : layoutWithOthers(facts.layout, { ...facts, cameraCount: cameras.length })
  const requested = getLayoutConfig(layout)
  const ordered = facts.sceneItems?.length
    ? orderForScene(cameras, facts)
    : orderStageTiles(cameras, { ...facts, config: requested, ...whoLeads(requested, facts, cameras) })
  const config = resolveEffectiveLayoutConfig(requested, {
    spotlightCount: orderSpotlighted(ordered).length,
    pinnedActive: ordered.some((tile) => tile.id === facts.pinnedId),
    shareActive,
    whiteboardActive: facts.whiteboardActive,
    sceneActive: !!facts.sceneItems?.length,
  })
  const stageKind = stageKindOf(config, facts, shareActive, ordered.length)
  return { stageKind, config, cameraParticipants: ordered, shareParticipant, resolutionError: null }
}

/** Decides which kind of stage is drawn, and the order of its tiles. A failure gives the empty stage. */
export function resolveStage(facts: StageFacts): StageResolution {
  try {
    return resolve(facts)
  } catch (resolutionError) {
    return {
      stageKind: 'EMPTY',
      config: GALLERY_CONFIG,
      cameraParticipants: [],
      shareParticipant: null,
      resolutionError,
    }
  }
}
