import { idText } from '@protocol/fields'
import type { BreakoutChannel } from '../breakouts/breakoutChannel'
import { breakoutChannelOf } from '../breakouts/breakoutChannel'
import type { RoomInputs } from '../RoomInputs'
import { EMPTY_SNAPSHOT, type RoomSnapshot, type RoomStage, type RoomState } from './RoomState'
import { stageIn, stageScopeOf } from './stages'

type Spotlights = RoomState['spotlightedParticipants']

/** What screens read of the room: its state with the present stage in front. */
export interface MeetingState extends Omit<
  RoomState,
  'about' | 'link' | 'stages' | 'visitedRoomId' | 'snapshot'
> {
  participantId: string | null
  participantName: string | null
  sessionType: string | null
  eventType: string | null
  event_type: string | null

  isConnected: boolean
  /** The page is on its way back into a room that it was in. */
  isReconnecting: boolean
  isRoomJoinConfirmed: boolean
  isForceDisconnected: boolean

  /** Null until anything is known of the room. */
  snapshot: RoomSnapshot | null
  currentHostId: string | null
  cohostIds: readonly string[]
  roleAssignments: Readonly<Record<string, string>>

  /** The stage that this page shows; empty for the main one. */
  stageScope: string
  activeElements: RoomStage['elements']
  screenShareState: RoomStage['screenShare']
  laserPointerState: RoomStage['laserPointer']
  annotationState: RoomStage['annotation']
  whiteboardSession: RoomStage['whiteboardSession']
  breakoutChannel: BreakoutChannel | null
}

/** Gives the same record for the same value, so that readers of one member are not disturbed by others. */
function createChannelReader() {
  let last: { session: RoomState['breakoutSession']; channel: BreakoutChannel | null } | null = null
  return (session: RoomState['breakoutSession'], inputs: RoomInputs) => {
    if (last?.session !== session) last = { session, channel: breakoutChannelOf(session, inputs) }
    return last.channel
  }
}

/** The spotlights of one stage. People take theirs into no breakout room, where it would hide the others. */
function createSpotlightReader() {
  let last: { all: Spotlights; scope: string; shown: Spotlights } | null = null
  return (all: Spotlights, scope: string) => {
    if (last?.all !== all || last.scope !== scope)
      last = { all, scope, shown: all.filter(({ stageScope }) => idText(stageScope) === scope) }
    return last.shown
  }
}

export function createMeetingStateReader(): (state: RoomState) => MeetingState {
  const readChannel = createChannelReader()
  const readSpotlights = createSpotlightReader()
  return (state) => {
    const { about, link, stages, visitedRoomId: _, snapshot, ...members } = state
    const scope = stageScopeOf(state)
    const stage = stageIn(stages, scope)
    const eventType = about?.eventType ?? null
    return {
      ...members,
      participantId: about?.participantId || null,
      participantName: about?.participantName ?? null,
      sessionType: snapshot.sessionType ?? about?.sessionType ?? null,
      eventType,
      event_type: eventType,
      isConnected: link.at === 'joining' || link.at === 'joined',
      isReconnecting: 'again' in link && link.again,
      isRoomJoinConfirmed: link.at === 'joined',
      isForceDisconnected: members.forceDisconnectDetails !== null,
      snapshot: snapshot === EMPTY_SNAPSHOT ? null : snapshot,
      currentHostId: snapshot.hostId,
      cohostIds: snapshot.cohostIds,
      roleAssignments: snapshot.roleAssignments,
      stageScope: scope,
      spotlightedParticipants: readSpotlights(members.spotlightedParticipants, scope),
      activeElements: stage.elements,
      screenShareState: stage.screenShare,
      laserPointerState: stage.laserPointer,
      annotationState: stage.annotation,
      whiteboardSession: stage.whiteboardSession,
      breakoutChannel: about ? readChannel(state.breakoutSession, about) : null,
    }
  }
}
