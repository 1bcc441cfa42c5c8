/*
 * Works out what one viewer gets to see of a room. snapshotFor gathers the shared fields, the main
 * stage, the chat and the breakouts, and hands elements to elementsFor and stagesFor, which cut
 * them down for whoever does not run the room. The two flags from rightsOf decide most of these
 * cases; the participant, if the viewer has a place in the room, settles the rest.
 */
import { elementForAudience, isForTeam, publicElement } from '@protocol/elementViews'
import type { MeetingSnapshot, StageElement } from '@protocol/room/records'
import { readActiveScene } from '@/realtime/room/records/session/activeScene'
import { countWatching } from '../audience/tellWatching'
import { breakoutsFor, isBreakoutOpenTo, isMainStageOpenTo } from '../breakouts/breakoutAssignments'
import { mayRead, readableMessages, shownOnStage } from '../chat/readableMessages'
import { nameFor } from '../people/companies'
import { hiddenSignerOf, isSigner } from '../stage/hiddenSigner'
import type { LiveRoom } from './liveRoom'
import type { Participant } from './participant'
import { marksForOthers } from './personForOthers'
import { waitsForStream } from './rights'
import { runsRoom, runsRoomByAccount } from './roles'
import { emptySurface, type RoomState, SHARED_FIELDS, stageOf } from './roomState'

export interface Viewer {
  /** Null for somebody who runs the room without being in it. */
  participantId: string | null
  runsRoom: boolean
  runsRoomByAccount: boolean
}

type Rights = Pick<Viewer, 'runsRoom' | 'runsRoomByAccount'>

export const rightsOf = (state: RoomState, participant: Participant): Rights => ({
  runsRoom: runsRoom(state, participant),
  runsRoomByAccount: runsRoomByAccount(state, participant),
})

/** The elements of a stage as somebody sees them. `participant` is null for somebody who isn't in the room. */
export const elementsFor = (
  state: RoomState,
  elements: StageElement[],
  viewer: Rights,
  participant: Participant | null,
) =>
  elements.map((element) => {
    // Running the room is not enough for an element meant for the team: a viewer with runsRoom but
    // not runsRoomByAccount gets other elements whole, and these by the narrower rules below.
    const seesAll = isForTeam(element) ? viewer.runsRoomByAccount : viewer.runsRoom
    if (seesAll) return element
    const signerId = hiddenSignerOf(state, element)
    // With a hidden signer, only that signer gets the public form, so a viewer without a
    // participant falls through to the audience's form.
    const readsSigner = signerId === null || (participant !== null && isSigner(signerId, participant))
    return readsSigner ? publicElement(element) : elementForAudience(element)
  })

/** The elements of the stages beside the main one that this person may be at: all of them for those who run the room. */
export const stagesFor = (state: RoomState, viewer: Rights, participant: Participant | null) =>
  Object.fromEntries(
    Object.entries(state.stages)
      .filter(
        ([scope]) =>
          scope !== '' && (viewer.runsRoom || (participant && isBreakoutOpenTo(state, participant, scope))),
      )
      .map(([scope, { elements }]) => [scope, elementsFor(state, elements, viewer, participant)]),
  )

/** The room as one participant may see it. */
export function snapshotFor(room: LiveRoom, state: RoomState, viewer: Viewer): MeetingSnapshot {
  const shared = Object.fromEntries(SHARED_FIELDS.map((field) => [field, state[field]])) as Pick<
    RoomState,
    (typeof SHARED_FIELDS)[number]
  >
  const host = room.participantOf(state.hostId)
  const participant = room.participantOf(viewer.participantId)
  // A viewer without a participant counts as being at the main stage. A participant to whom it is
  // closed gets an empty surface and no elements.
  const isThere = !participant || isMainStageOpenTo(state, participant)
  const {
    elements,
    revision: _,
    ...surface
  } = isThere ? stageOf(state, '') : { elements: [], revision: 0, ...emptySurface() }
  const messages = readableMessages(room, viewer.participantId)
  // This searches the messages of the whole room, not the readable ones above, so mayRead has to
  // be asked before the featured one is sent.
  const featured = state.messages.find(({ id }) => id === state.featuredMessageId)
  // The order counts, as a later spread replaces the same key of an earlier one. What is worked
  // out for this viewer has to come after the shared fields.
  return {
    ...shared,
    ...surface,
    ...(participant && waitsForStream(state, participant) && readActiveScene({}, state.sessionType)),
    ...(!viewer.runsRoom && marksForOthers(state)),
    // A client who was made co-host has gone when their hosts name the session for the next one.
    ...(!(viewer.runsRoomByAccount || (viewer.runsRoom && participant?.socket)) && {
      sessionName: nameFor(state, viewer.participantId),
    }),
    meetingId: room.key,
    participants: room.roster(viewer).participants,
    hostAgoraUid: host?.person.agoraUid ?? null,
    hostName: host?.person.name ?? null,
    watching: countWatching(room),
    shadowBannedParticipants: viewer.runsRoom ? state.shadowBannedParticipants : [],
    activeElements: elementsFor(state, elements, viewer, participant),
    roomStages: stagesFor(state, viewer, participant),
    chatMessages: messages,
    pinnedMessages: messages.filter(({ isPinned, isDeleted }) => isPinned && !isDeleted),
    featuredComment:
      featured && mayRead(room, featured, viewer.participantId) ? shownOnStage(featured) : null,
    breakoutSession: state.breakouts && breakoutsFor(room, state.breakouts, viewer),
    breakoutAssignments: breakoutAssignments(state),
  }
}

/**
 * Turns the list of rooms into a lookup by person: a room with two people gives two entries that
 * name the same room. Somebody listed in two rooms keeps the later one, and without breakouts the
 * result is empty.
 */
const breakoutAssignments = ({ breakouts }: RoomState): MeetingSnapshot['breakoutAssignments'] =>
  Object.fromEntries(
    (breakouts?.rooms ?? []).flatMap(({ roomId, roomName, participants }) =>
      participants.map(({ odId }) => [odId, { roomId, roomName }]),
    ),
  )
