import { liveQuestionElementOf } from '@/audience/questions/stage/QuestionStage'
import { toStageQuestion } from '@/audience/questions/stage/stageQuestion'
import { StageQuestionCard } from '@/audience/questions/stage/StageQuestionCard'
import { isBehindAnswered } from '@/elements/layer/isAnsweredKind'
import { text } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { captionsOf } from '../../captions/captionsOf'
import { useStudioLayoutKind } from '../../page/studioLayout'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { commentHeightOf } from '../chat/FeaturedComment'
import { questionStageOf } from './questionStageOf'

/** From the window's lower edge to where cards stand on the stage, in px. */
const STAGE_FOOT = { desk: 104, upright: 96, sideways: 22 }
const CARD_GAP = 8

/** The question that is live, or this host's preview in its place. */
export default function QuestionOnStage() {
  const studio = useStudio()
  const { canManage } = useStudioRole()
  const stage = questionStageOf(studio)
  const preview = useLive(stage.preview, (question) => (canManage ? question : null))
  const live = useLive(studio.room, (room) => {
    const element = liveQuestionElementOf(room)
    return element && !isBehindAnswered(room.activeElements, element) ? toStageQuestion(element.data) : null
  })
  const layout = useStudioLayoutKind()
  const commentHeight = useLive(commentHeightOf(studio))
  const openTab = useLive(studio.panels, ({ isPanelOpen, tab }) => (isPanelOpen ? tab : null))
  const isStageCovered = layout !== 'desk' && openTab !== null
  // Over a phone's panel the card stays only for a host who is at work on the questions.
  const isHidden = isStageCovered && !(canManage && openTab === 'qa')
  // The captions panel rises in the same place, and is a part of the stage that the card floats over.
  const [isSettingCaptions, captionsHeight] = useLive(captionsOf(studio), (captions) => [
    captions.isPanelOpen,
    captions.barHeight,
  ])
  // Below it are the captions, and in the stage's lower corner the featured comment.
  const below = isStageCovered ? [] : [captionsHeight, commentHeight].filter((height) => height > 0)
  const lift = below.reduce((sum, height) => sum + height + CARD_GAP, 0)
  return (
    <StageQuestionCard
      question={isSettingCaptions ? null : (preview ?? (isHidden ? null : live))}
      phase={preview ? 'staged' : 'live'}
      bottomOffsetPx={STAGE_FOOT[layout] + lift}
      canClose={canManage}
      closeLabel={preview ? text('Close preview') : undefined}
      onClose={() => (preview ? stage.preview.set(null) : void stage.removeLive())}
      onGoLive={canManage ? () => void stage.goLive() : undefined}
    />
  )
}
