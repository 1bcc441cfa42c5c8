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
      // While the assistant's workspace is on stage, a phone has no room for her status word beside
      // its header.
      compact={useStudioLayoutKind() !== 'desk' && isShowing}
      askInPanel={useLive(panels, ({ isPanelOpen, tab }) => isPanelOpen && tab === 'oxa')}
      onOpen={canCommand ? () => panels.openPanel('oxa') : undefined}
    />
  )
}

/**
 * Only on a desk page do the notices float. Elsewhere each change of the assistant's size would
 * move the stage.
 */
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
  // While the assistant is paused, the notetaker may go on for a recording or for captions.
  const isNotetakerAlone = isTranscribing && (!oxaStatus || oxaStatus === 'oxa-paused')
  const status = isNotetakerAlone ? 'active' : oxaStatus
  return status && <StudioAiNotice status={status} />
}
