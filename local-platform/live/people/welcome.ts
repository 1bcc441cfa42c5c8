/*
 * Brings the page of somebody who has just joined up to date, then lets the room and the platform
 * know. The page first gets its join confirmed, then the people, stages, breakout rooms and chat,
 * and last the hosts' decisions that still hold for it, marked with `replay`. What it receives
 * depends on its person's rights, worked out from the room's state at that moment. The others hear
 * of the arrival only after all this. Without a state, neither `welcome` nor `sendPeopleAndStage`
 * sends anything.
 */
import { breakoutsFor, isMainStageOpenTo } from '../breakouts/breakoutAssignments'
import { readableMessages } from '../chat/readableMessages'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { marksForOthers, personForOthers } from '../rooms/personForOthers'
import { areControlsLocked } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import { type RoomState, stageOf } from '../rooms/roomState'
import { elementsFor, rightsOf, stagesFor } from '../rooms/snapshot'
import { muteReason } from './forceMutes'

interface Arrival {
  /** The page has only moved from one server to another, so nobody needs to hear of it. */
  isMove: boolean
  /**
   * Leads to the platform's `participant.joined` event, but has no effect together with `isMove`,
   * because `welcome` returns before it looks at this.
   */
  isNew: boolean
  isNewSession: boolean
}

/** Confirms a join, brings the page up to date, and tells the others. */
export function welcome(
  live: LivePlatform,
  room: LiveRoom,
  participant: Participant,
  { isMove, isNew, isNewSession }: Arrival,
) {
  const { state } = room
  if (!state) return
  const { person, joinAttemptId } = participant
  if (isNewSession) {
    const { meetingStartedAt, sessionId } = state
    room.tell('meeting-state:started-at', { meetingStartedAt, sessionId })
  }
  room.tellOne(participant, 'meeting-state:join-saved', { joinAttemptId })
  room.tellOne(participant, 'translation:viewer-ready', { meetingId: room.key })
  sendPeopleAndStage(room, participant)
  if (runsRoom(state, participant)) tellEndedStreams(room, state, participant)
  const messages = readableMessages(room, person.participantId)
  // Being pinned is not enough here: a message can carry both marks, and a deleted one must not
  // show up among the pins.
  const pinnedMessages = messages.filter(({ isPinned, isDeleted }) => isPinned && !isDeleted)
  room.tellOne(participant, 'meeting-state:chat-history-sync', { messages, pinnedMessages })
  // Compared with null and not tested for truth, so a version of 0 would be sent too.
  if (participant.forceMuteVersion !== null) {
    room.tellOne(participant, 'meeting-state:force-muted', {
      targetParticipantId: person.participantId,
      targetAgoraUid: person.agoraUid,
      forceMuteVersion: participant.forceMuteVersion,
      replay: true,
      ...muteReason(state, participant),
    })
  }
  // Repeated only while there is still a reason for the mute. It follows the force-mute above, so
  // a page that gets both hears of the mute first and of the permission second.
  if (participant.mayUnmute && muteReason(state, participant).reason) {
    room.tellOne(participant, 'meeting-state:unmute-granted', {
      targetParticipantId: person.participantId,
      targetAgoraUid: person.agoraUid,
      replay: true,
    })
  }
  if (participant.mayShowCamera && state.hostControls.camerasOff) {
    room.tellOne(participant, 'meeting-state:camera-control', {
      targetParticipantId: person.participantId,
      targetAgoraUid: person.agoraUid,
      action: 'request-on',
      replay: true,
    })
  }
  // Comes after the request to switch on, so if both apply, `force-off` is the last word the page
  // hears.
  if (participant.isCameraHeld && areControlsLocked(state, participant)) {
    room.tellOne(participant, 'meeting-state:camera-control', {
      targetParticipantId: person.participantId,
      targetAgoraUid: person.agoraUid,
      action: 'force-off',
      replay: true,
    })
  }
  if (isMove) return
  // Two messages under one name: managers get the person's full record, the others the version
  // that `personForOthers` makes. The page that joined is left out of both.
  room.tell('meeting-state:participant-joined', person, { to: 'managers', except: participant })
  room.tell('meeting-state:participant-joined', personForOthers(state, person), {
    to: 'others',
    except: participant,
  })
  if (isNew) announceArrival(live, room, participant)
}

/** For a host who comes back: others may have ended streams meanwhile that the host's page still lists. */
function tellEndedStreams(room: LiveRoom, state: RoomState, participant: Participant) {
  const converterIds = [...(state.endedConverterIds ?? [])]
  // Only an explicit false counts as ended. If `hasOwnStream` is undefined and no converter has
  // ended, nothing is sent.
  const ownStream = state.hasOwnStream === false
  if (ownStream || converterIds.length > 0)
    room.tellOne(participant, 'meeting-state:streams-ended', { converterIds, ownStream })
}

/** Tells the platform that somebody takes part in the running session. */
export function announceArrival(
  live: LivePlatform,
  room: LiveRoom,
  { person, personKey, email }: Participant,
) {
  const { participantId, agoraUid, name } = person
  live.platform.events.announce('participant.joined', room.ownerId, {
    roomId: room.id,
    channel: room.key,
    sessionId: room.state?.sessionId,
    participantId,
    personKey,
    agoraUid,
    name,
    email,
  })
}

/** Sends a page the people, the stages and the breakout rooms as its person may see them now. */
export function sendPeopleAndStage(room: LiveRoom, participant: Participant) {
  const { state } = room
  if (!state) return
  const rights = rightsOf(state, participant)
  // Whoever runs the room gets the raised hands as the state holds them, the others what
  // `marksForOthers` makes of them.
  const { raisedHands } = rights.runsRoom ? state : marksForOthers(state)
  room.sendRoster(participant)
  sendElements(room, participant)
  room.tellOne(participant, 'meeting-state:raised-hands-changed', { raisedHands })
  if (state.breakouts)
    room.tellOne(participant, 'breakout:session-updated', breakoutsFor(room, state.breakouts, rights))
}

function sendElements(room: LiveRoom, participant: Participant) {
  const { state } = room
  if (!state) return
  const viewer = rightsOf(state, participant)
  // Sent even if the main stage is closed to this person. The list of active elements is then
  // empty, while the room stages and the presenter key still go out.
  room.tellOne(participant, 'meeting-state:active-elements-sync', {
    activeElements: isMainStageOpenTo(state, participant)
      ? elementsFor(state, stageOf(state, '').elements, viewer, participant)
      : [],
    roomStages: stagesFor(state, viewer, participant),
    presenterKey: participant.presenterKey,
  })
}
