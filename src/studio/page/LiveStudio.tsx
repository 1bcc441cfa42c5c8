/*
 * Reads the role, the layout and the open panel, and from them decides which parts of the page to
 * render and which of them can be used. A recorder gets only the stage and the floating parts.
 * Everybody else gets the full page, where an open panel outside the desk layout makes all but the
 * side panel, the floating parts and the dialogs inert.
 */
import { AboveFullscreen } from '@/components/ui/AboveFullscreen'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { FLOATING_PARTS, TOP_NOTICES } from '../places/notices'
import { PANELS } from '../places/panels'
import { PlaceParts } from '../places/PlaceParts'
import { LEFT_OF_STAGE } from '../places/stage'
import { StudioSidePanel } from '../side-panel/StudioSidePanel'
import { StudioStage } from '../stage/StudioStage'
import { useStudio, useStudioRole } from '../state/useStudio'
import { StudioToolbar } from '../toolbar/StudioToolbar'
import { StudioTopBar } from '../top-bar/StudioTopBar'
import { useStudioLayoutKind } from './studioLayout'
import { StudioModals } from './StudioModals'
import { useRootMark } from './useRootMark'
import './studio.css'

/** The column of notices under the top bar: over the stage where there is room, else above it. */
function StudioTopNoticeStack({ isInFlow }: { isInFlow: boolean }) {
  return (
    <div
      data-studio-top-notice
      className={cn(
        'studio-notices pointer-events-none flex flex-col items-center gap-2 p-2 [anchor-name:--studio-notices] empty:hidden',
        isInFlow
          ? 'z-40 max-h-[35dvh] overflow-y-auto [grid-area:notices]'
          : 'z-50 self-start pt-4 [grid-area:stage]',
      )}
    >
      <PlaceParts of={TOP_NOTICES} />
    </div>
  )
}

/** Puts the places of the live page together. The recorder gets the stage alone. */
export function LiveStudio() {
  const { panels, room, media } = useStudio()
  const { isRecorder, isVisitRoom } = useStudioRole()
  const layout = useStudioLayoutKind()
  // The hook stands first in the condition so that it runs at each render; behind the layout check
  // it would be skipped on a desk, which breaks React's order of hooks.
  const isCovered =
    useLive(panels, ({ isPanelOpen }) => isPanelOpen) && layout !== 'desk' && PANELS.length > 0
  // Room and media channel are joined separately. The page is marked as inside only when both are,
  // and otherwise the attribute is left off altogether.
  const isInRoom = useLive(room, ({ isRoomJoinConfirmed }) => isRoomJoinConfirmed)
  const isInChannel = useLive(media, ({ joined }) => joined)
  // This has to come before the recorder's early return, as hooks may not be called conditionally;
  // a recorder passes null instead of a layout.
  useRootMark('data-studio-page', isRecorder ? null : layout)
  if (isRecorder)
    return (
      <div className="fixed inset-0 grid [grid-template:'stage'_100%/100%]">
        <StudioStage isBare />
        <PlaceParts of={FLOATING_PARTS} />
      </div>
    )
  // The side panel is a sibling of the inert wrapper, not a child, so it can still be used while
  // it covers the rest. The top notices are taken out entirely meanwhile.
  return (
    <>
      <div
        data-studio-layout={layout}
        data-studio-inside={(isInRoom && isInChannel) || undefined}
        className="bg-background"
      >
        <div inert={isCovered} className="contents">
          <StudioTopBar />
          {!isCovered && (
            <AboveFullscreen>
              <StudioTopNoticeStack isInFlow={isVisitRoom || layout !== 'desk'} />
            </AboveFullscreen>
          )}
          <div className="flex min-h-0 [grid-area:left]">
            <PlaceParts of={LEFT_OF_STAGE} />
          </div>
          <StudioStage />
          <StudioToolbar />
        </div>
        <StudioSidePanel />
      </div>
      <PlaceParts of={FLOATING_PARTS} />
      <StudioModals />
    </>
  )
}
