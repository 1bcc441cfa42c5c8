import type { Socket } from 'socket.io'
import type { ForceDisconnect, JoinPayload } from '@protocol/room/events'
import type { LivePlatform } from '../live'
import { setEntry } from '../rooms/entries'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import { shortText } from '../socket/roomCaller'
import { tellLists } from './carryDecisions'
import type { Entrant } from './identifyEntrant'
import { leaveRoom } from './leaveRoom'
import { moveRole } from './moveRole'
import { pagesOf, personAt, type PersonId } from './recognise'

const REMEMBERED_PAGES = 20

const openedElsewhere = (userId: string, clientSessionId: string): ForceDisconnect => ({
  reason: 'joined-from-another-device',
  userId,
  clientSessionId,
})

/** The front desk of a clinic may be signed in at several tablets, each with a patient of its own. */
const isOfAnotherPatient = ({ state, isForPatients }: LiveRoom, { person }: Participant, comer: PersonId) =>
  state !== null && isForPatients() && personAt(state, person.participantId) !== comer

/**
 * Refuses a page that comes back by itself, for example when its device wakes up, if its person has
 * continued on another page. To go on here, they reload it.
 */
export function needNewestPage(
  socket: Socket,
  { room, caller, grant }: Pick<Entrant, 'room' | 'caller' | 'grant'>,
  { clientSessionId }: JoinPayload,
) {
  const { state } = room
  if (!caller || !state) return
  const pages = state.pages[caller.user.id] ?? []
  const since = pages.indexOf(shortText(clientSessionId, 128))
  const newer = since < 0 ? [] : pages.slice(since + 1)
  const participant = [...room.participants.values()].find(
    (one) =>
      one.socket &&
      newer.includes(one.clientSessionId) &&
      !isOfAnotherPatient(room, one, personAt(state, grant.participantId)),
  )
  if (!participant) return
  socket.emit('meeting-state:force-disconnect', openedElsewhere(caller.user.id, participant.clientSessionId))
  throw new Denied('active_identity_in_use')
}

/**
 * A person with an account is in the room on one page, the newest one. What they were and are barred
 * from stays.
 */
export function removeOtherPages(
  live: LivePlatform,
  state: RoomState,
  { room, caller, grant }: Entrant,
  { clientSessionId }: JoinPayload,
  newcomer: PersonId,
) {
  if (!caller) return
  const newPage = shortText(clientSessionId, 128)
  const pages = state.pages[caller.user.id]?.filter((page) => page !== newPage) ?? []
  setEntry(state.pages, caller.user.id, [...pages, newPage].slice(-REMEMBERED_PAGES))
  for (const participant of room.participants.values()) {
    const isOfAccount = state.identities[participant.person.participantId] === caller.user.id
    if (!isOfAccount || participant.clientSessionId === newPage) continue
    if (isOfAnotherPatient(room, participant, newcomer)) continue
    room.tellOne(participant, 'meeting-state:force-disconnect', openedElsewhere(caller.user.id, newPage))
    // A copied tab takes over the very same place.
    if (participant.person.participantId === grant.participantId) continue
    moveRole(state, participant.person.participantId, grant.participantId)
    tellLists(room, state, grant.participantId)
    leaveRoom(live, room, participant, 'joined_elsewhere')
  }
}

/** A guest who has closed their tab and is back in a new one is seen once, and not also where their place was kept. */
export function removeClosedPages(
  live: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  participantId: string,
) {
  for (const id of pagesOf(state, participantId)) {
    const former = room.participantOf(id)
    if (former?.isPageClosed && !former.socket && !runsRoom(state, former))
      leaveRoom(live, room, former, 'joined_elsewhere')
  }
}
