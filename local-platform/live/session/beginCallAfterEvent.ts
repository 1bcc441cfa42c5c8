import type { Platform } from '../../platform'
import { personKeysOf } from '../people/personKey'
import { isForAllWhoCome } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import { roleOf } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { isManagerRole } from '@protocol/roles'
import { isEventOver } from './isEventOver'
import { tellSession } from './tellSession'

/**
 * Hosts who have stayed after their event let somebody in: they talk with each other, as in any meeting. What was written
 * in a webinar stays with its audience, and what hosts have written since stays with them.
 */
export function beginCallAfterEvent(platform: Platform, room: LiveRoom, state: RoomState) {
  if (!isEventOver(platform, room)) return
  const isManager = (id: string) => isManagerRole(roleOf(state, id))
  const { talks = [], personKeys, sessionId, webinarEndedAt } = state
  if (webinarEndedAt === null) {
    state.webinarEndedAt = platform.clock.now()
    state.admittedIds = state.admittedIds.filter(isManager)
  }
  if (state.sessionType === 'meeting') return
  const audience = Object.keys(personKeys).filter((id) => !isManager(id))
  const ofAudience = audience.flatMap((id) => personKeys[id] ?? [])
  // Of a session without an audience, nobody may read either.
  const nobody = personKeysOf({ participantId: sessionId })
  const since = state.webinarEndedAt ?? 0
  state.talks = [
    ...talks.filter((talk) => !isForAllWhoCome(talk)),
    {
      since: talks.find(isForAllWhoCome)?.since ?? 0,
      // Of a live stream, the chat does not tell what was written while it was off air: its hosts keep all of it.
      personKeys: webinarEndedAt === null ? nobody : [...nobody, ...ofAudience],
    },
    // What its people have left on stage is still known as theirs, and goes when the next guest comes.
    { since, personKeys: [...nobody, ...ofAudience] },
    { since, personKeys: nobody },
  ]
  state.sessionType = 'meeting'
  state.onAirSince = undefined
  tellSession(room, state)
}
