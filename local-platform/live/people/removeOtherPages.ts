import type { ForceDisconnect, JoinPayload } from '@protocol/room/events'
import type { Socket } from 'socket.io'
import type { Live } from '../live'
import type { RoomState } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import { shortText } from '../socket/seat'
import type { Entrant } from './identifyEntrant'
import { tellLists } from './carryDecisions'
import { leaveRoom } from './leaveRoom'
import { moveRole } from './moveRole'

const REMEMBERED_PAGES = 20

const openedElsewhere = (userId: string, clientSessionId: string): ForceDisconnect => ({
  reason: 'joined-from-another-device',
  userId,
  clientSessionId,
})

/**
 * Once somebody has gone on at another page, this one no longer comes back by itself when its device wakes up. Whoever wants to
 * go on here again loads it anew.
 */
export function needNewestPage(
  socket: Socket,
  { room, caller }: Pick<Entrant, 'room' | 'caller'>,
  { clientSessionId }: JoinPayload,
) {
  if (!caller) return
  const pages = room.state?.pages?.[caller.user.id] ?? []
  const since = pages.indexOf(shortText(clientSessionId, 128))
  const newer = since < 0 ? [] : pages.slice(since + 1)
  const place = [...room.places.values()].find((one) => one.socket && newer.includes(one.clientSessionId))
  if (!place) return
  socket.emit('meeting-state:force-disconnect', openedElsewhere(caller.user.id, place.clientSessionId))
  throw new Denied('active_identity_in_use')
}

/** A person with an account is in the room on one page, the newest one. What they were and are barred from stays. */
export function removeOtherPages(
  live: Live,
  state: RoomState,
  { room, caller, grant }: Entrant,
  { clientSessionId }: JoinPayload,
) {
  if (!caller) return
  const newPage = shortText(clientSessionId, 128)
  const pages = state.pages?.[caller.user.id]?.filter((page) => page !== newPage) ?? []
  state.pages = { ...state.pages, [caller.user.id]: [...pages, newPage].slice(-REMEMBERED_PAGES) }
  for (const place of room.places.values()) {
    if (place.person.accountUserId !== caller.user.id || place.clientSessionId === newPage) continue
    room.tellOne(place, 'meeting-state:force-disconnect', openedElsewhere(caller.user.id, newPage))
    // A copied tab takes over the very same place.
    if (place.person.participantId === grant.participantId) continue
    moveRole(state, place.person.participantId, grant.participantId)
    tellLists(room, state, grant.participantId)
    leaveRoom(live, room, place, 'joined_elsewhere')
  }
}
