import { oxaNoticeStatus } from '@/assistant/live/notice/aiFeaturesStatus'
import { IslandWhilePresent, StageWhileShown } from '@/assistant/live/OxaPlaces'
import { useOxaState } from '@/assistant/live/session/oxaPresence'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { captionsOf } from '../captions/captionsOf'
import { useStudioLayoutKind } from '../page/studioLayout'
import { useStudio, useStudioRole } from '../state/useStudio'

const StudioAiNotice = lazyExtra(() => import('./StudioAiNotice'))

export function StudioOxaIsland() {
  const { panels } = useStudio()
  const canCommand = useOxaState((oxa) => oxa.canCommand)
  return (
    <IslandWhilePresent
      compact={useStudioLayoutKind() === 'sideways'}
      askInPanel={useLive(panels, ({ isPanelOpen, tab }) => isPanelOpen && tab === 'oxa')}
      onOpen={canCommand ? () => panels.openPanel('oxa') : undefined}
    />
  )
}

export const StudioOxaStage = () => <StageWhileShown interactive={!useStudioRole().isRecorder} />

/** Loads the notice of AI features when one is at work. */
export function AiNoticeWhileAtWork() {
  const isTranscribing = useLive(captionsOf(useStudio()), (captions) => captions.isTranscribing)
  const status = useOxaState(oxaNoticeStatus) ?? (isTranscribing ? 'active' : null)
  return status && <StudioAiNotice status={status} />
}
