import type { Live } from '../live'
import { readableMessages } from '../chat/readableMessages'
import type { LiveRoom } from '../rooms/liveRoom'
import { marksForOthers, personForOthers } from '../rooms/personForOthers'
import type { Place } from '../rooms/place'
import { areControlsLocked } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import { elementsFor, rightsOf, stagesFor } from '../rooms/snapshot'
import { stageOf } from '../rooms/roomState'
import { breakoutsFor, isMainStageOpenTo } from '../breakouts/breakoutPlaces'
import { muteReason } from './forceMutes'

interface Arrival {
  /** From one server to another: nothing has happened that anybody should hear of. */
  isMove: boolean
  isNew: boolean
  isNewSession: boolean
}

/** Confirms a join, brings the page up to date, and tells the others. */
export function welcome(live: Live, room: LiveRoom, place: Place, { isMove, isNew, isNewSession }: Arrival) {
  const { state } = room
  if (!state) return
  const { person, joinAttemptId } = place
  if (isNewSession) {
    const { meetingStartedAt, sessionId } = state
    room.tell('meeting-state:started-at', { meetingStartedAt, sessionId })
  }
  room.tellOne(place, 'meeting-state:join-saved', { joinAttemptId })
  room.tellOne(place, 'translation:viewer-ready', { meetingId: room.key })
  room.sendRoster(place)
  sendElements(room, place)
  const { raisedHands } = runsRoom(state, place) ? state : marksForOthers(state)
  room.tellOne(place, 'meeting-state:raised-hands-changed', { raisedHands })
  const messages = readableMessages(room, person.participantId)
  const pinnedMessages = messages.filter(({ isPinned, isDeleted }) => isPinned && !isDeleted)
  room.tellOne(place, 'meeting-state:chat-history-sync', { messages, pinnedMessages })
  if (state.breakouts) {
    const breakouts = breakoutsFor(room, state.breakouts, rightsOf(state, place))
    room.tellOne(place, 'breakout:session-updated', breakouts)
  }
  if (place.forceMuteVersion !== null) {
    room.tellOne(place, 'meeting-state:force-muted', {
      targetParticipantId: person.participantId,
      targetAgoraUid: person.agoraUid,
      forceMuteVersion: place.forceMuteVersion,
      replay: true,
      ...muteReason(state, place),
    })
  }
  if (place.mayUnmute && muteReason(state, place).reason) {
    room.tellOne(place, 'meeting-state:unmute-granted', {
      targetParticipantId: person.participantId,
      targetAgoraUid: person.agoraUid,
      replay: true,
    })
  }
  if (place.mayShowCamera && state.hostControls.camerasOff) {
    room.tellOne(place, 'meeting-state:camera-control', {
      targetParticipantId: person.participantId,
      targetAgoraUid: person.agoraUid,
      action: 'request-on',
      replay: true,
    })
  }
  if (place.isCameraHeld && areControlsLocked(state, place)) {
    room.tellOne(place, 'meeting-state:camera-control', {
      targetParticipantId: person.participantId,
      targetAgoraUid: person.agoraUid,
      action: 'force-off',
      replay: true,
    })
  }
  if (isMove) return
  room.tell('meeting-state:participant-joined', person, { to: 'managers', except: place })
  room.tell('meeting-state:participant-joined', personForOthers(state, person), {
    to: 'others',
    except: place,
  })
  if (isNew) announceArrival(live, room, place)
}

/** Tells the platform that somebody takes part in the running session. */
export function announceArrival(live: Live, room: LiveRoom, { person, personKey, email }: Place) {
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

export function sendElements(room: LiveRoom, place: Place) {
  const { state } = room
  if (!state) return
  const viewer = rightsOf(state, place)
  room.tellOne(place, 'meeting-state:active-elements-sync', {
    activeElements: isMainStageOpenTo(state, place) ? elementsFor(stageOf(state, '').elements, viewer) : [],
    roomStages: stagesFor(state, viewer, place),
    presenterKey: place.presenterKey,
  })
}
