import type { PlaceRecord } from './place'
import { maySend } from './rights'
import type { RoomState } from './roomState'

/**
 * A person as everybody sees them who does not run the room. Where a host hides the list of people, an audience is only
 * counted: whoever can neither be seen nor heard has no name there.
 */
export function personForOthers(state: RoomState, person: PlaceRecord['person']): PlaceRecord['person'] {
  if (!state.hostControls.peopleListHidden || maySend(state, person.participantId)) return person
  return { ...person, name: '', displayName: '', accountUserId: null, avatar: null }
}
