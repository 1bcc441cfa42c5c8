/*
 * Picks the remote cameras that deserve full size, judged by layout, pins, featured person,
 * speakers and screen sharing. It ranks the cameras by importance, works out how many the layout
 * needs, cuts the ranking there and then adds a few that must not be missed. It keeps no state, so
 * the caller passes in the remembered speakers.
 */
import type { ParticipantTile } from '@/realtime/engine/session/ParticipantTile'
import { getLayoutConfig, MAX_SPOTLIGHTS } from '@/stage/rules/layouts/layoutConfigs'
import { isShareLayout } from '@/stage/rules/layouts/shareLayouts'

const FULL_COUNT = 16
/**
 * Limits the speakers considered and is also the number of cameras for a grid without pins or
 * sharing.
 */
const SPEAKER_CAP = 12
const BESIDE_SHARE_COUNT = 9
const DEFAULT_EXTRA_COUNT = 4

/** How many people these layouts show large. Other layouts show everybody large. */
const COUNT_BY_LAYOUT: Readonly<Record<string, number>> = {
  webinar: 1,
  stage_host: 1,
  live_host: 1,
  solo: 1,
  offer: 1,
  live_cta: 1,
  live_comment: 1,
  interview: 2,
  live_interview: 2,
  focus: 4,
  live_panel: 6,
}

type Tile = Pick<ParticipantTile, 'rawUid' | 'isLocal' | 'isScreenShare' | 'isCameraOn' | 'isActive' | 'role'>

interface StageFacts {
  tiles: readonly Tile[]
  layout: string
  pinnedUids: readonly string[]
  featuredUid: string | null
  /** The active speaker first. */
  speakerUids: readonly string[]
}

/**
 * Keeps the first of each tile, so the order of the input is the ranking. Tiles are compared by
 * identity, which works because the lookups below return the objects from one list; uids without a
 * camera come as undefined and are dropped.
 */
const distinct = (tiles: readonly (Tile | undefined)[]) => [...new Set(tiles)].filter((tile) => !!tile)

/** The cameras that the recorder receives in full size, the most important first. */
export function selectHighQuality({ tiles, layout, pinnedUids, featuredUid, speakerUids }: StageFacts) {
  const cameras = tiles.filter(({ isLocal, isScreenShare }) => !isLocal && !isScreenShare)
  const tileOf = (uid: string | null) => cameras.find(({ rawUid }) => rawUid === uid)
  const pinned = distinct(pinnedUids.map(tileOf))
  const featured = tileOf(featuredUid)
  const speakers = distinct(speakerUids.map(tileOf)).slice(0, SPEAKER_CAP)
  const isSharing = tiles.some(({ isScreenShare }) => isScreenShare)
  // A grid gives people equal room, so the speaker history matters only without one, or when a pin
  // or a share breaks it up.
  const isSpeakerLed = !getLayoutConfig(layout).grid || pinned.length > 0 || isSharing
  const byImportance = distinct([
    featured,
    speakers[0],
    ...(isSpeakerLed ? [cameras[0], ...speakers] : []),
    ...cameras,
  ])

  // Sharing is tested first, so it sets the count even when people are pinned.
  const countFor = () => {
    if (isSharing) return BESIDE_SHARE_COUNT
    if (pinned.length > 0) return Math.min(pinned.length, MAX_SPOTLIGHTS)
    return isSpeakerLed ? (COUNT_BY_LAYOUT[layout] ?? FULL_COUNT) : SPEAKER_CAP
  }
  const count = countFor()
  // With a single place the speaker may have pushed the host out, so the host is added on top.
  // Pins stand for a deliberate choice and switch this off.
  const needsHost = pinned.length === 0 && (count === 1 || count >= FULL_COUNT)
  // Candidates kept ready beside pins or a share: two for interview, four for a layout without an
  // entry.
  const extraCount = pinned.length > 0 || isSharing ? (COUNT_BY_LAYOUT[layout] ?? DEFAULT_EXTRA_COUNT) : 0
  // Only the first group is cut to the count. What follows is added to it, so the result can be
  // longer; whoever was already chosen keeps the earlier place.
  const chosen = distinct([
    ...distinct([...pinned, ...byImportance]).slice(0, count),
    needsHost ? cameras.find(({ role }) => role === 'host' || role === 'owner') : undefined,
    ...byImportance.slice(0, extraCount),
    featured,
    isShareLayout(layout) ? speakers[0] : undefined,
  ])
  return {
    highUids: chosen.map(({ rawUid }) => rawUid),
    cameraCount: cameras.filter(({ isCameraOn, isActive }) => isCameraOn || isActive).length,
  }
}
