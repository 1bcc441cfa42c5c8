import { idText } from '@protocol/fields'
import type { ParticipantRecord } from './participant'
import { maySend } from './rights'
import type { RoomState } from './roomState'

/**
 * Where a host hides the list of people, an audience is only counted: people who can neither be
 * seen nor heard then have no name for anybody who does not run the room.
 */
export const isOnlyCounted = (state: RoomState, participantId: string): boolean =>
  state.hostControls.peopleListHidden === true && !maySend(state, participantId)

/** A person as everybody sees them who does not run the room. */
export const personForOthers = (
  state: RoomState,
  person: ParticipantRecord['person'],
): ParticipantRecord['person'] =>
  isOnlyCounted(state, person.participantId)
    ? { ...person, name: '', displayName: '', accountUserId: null, avatar: null }
    : person

/** The same for the lists that name people: whose hand is up, and who is away. */
export function marksForOthers(state: RoomState): Pick<RoomState, 'raisedHands' | 'brbParticipants'> {
  const shown = <Mark extends { participantId?: unknown }>(mark: Mark): Mark =>
    isOnlyCounted(state, idText(mark.participantId)) ? { ...mark, name: '' } : mark
  return { raisedHands: state.raisedHands.map(shown), brbParticipants: state.brbParticipants.map(shown) }
}
