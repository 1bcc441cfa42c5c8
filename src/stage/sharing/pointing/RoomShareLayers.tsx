import { useLive } from '@/lib/live/useLive'
import { shareIdOf } from '@/realtime/room/records/stage/screenShare'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { AnnotationShareSurface } from './AnnotationShareSurface'
import { LaserShareSurface } from './LaserShareSurface'
import { VANISH, type AnnotationTool } from './strokes'

/** What this person has in hand; nothing for somebody who only watches. */
interface InHand {
  pen?: { tool: AnnotationTool; color: string } | null
  holdsLaser?: boolean
  /** The room did not take a stroke. */
  onRefused?: (reason?: string) => void
}

function Drawing({ shareId, pen, onRefused }: InHand & { shareId: string }) {
  const { drawn, start, addPoint, end, erase } = useMeetingState((room) => ({
    drawn: room.annotationState,
    start: room.emitAnnotationStrokeStart,
    addPoint: room.emitAnnotationPoint,
    end: room.emitAnnotationStrokeEnd,
    erase: room.emitAnnotationErase,
  }))
  return (
    <AnnotationShareSurface
      {...pen}
      shareId={shareId}
      annotationState={drawn.shareId === shareId ? drawn : null}
      enabled={!!pen}
      onStrokeStart={async ({ strokeId, x, y, ...look }) => {
        const { allowed, reason } = await start({ ...look, id: strokeId, points: [{ x, y }], shareId })
        if (!allowed) onRefused?.(reason)
      }}
      onPoint={({ strokeId, ...point }) => addPoint(strokeId, point)}
      onStrokeEnd={(strokeId, tool) => {
        void end(strokeId)
        // Every page lets it fade by itself; erasing it spares those who join later.
        if (tool === 'vanishing') setTimeout(() => erase(strokeId), VANISH.afterMs + VANISH.fadeMs)
      }}
      onErase={(strokeIds) => strokeIds.forEach((id) => void erase(id))}
    />
  )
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
