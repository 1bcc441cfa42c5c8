import { oxaNoticeStatus } from '@/assistant/live/notice/aiFeaturesStatus'
import { IslandWhilePresent, StageTopDock, StageWhileShown } from '@/assistant/live/OxaPlaces'
import { useOxaState } from '@/assistant/live/session/oxaPresence'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { captionsOf } from '../captions/captionsOf'
import { useStudioLayoutKind } from '../page/studioLayout'
import { useStudio, useStudioRole } from '../state/useStudio'

const StudioAiNotice = lazyExtra(() => import('./StudioAiNotice'))

function StudioIsland() {
  const { panels } = useStudio()
  const { canCommand, isShowing } = useOxaState((oxa) => ({
    canCommand: oxa.canCommand,
    isShowing: !!oxa.presented,
  }))
  return (
    <IslandWhilePresent
      // A phone has no room for her status beside the head of the shared stage.
      compact={useStudioLayoutKind() !== 'desk' && isShowing}
      askInPanel={useLive(panels, ({ isPanelOpen, tab }) => isPanelOpen && tab === 'oxa')}
      onOpen={canCommand ? () => panels.openPanel('oxa') : undefined}
    />
  )
}

/** Elsewhere the notices take room of their own, and each change of her size would move the stage. */
const useDoNoticesFloat = (): boolean => useStudioLayoutKind() === 'desk'

export const IslandAmongNotices = () => useDoNoticesFloat() && <StudioIsland />

export const IslandOverStage = () =>
  !useDoNoticesFloat() && (
    <StageTopDock>
      <StudioIsland />
    </StageTopDock>
  )

export const StudioOxaStage = () => <StageWhileShown interactive={!useStudioRole().isRecorder} />

/** Loads the notice of AI features when one is at work. */
export function AiNoticeWhileAtWork() {
  const isTranscribing = useLive(captionsOf(useStudio()), (captions) => captions.isTranscribing)
  const oxaStatus = useOxaState(oxaNoticeStatus)
  // While Oxa is paused, a recording or somebody's captions may still take down what is said.
  const isNotetakerAlone = isTranscribing && (!oxaStatus || oxaStatus === 'oxa-paused')
  const status = isNotetakerAlone ? 'active' : oxaStatus
  return status && <StudioAiNotice status={status} />
}
