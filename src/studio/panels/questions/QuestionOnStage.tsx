import { liveQuestionElementOf } from '@/audience/questions/stage/QuestionStage'
import { toStageQuestion } from '@/audience/questions/stage/stageQuestion'
import { StageQuestionCard } from '@/audience/questions/stage/StageQuestionCard'
import { text } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useStudioLayoutKind } from '../../page/studioLayout'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { questionStageOf } from './questionStageOf'

/** The question that is live, or this host's preview in its place. */
export default function QuestionOnStage() {
  const studio = useStudio()
  const { canManage } = useStudioRole()
  const stage = questionStageOf(studio)
  const preview = useLive(stage.preview, (question) => (canManage ? question : null))
  const live = useLive(studio.room, (room) => {
    const element = liveQuestionElementOf(room)
    return element ? toStageQuestion(element.data) : null
  })
  const isPhone = useStudioLayoutKind() !== 'desk'
  const isStageCovered = useLive(studio.panels, ({ isPanelOpen }) => isPanelOpen) && isPhone
  return (
    <StageQuestionCard
      question={preview ?? (isStageCovered && !canManage ? null : live)}
      phase={preview ? 'staged' : 'live'}
      canClose={canManage}
      closeLabel={preview ? text('Close preview') : undefined}
      onClose={() => (preview ? stage.preview.set(null) : void stage.removeLive())}
      onGoLive={canManage ? () => void stage.goLive() : undefined}
    />
  )
}
