import { useEffect, useEffectEvent, useRef } from 'react'
import type { VideoWishes } from '@/realtime/engine/session/RealtimeSession'
import { tileUids } from '../rules/tiles/TileFacts'
import type { StageParticipant } from '../tile/StageSurroundings'
import type { PlacedTile } from './arrangement/Arrangement'
import type { StageResolution } from './resolveStage'

const REPORT_INTERVAL_MS = 250

export type ReportVisibleVideos = (uids: string[] | null, details?: VideoWishes) => void

interface Shown extends Pick<StageResolution, 'cameraParticipants' | 'shareParticipant'> {
  inView: readonly PlacedTile[]
  /** The next page's tiles, then the previous page's. */
  neighbors: readonly StageParticipant[]
  warmMax: number
  pinnedId: string | null
}

const uidsOf = (tiles: readonly StageParticipant[]) => [...new Set(tiles.flatMap(tileUids))]

/**
 * The videos that the stage needs. The share, and people who are large, pinned or speaking, come in
 * full size.
 */
export function listVisibleVideos({ cameraParticipants, shareParticipant, inView, ...shown }: Shown) {
  const high = [
    ...(shareParticipant ? [shareParticipant] : []),
    ...inView.filter(({ density }) => density === 'large').map(({ tile }) => tile),
    ...cameraParticipants.filter((tile) => tile.isSpeaking || tile.id === shown.pinnedId),
  ]
  const uids = uidsOf([...inView.map(({ tile }) => tile), ...high])
  const details = {
    highUids: uidsOf(high),
    warmUids: uidsOf(shown.neighbors.slice(0, shown.warmMax)).filter((uid) => !uids.includes(uid)),
    totalCameraParticipants: cameraParticipants.length,
    visibleCameraCount: inView.length,
  }
  return { uids, details }
}

/** Sends new lists to the media engine, a few times a second at most. Sends nothing for null. */
export function useVisibleVideoReport(
  videos: ReturnType<typeof listVisibleVideos> | null,
  report?: ReportVisibleVideos,
) {
  const reportedAt = useRef(-Infinity)
  const signature = report && videos && JSON.stringify(videos)
  const send = useEffectEvent(() => {
    reportedAt.current = performance.now()
    if (videos) report?.(videos.uids, videos.details)
  })
  useEffect(() => {
    if (!signature) return undefined
    const timer = setTimeout(send, Math.max(0, reportedAt.current + REPORT_INTERVAL_MS - performance.now()))
    return () => clearTimeout(timer)
  }, [signature, report])
}
