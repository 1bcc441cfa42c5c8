/*
 * Draws an attendee's stage and picks its picture: the stream when the seat has a playback
 * address, else the channel. The picture's page loads behind a loader, and the assistant, the
 * elements and the reaction bursts come after it in the markup. The assistant and the elements sit
 * in separate boundaries, and both are told whether they lie over a stream.
 */
import { useState } from 'react'
import type { LoaderBrand } from '@/components/loading/loaderBrand'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { STAGE_CANVAS_MARK } from '@/stage/chrome'
import { useViewerSession } from '../useViewerSession'
import { ReactionBurstsOverlay } from '../widgets/reactions'
import { channelStage, streamStage } from './lazyStages'
import { ViewerOxa } from './ViewerOxa'

/**
 * Rendered only once `hadElements` is true, so a meeting without elements never mounts this layer.
 */
const ViewerElements = lazyExtra(() => import('./ViewerElements'))

/** Whether an attendee wants to hear the stream without its picture. */
export interface AudioOnlyChoice {
  isOn: boolean
  set: (isOn: boolean) => void
}

interface ViewerStageProps {
  audioOnly: AudioOnlyChoice
  loaderBrand: LoaderBrand
  onOpenChat: () => void
}

/** The picture and all that lies over it. The seat says from where the picture comes. */
export function ViewerStage({ audioOnly, loaderBrand, onOpenChat }: ViewerStageProps) {
  const t = useTranslation()
  // No seat and a seat without an address both give null, so the channel is shown until an address
  // arrives. The page, the background and `data-source` then switch in the same render.
  const playbackUrl = useLive(useViewerSession().state, ({ seat }) => seat?.playbackUrl ?? null)
  const hasElements = useMeetingState(({ activeElements }) => activeElements.length > 0)
  // The layer stays once it has loaded, so that elements can play their exits.
  const [hadElements, setHadElements] = useState(false)
  // Setting state while rendering makes React render this component again at once. Without the
  // check on `hadElements` that would never settle.
  if (hasElements && !hadElements) setHadElements(true)
  const loader = (
    <div className="absolute inset-0 grid place-items-center">
      <LoaderMark size="min(40vw, 148px)" brand={loaderBrand} />
    </div>
  )
  return (
    <section
      {...STAGE_CANVAS_MARK}
      aria-label={t('Stage')}
      data-source={playbackUrl ? 'stream' : 'channel'}
      className={cn(
        'relative isolate min-h-0 flex-1 overflow-hidden md:rounded-2xl',
        playbackUrl ? 'bg-black' : 'bg-stage',
      )}
    >
      <LoadBoundary pending={loader}>
        {playbackUrl ? (
          <streamStage.Page playbackUrl={playbackUrl} audioOnly={audioOnly} loaderBrand={loaderBrand} />
        ) : (
          <channelStage.Page loader={loader} />
        )}
      </LoadBoundary>
      <PartBoundary id="assistant">
        <ViewerOxa isOverStream={playbackUrl !== null} />
      </PartBoundary>
      <PartBoundary id="elements">
        {hadElements && <ViewerElements isOverStream={playbackUrl !== null} onOpenChat={onOpenChat} />}
      </PartBoundary>
      <ReactionBurstsOverlay />
    </section>
  )
}
