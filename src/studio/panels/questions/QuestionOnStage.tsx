import { liveQuestionElementOf } from '@/audience/questions/stage/QuestionStage'
import { toStageQuestion } from '@/audience/questions/stage/stageQuestion'
import { StageQuestionCard } from '@/audience/questions/stage/StageQuestionCard'
import { useClosedHere } from '@/audience/questions/stage/useClosedHere'
import { isBehindAnswered } from '@/elements/layer/isAnsweredKind'
import { text } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { captionsOf } from '../../captions/captionsOf'
import { useStudioLayoutKind } from '../../page/studioLayout'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { commentHeightOf } from '../chat/FeaturedComment'
import { questionStageOf } from './questionStageOf'

/** How far above the window's lower edge cards on stage begin, in px. */
const STAGE_FOOT = { desk: 104, upright: 96, sideways: 22 }
const CARD_GAP = 8

/** The question that is live. If this host previews another one, it is shown instead. */
export default function QuestionOnStage() {
  const studio = useStudio()
  const { canManage, isRecorder } = useStudioRole()
  const stage = questionStageOf(studio)
  const preview = useLive(stage.preview, (question) => (canManage ? question : null))
  const live = useLive(studio.room, (room) => {
    const element = liveQuestionElementOf(room)
    return element && !isBehindAnswered(room.activeElements, element) ? toStageQuestion(element.data) : null
  })
  const { isClosed, close } = useClosedHere(useLive(studio.room, liveQuestionElementOf))
  const layout = useStudioLayoutKind()
  const commentHeight = useLive(commentHeightOf(studio))
  const openTab = useLive(studio.panels, ({ isPanelOpen, tab }) => (isPanelOpen ? tab : null))
  const isStageCovered = layout !== 'desk' && openTab !== null
  // A phone's open panel hides the card, except from a host who has the questions open.
  const isHidden = isStageCovered && !(canManage && openTab === 'qa')
  // The open captions panel takes the card's place.
  const [isSettingCaptions, captionsHeight] = useLive(captionsOf(studio), (captions) => [
    captions.isPanelOpen,
    captions.barHeight,
  ])
  // The card stands above the captions and the featured comment.
  const below = isStageCovered ? [] : [captionsHeight, commentHeight].filter((height) => height > 0)
  const lift = below.reduce((sum, height) => sum + height + CARD_GAP, 0)
  const question = preview ?? (isHidden || isClosed ? null : live)
  function closing() {
    if (preview) return { closeLabel: text('Close preview'), onClose: () => stage.preview.set(null) }
    return canManage
      ? { onClose: () => void stage.removeLive() }
      : { closeLabel: text('Close'), onClose: close }
  }
  return (
    <StageQuestionCard
      question={isSettingCaptions ? null : question}
      phase={preview ? 'staged' : 'live'}
      bottomOffsetPx={STAGE_FOOT[layout] + lift}
      canClose={!isRecorder}
      {...closing()}
      onGoLive={canManage ? () => void stage.goLive() : undefined}
    />
  )
}
