import { elementForAudience } from '@protocol/elementViews'
import type { ViewerState } from '@protocol/room/viewers'
import { breakoutOf } from '../breakouts/breakoutAssignments'
import { nameFor } from '../people/companies'
import type { LiveRoom } from '../rooms/liveRoom'
import { marksForOthers } from '../rooms/personForOthers'
import { maySend } from '../rooms/rights'
import { type RoomState, stageOf } from '../rooms/roomState'

/** Those who may be seen and heard, without their accounts. */
function peopleOnStage(room: LiveRoom, state: RoomState): ViewerState['people'] {
  const { hostId, hostAgoraUid, cohostIds } = room.roster()
  // A screen stays on the main stage when its person goes to a breakout room.
  const { presenterId } = stageOf(state, '').screenShare
  const people = [...room.participants]
    .filter(([, { person }]) => maySend(state, person.participantId))
    .filter(
      ([, participant]) =>
        breakoutOf(state, participant) === null || participant.person.participantId === presenterId,
    )
    .filter(([, { person }]) => !state.greenRoomParticipants.includes(person.participantId))
    .map(([uid, { person }]) => [uid, { ...person, accountUserId: null }] as const)
  return { participants: Object.fromEntries(people), hostId, hostAgoraUid, cohostIds }
}

/** The running session as every attendee sees it. */
export function viewerStateOf(room: LiveRoom, state: RoomState): ViewerState {
  const shown = stageOf(state, '').elements.map(elementForAudience)
  const onMainStage = state.spotlightedParticipants.filter(({ stageScope }) => !stageScope)
  const { chatDisabledForAll, allowGuestChat, questionsOff } = state.hostControls
  return {
    polls: shown.filter(({ type }) => type === 'poll'),
    elements: shown.filter(({ type }) => type !== 'poll'),
    brandKit: state.brandKit ?? null,
    raisedHands: marksForOthers(state).raisedHands,
    spotlight: { spotlightedParticipants: onMainStage },
    people: peopleOnStage(room, state),
    session: {
      name: nameFor(state),
      isChatDisabled: chatDisabledForAll || !allowGuestChat,
      takesQuestions: !questionsOff,
      isRecording: state.recording.isRecording,
      recordingStatus: state.recording.recordingStatus,
    },
  }
}
