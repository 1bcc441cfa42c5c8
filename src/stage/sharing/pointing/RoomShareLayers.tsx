import { useLive } from '@/lib/live/useLive'
import { shareIdOf } from '@/realtime/room/records/stage/screenShare'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { AnnotationShareSurface } from './AnnotationShareSurface'
import { LaserShareSurface } from './LaserShareSurface'
import type { AnnotationTool } from './strokes'
import { useRoomStrokes } from './useRoomStrokes'

/** The tools that this person holds. Somebody who only watches has none. */
interface InHand {
  pen?: { tool: AnnotationTool; color: string } | null
  holdsLaser?: boolean
  /** The room did not take a stroke. */
  onRefused?: (reason?: string) => void
}

function Drawing({ shareId, pen, onRefused }: InHand & { shareId: string }) {
  const strokes = useRoomStrokes(shareId, onRefused)
  return <AnnotationShareSurface {...pen} {...strokes} shareId={shareId} enabled={!!pen} />
}

function Laser({ shareId, holdsLaser }: InHand & { shareId: string }) {
  const { laser, move } = useMeetingState((room) => ({
    laser: room.laserPointerState,
    move: room.emitLaserPointerMove,
  }))
  const color = useLive(studioSettings, (settings) => settings.laserPointerColor)
  return (
    <LaserShareSurface
      shareId={shareId}
      laserPointerState={laser}
      laserPointerEnabled={holdsLaser}
      onLaserPointerMove={(report) => move({ ...report, color })}
    />
  )
}

/** The room's drawings and laser on its shared picture: what a page hands the stage as `shareLayers`. */
export function RoomShareLayers(inHand: InHand) {
  const shareId = useMeetingState((room) => shareIdOf(room.screenShareState))
  if (!shareId) return null
  return (
    <>
      <Drawing {...inHand} shareId={shareId} />
      <Laser {...inHand} shareId={shareId} />
    </>
  )
}
