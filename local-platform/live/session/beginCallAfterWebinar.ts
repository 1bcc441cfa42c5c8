import { personKeysOf } from '../people/personKey'
import { isForAllWhoCome } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import { roleOf } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { isManagerRole } from '@protocol/roles'
import { isWebinarOver } from './kinds'
import { tellSession } from './tellSession'

/** Hosts who have stayed after their webinar let somebody in: they talk with each other, as in any meeting. */
export function beginCallAfterWebinar(room: LiveRoom, state: RoomState) {
  if (isWebinarOver(state)) becomeCall(room, state, state.webinarEndedAt ?? 0)
}

/**
 * Makes a meeting of a webinar or live stream that was over at some time. What was written there stays with its audience,
 * and what hosts have written since stays with them.
 */
export function becomeCall(room: LiveRoom, state: RoomState, endedAt: number) {
  if (state.sessionType === 'meeting') return
  const { talks = [], personKeys, sessionId } = state
  const audience = Object.keys(personKeys).filter((id) => !isManagerRole(roleOf(state, id)))
  // Of a session without an audience, nobody may read either.
  const nobody = personKeysOf({ participantId: sessionId })
  const ofAudience = [...nobody, ...audience.flatMap((id) => personKeys[id] ?? [])]
  state.talks = [
    ...talks.filter((talk) => !isForAllWhoCome(talk)),
    { since: talks.find(isForAllWhoCome)?.since ?? 0, personKeys: ofAudience },
    { since: endedAt, personKeys: nobody },
  ]
  state.sessionType = 'meeting'
  tellSession(room, state)
}
