import { personKeysOf } from '../people/personKey'
import { isForAllWhoCome } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import { roleOf } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { isManagerRole } from '@protocol/roles'
import { isWebinarOver } from './kinds'
import { tellSession } from './tellSession'

/**
 * Hosts who have stayed after their webinar let somebody in: they talk with each other, as in any meeting. What was written
 * in the webinar stays with its audience, and what hosts have written since stays with them.
 */
export function beginCallAfterWebinar(room: LiveRoom, state: RoomState) {
  if (!isWebinarOver(state) || state.sessionType === 'meeting') return
  const { talks = [], personKeys, sessionId } = state
  const audience = Object.keys(personKeys).filter((id) => !isManagerRole(roleOf(state, id)))
  // Of a session without an audience, nobody may read either.
  const nobody = personKeysOf({ participantId: sessionId })
  const ofAudience = [...nobody, ...audience.flatMap((id) => personKeys[id] ?? [])]
  state.talks = [
    ...talks.filter((talk) => !isForAllWhoCome(talk)),
    { since: talks.find(isForAllWhoCome)?.since ?? 0, personKeys: ofAudience },
    { since: state.webinarEndedAt ?? 0, personKeys: nobody },
  ]
  state.sessionType = 'meeting'
  tellSession(room, state)
}
