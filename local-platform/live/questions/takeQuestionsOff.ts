import { QA_STAGE_ELEMENT_TYPE } from '@protocol/room/questions'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { takeOffStage } from '../stage/changeStage'
import type { IsFormer } from '../stage/clearForNextGuest'
import { offStage } from './changeQuestion'
import { announceQuestion, QUESTIONS, questionsOfSession } from './questions'

/**
 * Takes questions of earlier guests off the stage, so that the next guest does not read them. Pages
 * put a question there as an element with the question's id.
 */
export function takeQuestionsOff(live: LivePlatform, room: LiveRoom, isFormer: IsFormer) {
  for (const question of questionsOfSession(live, room)) {
    const { id, stagePublicationId, askerParticipantId } = question
    if (!isFormer(askerParticipantId ?? '')) continue
    for (const [scope, stage] of Object.entries(room.state?.stages ?? {}))
      if (stage.elements.some((element) => element.id === id && element.type === QA_STAGE_ELEMENT_TYPE))
        takeOffStage(room, { scope, stage }, (element) => element.id === id, { elementId: id })
    if (!stagePublicationId) continue
    live.platform.records.of(QUESTIONS).update(id, offStage(question))
    announceQuestion(live, room, id, 'updated')
  }
}
