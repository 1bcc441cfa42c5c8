/*
 * Renders the stage region of the studio page. StudioStage builds the frame: a main element that
 * can take focus from code, a full-screen layer in it, and a dark canvas that holds the tiles with
 * their overlays. The parts below the stage share the full-screen layer but lie outside the dark
 * canvas. Tiles feeds the live stage from the studio's store, the person's role and their own
 * view.
 */
import { FullscreenLayer } from '@/components/ui/FloatingLayer'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { STAGE_CANVAS_MARK } from '@/stage/chrome'
import { LiveStage } from '@/stage/LiveStage'
import { usePrejoinPreview } from '../media/devices/usePrejoinPreview'
import { useStudioLayoutKind } from '../page/studioLayout'
import { PlaceParts } from '../places/PlaceParts'
import { BELOW_STAGE, STAGE_OVERLAYS } from '../places/stage'
import { useStudio, useStudioRole } from '../state/useStudio'
import { ownViewOf } from './shownLayout'
import { useShownLayout } from './useShownLayout'

function Tiles() {
  const studio = useStudio()
  // A viewer counts as audience only in a webinar-like session; in a meeting the same role does
  // not. The web recorder has the role of viewer, so in a webinar both isRecorderMode and
  // isAudienceOnly are true.
  const { isHost, isRecorder, canPublish, isWebinarLike } = useStudioRole()
  const { hideSelfView, hideNoVideoParticipants } = useLive(ownViewOf(studio))
  // The stage inputs must be spread last: a feature that sets one there replaces the value worked
  // out above it.
  return (
    <LiveStage
      layout={useShownLayout()}
      localIsHost={isHost}
      settings={useLive(studioSettings)}
      hideSelfView={hideSelfView}
      hideNoVideoParticipants={hideNoVideoParticipants}
      localStream={usePrejoinPreview()}
      isRecorderMode={isRecorder}
      isAudienceOnly={isWebinarLike && !canPublish}
      {...useLive(studio.stageInputs)}
    />
  )
}

/** The stage with all that lies over it, and what stands under it. It is dark in every color mode. */
export function StudioStage({ isBare = false }: { isBare?: boolean }) {
  const t = useTranslation()
  // Each kind of layout other than "desk" gets the narrow padding. A bare stage has neither
  // padding nor rounded corners.
  const isDesk = useStudioLayoutKind() === 'desk'
  return (
    <main
      aria-label={t('Stage')}
      tabIndex={-1}
      data-studio-video-area
      data-studio-caption-stage
      data-visit-call-focus
      className={cn(
        'flex min-h-0 min-w-0 flex-col outline-none [anchor-name:--studio-stage] [grid-area:stage]',
        !isBare && (isDesk ? 'px-3 pt-3' : 'p-1.5'),
      )}
    >
      <FullscreenLayer>
        <div
          {...STAGE_CANVAS_MARK}
          className={cn(
            'dark relative isolate min-h-0 flex-1 overflow-hidden bg-stage text-foreground',
            !isBare && 'rounded-2xl',
          )}
        >
          <Tiles />
          <PlaceParts of={STAGE_OVERLAYS} />
        </div>
        <PlaceParts of={BELOW_STAGE} />
      </FullscreenLayer>
    </main>
  )
}
