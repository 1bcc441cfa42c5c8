import type { JoinPayload } from '@protocol/room/events'
import { type EventRecord, sessionsIn } from '../../events/eventRecords'
import { titleOf } from '../../events/eventSettings'
import { findShowOfRoom } from '../../events/schedule/showOfRoom'
import type { LivePlatform } from '../live'
import type { Entrant } from '../people/identifyEntrant'
import type { Participant } from '../rooms/participant'
import { isAccountDemoted } from '../rooms/rights'
import type { RoomCaller } from '../socket/roomCaller'
import { askAgainForNext } from '../waiting-room/reviewWaitingRoom'
import { listHostsOf } from './claims'
import { eventTurnOf } from './eventTurn'
import { goOnWith } from './goOnWith'
import { holdEvent, takeSettings } from './holdEvent'
import { hasHadAudience, plannedKindOf } from './kinds'
import { EARLY_MS } from './nextEvent'
import { eventOf, mayHold, openRoomFor } from './openRoom'

/** A host brings an event into their room: by its link, or by starting it. */

/** Begins a session of its own for the event by whose link a host comes. The host has no place in it yet. */
function beginEvent(live: LivePlatform, entrant: Entrant, payload: JoinPayload, next: EventRecord) {
  const { room, grant } = entrant
  const isOwn = ({ person }: Participant) => person.accountUserId === grant.accountUserId
  const staying = listHostsOf(live, room, next).filter((participant) => !isOwn(participant))
  const { identities = {} } = room.state ?? {}
  const mayReturn = (id: string) => id === grant.participantId || mayHold(live, room, next, identities[id])
  goOnWith(live, room, { staying, mayReturn }, () => openRoomFor(live, entrant, payload))
}

/**
 * Lets a host begin the event for which they have come. After another event it gets a session of
 * its own, and hosts who are in the room come along. Guests in a call finish that first. If hosts
 * have been among themselves without an event, their session becomes this event's, with all that
 * they have prepared.
 */
export function bringEvent(live: LivePlatform, entrant: Entrant, payload: JoinPayload) {
  const { room, grant, standing } = entrant
  const { state } = room
  const event = payload.launchScheduledMeetingId
    ? sessionsIn(live.platform).get(eventOf(live, entrant, payload))
    : null
  if (!state || !event || !standing) return
  const { accountUserId } = grant
  if (standing === 'admin' && isAccountDemoted(state, accountUserId ?? '')) return
  const { eventId } = state
  const sessionType = plannedKindOf(live.platform, event.id) ?? state.sessionType
  if (event.id === eventId && (sessionType === state.sessionType || hasHadAudience(state))) return
  const turn = eventTurnOf(live, room, { accountUserId, standing }, event)
  if (turn === 'waits') return
  if (turn === 'begins') return beginEvent(live, entrant, payload, event)
  if (turn === 'takes over') state.sessionType = sessionType
  const record = live.rooms.find(room.id)?.record
  // In a clinic, the title may tell another patient whose appointment it is.
  const name = record?.kind === 'visit' ? record.name : titleOf(event)
  holdEvent(live, room, event, { host: null, name })
}

/** The show that a host starts who has only opened the room. */
function findMeantShow({ live, room, state, participant }: RoomCaller): EventRecord | null {
  const show =
    state.eventId || state.formerEventId ? null : findShowOfRoom(live.platform, room, { earlyMs: EARLY_MS })
  if (!show || show.startMs > live.platform.clock.now() + EARLY_MS) return null
  return mayHold(live, room, show.next, participant.person.accountUserId) ? show.next : null
}

/**
 * A host who starts a webinar means the one for which they have come, even if the room still holds
 * a colleague's meeting: its audience would go on waiting. The people of that meeting then watch.
 * The host's page has asked about that.
 */
export function bringLaunchedEvent(caller: RoomCaller) {
  const { live, room, state, participant } = caller
  const event = sessionsIn(live.platform).get(participant.cameFor ?? '') ?? findMeantShow(caller)
  const isShow = (id: string | null) => (plannedKindOf(live.platform, id) ?? 'meeting') !== 'meeting'
  if (!event || !isShow(event.id) || isShow(state.eventId)) return
  holdEvent(live, room, event, { host: participant, isStarted: true })
  takeSettings(caller)
  askAgainForNext(live, room)
}
