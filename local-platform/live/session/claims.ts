import { type EventRecord, readFirstText, sessionsIn } from '../../events/eventRecords'
import { nextStartOf, readSchedule } from '../../events/eventSettings'
import { eventOfGuest, findShowOfRoom } from '../../events/schedule/showOfRoom'
import type { LivePlatform } from '../live'
import { isConnected } from '../people/presence'
import { guestsWithHosts } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { runsRoom } from '../rooms/roles'
import { type EventTurn, eventTurnOf } from './eventTurn'
import { hasHadAudience, isOnAir, plannedKindOf } from './kinds'
import { mayHold } from './openRoom'

/** Which event may be the next one of a room, and which of the hosts who are there would hold it. */
export interface Claim {
  next: EventRecord
  participant: Participant
  startMs: number
}

/** The hosts who are in the room and may hold an event: they go on with it, and whoever helps them. */
export function listHostsOf(live: LivePlatform, room: LiveRoom, next: EventRecord): Participant[] {
  const guests = guestsWithHosts(room)
  return [...room.participants.values()].filter(
    (participant) =>
      isConnected(participant) &&
      !guests.includes(participant) &&
      (!participant.standing || mayHold(live, room, next, participant.person.accountUserId)),
  )
}

/** Whose turn it is, for a host who is there already and opens no link. */
export function turnOfClaim(
  live: LivePlatform,
  room: LiveRoom,
  { next, participant }: Omit<Claim, 'startMs'>,
  { isAsked = false } = {},
): EventTurn {
  const { person, standing } = participant
  const host = { accountUserId: person.accountUserId, standing, isWaiting: true, isAsked }
  return eventTurnOf(live, room, host, next)
}

/**
 * Joined: a webinar or live stream has come into a call with guests, who may finish it first. Until
 * they have, the session is a meeting: nothing starts a stream, and the audience waits.
 */
export function listJoined(live: LivePlatform, room: LiveRoom): Claim[] {
  const { state } = room
  const held = sessionsIn(live.platform).get(state?.eventId ?? '')
  const isShow = (plannedKindOf(live.platform, held?.id ?? null) ?? 'meeting') !== 'meeting'
  if (!state || !held || !isShow || state.sessionType !== 'meeting' || hasHadAudience(state)) return []
  return listHostsOf(live, room, held).map((participant) => ({ participant, next: held, startMs: 0 }))
}

/** Awaited: a host has come for an event while another one was held. */
export function listAwaited({ platform }: LivePlatform, { state, participants }: LiveRoom): Claim[] {
  if (!state) return []
  return [...participants.values()].flatMap((participant) => {
    const next = sessionsIn(platform).get(participant.cameFor ?? '')
    // A series is stored as completed after each of its meetings, and goes on.
    const ends = next && readSchedule(next).series.recurringEvent ? ['cancelled'] : ['cancelled', 'completed']
    const isOver = !next || ends.includes(readFirstText(next, 'status'))
    // A host who was made a guest meanwhile begins nothing.
    if (isOver || next.id === state.eventId || !isConnected(participant) || !runsRoom(state, participant))
      return []
    return [{ participant, next, startMs: nextStartOf(next, platform.clock.now()) ?? 0 }]
  })
}

/**
 * Planned: a webinar or live stream is planned in a room that hosts have only opened, or in which
 * they have stayed after another event. It does not begin while they are with a guest, unless all
 * guests are early for it. A class begins even if only some are, because they would miss it.
 */
export function listPlanned(live: LivePlatform, room: LiveRoom, { mayLackPeople = false } = {}): Claim[] {
  const { platform } = live
  const { state } = room
  if (!state) return []
  const earlier = [state.eventId, state.formerEventId].flatMap((id) => id || [])
  const participants = [...room.participants.values()]
  const eventOf = ({ person }: Participant) => eventOfGuest(platform, room, person.participantId)
  // Speakers who have stayed after a live stream must not keep the next audience waiting. Nor must
  // people who watch a stream without an event.
  const isOfFormer = (participant: Participant) =>
    state.sessionType !== 'meeting' &&
    (state.eventId === null ? isOnAir(state) : eventOf(participant) === state.eventId)
  const guests = participants.filter((participant) => !participant.standing && !isOfFormer(participant))
  const meant = new Set(guests.flatMap((guest) => eventOf(guest) ?? []))
  const [ofGuests = null] = meant
  if (meant.size > 1 || (ofGuests && state.eventId)) return []
  const show = findShowOfRoom(platform, room, { ofGuests, earlier, mayLackPeople })
  if (!show) return []
  const holdsIt = ({ person }: Participant) => mayHold(live, room, show.next, person.accountUserId)
  // The event's invited co-hosts have no standing in the room until it is held.
  const isAmongThem = guests.every((guest) => eventOf(guest) !== null || holdsIt(guest))
  const isClass = ofGuests !== null && plannedKindOf(platform, show.next.id) === 'meeting'
  if (!isAmongThem && !isClass) return []
  return participants
    .filter((participant) => isConnected(participant) && runsRoom(state, participant) && holdsIt(participant))
    .map((participant) => ({ participant, ...show }))
}
