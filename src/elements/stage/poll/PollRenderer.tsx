/*
 * Connects the poll card to a stage: it derives the viewer's role from the stage's view, sends
 * votes through the stage's action and remembers that a vote was given. The remembered answer is
 * read back when the card is drawn.
 */
import { textOf } from '@protocol/fields'
import type { ElementRendererProps } from '../../layer/ElementStage'
import { answerMemoryKey, recallAnswers, rememberAnswers } from '../../live/layer/answerMemory'
import { LivePollCard } from './LivePollCard'

/** Clear of the stage's own controls and captions. */
const FREE_STAGE = {
  top: 'var(--hv-stage-ui-top, 0px)',
  bottom: 'max(var(--hv-stage-ui-bottom, 0px), var(--studio-canvas-bottom-inset, 0px))',
}

/** A classic poll on a stage. */
export default function PollRenderer({ element, isStaged, isLeaving, stage, onClose }: ElementRendererProps) {
  const memoryKey = isStaged ? undefined : answerMemoryKey(stage)
  // Also the card's React key, so a new round mounts a fresh ballot and no longer matches the vote
  // remembered for the last one.
  const showing = `${element.id}|${textOf(element.data._pollRound)}`
  const vote = async (optionIndices: number[]) => {
    // Awaited first, because a rejected vote must not be remembered as given.
    await stage.actions.vote?.(element, optionIndices)
    // The first index is enough here, since the card is told only whether there was a vote.
    if (memoryKey) rememberAnswers(memoryKey, showing, { myVote: optionIndices[0] })
  }
  const isPreview = isStaged || stage.view === 'preview'
  return (
    <div className="absolute inset-x-0" style={FREE_STAGE}>
      <LivePollCard
        key={showing}
        poll={element}
        isHost={stage.view === 'host'}
        isPreview={isPreview}
        isRecorderMode={!isPreview && !stage.actions.vote}
        isLeaving={isLeaving}
        constrainToFrame={stage.view === 'attendee'}
        initialHasVoted={memoryKey !== undefined && recallAnswers(memoryKey, showing).myVote !== null}
        onVote={vote}
        onPollEnd={onClose}
      />
    </div>
  )
}
