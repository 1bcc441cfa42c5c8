import { useMeetingState } from '@/realtime/room/useMeetingState'
import type { AnnotationShareSurfaceProps } from './AnnotationShareSurface'
import { VANISH } from './strokes'

type Drawing = Pick<
  AnnotationShareSurfaceProps,
  'annotationState' | 'onStrokeStart' | 'onPoint' | 'onStrokeEnd' | 'onErase'
>

/** The room's strokes on one shared picture, and what sends this person's own. */
export function useRoomStrokes(shareId: string | null, onRefused?: (reason?: string) => void) {
  const { drawn, start, addPoint, end, erase } = useMeetingState((room) => ({
    drawn: room.annotationState,
    start: room.emitAnnotationStrokeStart,
    addPoint: room.emitAnnotationPoint,
    end: room.emitAnnotationStrokeEnd,
    erase: room.emitAnnotationErase,
  }))
  return {
    annotationState: drawn.shareId === shareId ? drawn : null,
    async onStrokeStart({ strokeId, x, y, ...look }) {
      const { allowed, reason } = await start({ ...look, id: strokeId, points: [{ x, y }], shareId })
      if (!allowed) onRefused?.(reason)
    },
    onPoint: ({ strokeId, ...point }) => addPoint(strokeId, point),
    onStrokeEnd(strokeId, tool) {
      void end(strokeId)
      // Pages fade the stroke by themselves. Erasing it keeps it from people who join later.
      if (tool === 'vanishing') setTimeout(() => erase(strokeId), VANISH.afterMs + VANISH.fadeMs)
    },
    onErase: (strokeIds) => strokeIds.forEach((id) => void erase(id)),
  } satisfies Drawing
}
