import { useLayoutEffect, useMemo } from 'react'
import { cn } from '@/lib/look/classNames'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { contentRoom } from '../../contentRoom'
import { findOverlaysElement, readOverlays } from '../../rules/overlays/stageOverlay'
import { StageOverlayCard } from './StageOverlayCard'
import { VisibleOverlays } from './VisibleOverlays'

/** The room's overlays over a live stage, clear of the page's controls. */
export default function LiveOverlayCards() {
  const element = useMeetingState(({ activeElements }) => findOverlaysElement(activeElements))
  const overlays = useMemo(
    () => readOverlays(element?.data.overlays).toSorted((one, other) => one.zIndex - other.zIndex),
    [element],
  )
  const hasTicker = overlays.some(({ type, isVisible }) => isVisible && type === 'ticker')
  useLayoutEffect(() => {
    contentRoom.patch({ hasTicker })
    return () => contentRoom.patch({ hasTicker: false })
  }, [hasTicker])
  return (
    <div className={cn('hv-overlays hv-overlays-live z-40', hasTicker && 'hv-overlays-with-ticker')}>
      <VisibleOverlays overlays={overlays} draw={(overlay) => <StageOverlayCard overlay={overlay} />} />
    </div>
  )
}
