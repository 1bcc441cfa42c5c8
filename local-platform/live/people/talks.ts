import { readWebinarSettings } from '@/public/model/webinar/settingCopies'
import { sessionsIn } from '../../events/eventRecords'
import { needsRegistration } from '../../events/eventSettings'
import { findMeetingOfLink, type MeetingLink } from '../../events/schedule/showOfRoom'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { isDoorShut } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { isOffAir } from '../session/kinds'
import { tellSession } from '../session/tellSession'
import { type Company, newCompany, withPerson } from './companies'
import type { Entrant } from './identifyEntrant'
import { countsForNext, isConnected } from './presence'
import { personAt, type PersonId, wasCutOff } from './recognise'

/**
 * Hosts who stay in their room may see one guest after the other. A guest who comes while no other
 * one is there begins a talk. One who joins others, or comes back, is in theirs. What everybody
 * looks at, such as boards and polls, belongs to a talk.
 */
export type Talk = Company

/** A webinar is one talk, also after a call in the same session. */
export const isForAllWhoCome = ({ people }: Talk) => people.length === 0

/**
 * The guests who are with the hosts, by default also those who may be back in a moment. A guest goes on being one as
 * co-host, as in most calls of two, where they share their screen. Only a co-host who stays when others
 * of the talk have left, such as an interpreter, helps the hosts with the next guest.
 */
export function guestsWithHosts(
  { state, participants }: LiveRoom,
  isThere: (one: Participant) => boolean = () => true,
): Participant[] {
  if (!state) return []
  const present = [...participants.values()].filter((one) => one.standing === null && isThere(one))
  const known = present.map(({ person }) => personAt(state, person.participantId))
  const people = state.talks?.at(-1)?.people ?? []
  const areAllThere = people.every((person) => known.includes(person))
  return present.filter(
    (one, index) => !runsRoom(state, one) || (areAllThere && people.includes(known[index] ?? '')),
  )
}

const isGuestThere = (room: LiveRoom) => guestsWithHosts(room, isConnected).length > 0

/** Whether a newcomer joins others. */
const isGoingOn = (room: LiveRoom, talk: Talk): boolean =>
  isGuestThere(room) || (isForAllWhoCome(talk) && guestsIn(room).some(isConnected))

/** The present time, but later than the last message. */
export const nextMoment = ({ platform }: LivePlatform, { messages }: RoomState) =>
  Math.max(platform.clock.now(), (messages.at(-1)?.serverTs ?? 0) + 1)

/**
 * Begins anew what is made of a meeting, such as recordings and notes: it must not hold what was
 * said with earlier guests. Tell the pages by `tellSession`.
 */
export function beginNextTalk(live: LivePlatform, room: LiveRoom, state: RoomState) {
  live.nextTalkBegins.emit(room)
  state.talkSince = nextMoment(live, state)
}

/** Notes that an audience begins to come; returns whether there was a call with guests before. */
export function noteAudience(live: LivePlatform, room: LiveRoom): boolean {
  const { state } = room
  const { talks = [] } = state ?? {}
  const talk = talks.at(-1)
  if (!state || !talk || isForAllWhoCome(talk)) return false
  beginNextTalk(live, room, state)
  tellSession(room, state)
  state.talks = [...talks, newCompany(state, nextMoment(live, state), [])]
  return true
}

/**
 * Whether people who are absent get the recording and the notes of the room's event. The next guest
 * must not be in them.
 */
function isForAbsentPeople(
  { platform }: LivePlatform,
  { participants }: LiveRoom,
  { eventId }: RoomState,
): boolean {
  const event = eventId ? sessionsIn(platform).get(eventId) : null
  if (!event) return false
  const present = new Set([...participants.values()].filter(isConnected).map(({ email }) => email))
  const { co_host_emails } = readWebinarSettings(event)
  return needsRegistration(platform, event) || co_host_emails.some((address) => !present.has(address))
}

function tellNextTalk(live: LivePlatform, room: LiveRoom, state: RoomState) {
  // Two or more hosts go on with their meeting when a guest leaves.
  // A guest who was made co-host, as to share their screen, has gone with their talk.
  const now = live.platform.clock.now()
  const isOfTeam = (one: Participant) =>
    one.standing === null ? isConnected(one) && runsRoom(state, one) : countsForNext(one, now)
  const hosts = [...room.participants.values()].filter(isOfTeam)
  const isTeam = new Set(hosts.map(({ personKey }) => personKey)).size > 1
  if (!isTeam || isForAbsentPeople(live, room, state)) beginNextTalk(live, room, state)
}

/**
 * Takes a guest out of the last talk who has come for the next one, and only met its people. A talk
 * that they had alone with the hosts stays theirs.
 */
function withoutNext(talks: readonly Talk[], next: PersonId): readonly Talk[] {
  const talk = talks.at(-1)
  const others = talk?.people.filter((person) => person !== next) ?? []
  return talk && others.length > 0 ? [...talks.slice(0, -1), { ...talk, people: others }] : talks
}

/** Whoever only looks in has left again within this time: to try their devices, or because they are too early. */
export const LOOK_MS = 3 * 60_000

/** Whether somebody who has left was there for longer than a look, since a time. */
export function hasTakenPart({ attendance }: RoomState, person: PersonId, since = 0): boolean {
  const { stays = [] } = attendance[person] ?? {}
  const lengths = stays.map(({ from, to = from }) => Math.max(0, to.at - Math.max(from.at, since)))
  return lengths.reduce((sum, ms) => sum + ms, 0) >= LOOK_MS
}

/** Whether somebody is back at once, who has reloaded the page or lost the connection: they were there all the time. */
const isBackAtOnce = ({ state, participants }: LiveRoom, person: PersonId, now: number): boolean =>
  [...participants.values()].some(
    (one) => countsForNext(one, now) && state && personAt(state, one.person.participantId) === person,
  )

/**
 * Whether a guest who finds only the hosts goes on with the last talk. They were in it, and have not only looked in
 * while others went on. Or they are back on another device after theirs has died. Then the full name must fit, because
 * the next guest may have the same first name.
 */
function goesOn(room: LiveRoom, talk: Talk, { person, name }: Comer, now: number): boolean {
  const { state } = room
  if (!state) return false
  if (!talk.people.includes(person)) {
    const isBackElsewhere = (one: PersonId) =>
      state.attendance[one]?.names.includes(name) === true && wasCutOff(state, one, now)
    return name.includes(' ') && talk.people.some(isBackElsewhere)
  }
  if (isBackAtOnce(room, person, now)) return true
  const leftAt = (one: PersonId) => state.attendance[one]?.stays.at(-1)?.to?.at
  const ownEnd = leftAt(person) ?? now
  return hasTakenPart(state, person, talk.since) || talk.people.every((one) => (leftAt(one) ?? 0) <= ownEnd)
}

export interface Comer {
  /** As `recognise` says. */
  person: PersonId
  name: string
  link: MeetingLink
}

/** The planned meeting whose first guest comes now, after other people. */
function findNextMeeting({ platform }: LivePlatform, room: LiveRoom, { person, link }: Comer): string | null {
  const { state } = room
  if (!state?.talks) return null
  const isThere = isBackAtOnce(room, person, platform.clock.now())
  const meeting = isThere ? null : findMeetingOfLink(platform, room, link)
  return meeting && state.talks.every(({ eventId }) => eventId !== meeting.id) ? meeting.id : null
}

/** Notes in whose talk a guest is. Call it before the guest has a place. */
export function noteGuest(
  live: LivePlatform,
  { room, standing }: Pick<Entrant, 'room' | 'standing'>,
  comer: Comer,
) {
  const { person } = comer
  const { state } = room
  if (!state || standing) return
  if (state.sessionType !== 'meeting') {
    noteAudience(live, room)
    return
  }
  const now = nextMoment(live, state)
  const { talks = [] } = state
  const talk = talks.at(-1)
  const nextMeeting = findNextMeeting(live, room, comer)
  // Whoever walks in by an open door joins those who are there.
  const joinsOthers = talk && isGoingOn(room, talk) && !(nextMeeting && isDoorShut(state))
  if (joinsOthers || (talk && !nextMeeting && goesOn(room, talk, comer, now))) {
    state.talks = [...talks.slice(0, -1), withPerson(talk, person)]
    return
  }
  if (nextMeeting) beginNextTalk(live, room, state)
  else if (talk) tellNextTalk(live, room, state)
  // Somebody may stay from meeting to meeting, as a client's manager does who sees several candidates.
  const staying = guestsWithHosts(room, isConnected).map((guest) =>
    personAt(state, guest.person.participantId),
  )
  // The first guest also gets what was prepared.
  const company = newCompany(state, talk ? now : 0, [...new Set([person, ...staying])])
  state.talks = [...withoutNext(talks, person), nextMeeting ? { ...company, eventId: nextMeeting } : company]
}

/**
 * The guests who are there have met the people of another planned meeting, and theirs begins now. They were in the talk
 * before, too: on the boards, nobody can tell what is theirs.
 */
export function beginTalkOfThoseWhoStay(live: LivePlatform, room: LiveRoom, state: RoomState) {
  beginNextTalk(live, room, state)
  const people = guestsWithHosts(room).map(({ person }) => personAt(state, person.participantId))
  state.talks = [...(state.talks ?? []), newCompany(state, nextMoment(live, state), [...new Set(people)])]
}

/**
 * Whether somebody runs the room by their account, and may read all that was in it at that time. An
 * event's co-host may since the event began.
 */
export const isHostSince = (
  { eventSince = 0 }: RoomState,
  { standing, isOfEventOnly, isKeptFromVisits }: Participant,
  time: number,
): boolean => standing !== null && !isKeptFromVisits && (!isOfEventOnly || time >= eventSince)

/**
 * Whether somebody was in a talk. People who run the room by their account were in all of them. An
 * event's co-host was in those since it began, and a guest who was made co-host in those since they
 * came.
 */
function isInTalk(room: LiveRoom, participantId: string, talk: Talk): boolean {
  const { state } = room
  const participant = room.participantOf(participantId)
  if (!state || isForAllWhoCome(talk) || (participant && isHostSince(state, participant, talk.since)))
    return true
  const since = Math.max(talk.since, state.meetingStartedAt)
  if (participant && runsRoom(state, participant) && since >= (participant.cameAt ?? 0)) return true
  return talk.people.includes(personAt(state, participantId))
}

/** When the talk of an earlier time began. Null if that talk still goes on. */
export function formerTalkAt({ state }: LiveRoom, time: number): number | null {
  const { talks = [] } = state ?? {}
  const talk = talks.findLast(({ since }) => since <= time)
  return talk === talks.at(-1) ? null : (talk?.since ?? 0)
}

/**
 * When the talk began that goes on; null for hosts among themselves. What a doctor notes after a
 * patient has left is still about that one.
 */
export function talkNow({ state, participants, isForPatients }: LiveRoom): number | null {
  // What was done with a guest who is co-host by now is theirs, too.
  const isWithGuest = [...participants.values()].some(({ standing }) => standing === null)
  const hasSeenPatient = !!state?.talks && isForPatients()
  if (!state || (isOffAir(state) && !isWithGuest && !hasSeenPatient)) return null
  return state.talks?.at(-1)?.since ?? 0
}

const isWatched = ({ state, audience }: LiveRoom) =>
  state?.sessionType !== 'meeting' || audience.present().length > 0

/** Includes guests who were made co-host: what was drawn with others before is not for them. */
export const guestsIn = ({ participants }: LiveRoom) =>
  [...participants.values()].filter(({ standing }) => standing === null)

/** Whether hosts are among themselves, and no place is kept for a guest. */
export const areHostsAlone = (room: LiveRoom): boolean => !isWatched(room) && guestsIn(room).length === 0

/**
 * The talks that somebody who is there now has missed. What everybody looks at must not show what
 * was left in them. While hosts are alone these are all talks, because somebody else may come next.
 */
export function pastTalks(room: LiveRoom): Talk[] {
  const { talks = [] } = room.state ?? {}
  if (talks.length === 0) return []
  const guests = guestsIn(room)
  const current = guests.length > 0 ? talks.at(-1) : null
  const wereAllIn = (talk: Talk) =>
    !isWatched(room) &&
    !room.isForPatients() &&
    guests.length > 0 &&
    guests.every(({ person }) => isInTalk(room, person.participantId, talk))
  return talks.filter((talk) => talk !== current && !isForAllWhoCome(talk) && !wereAllIn(talk))
}

/** Everybody who was a guest of the hosts, and is there no more. */
export function formerGuests({ state, participants }: LiveRoom): ReadonlySet<PersonId> {
  const former = new Set(state?.talks?.flatMap(({ people }) => people))
  for (const one of participants.values())
    if (state && isConnected(one)) former.delete(personAt(state, one.person.participantId))
  return former
}

/** Whether the hosts' next guest has come since somebody was there last. */
export function isOfFormerTalk(room: LiveRoom, participantId: string): boolean {
  const { state } = room
  const { people = [] } = state?.talks?.at(-1) ?? {}
  const person = state ? personAt(state, participantId) : ''
  return people.length > 0 && !people.includes(person) && formerGuests(room).has(person)
}

/**
 * Whether the next guest has come while the place of this one is kept, whose connection is lost. The next one sees
 * nothing of them, so they hear and read nothing until they are back.
 */
export const isOutOfSight = (room: LiveRoom, participant: Participant): boolean =>
  !isConnected(participant) && isOfFormerTalk(room, participant.person.participantId)

/** Whether hosts are among themselves, after one guest and before the next. */
export const isBetweenGuests = (room: LiveRoom): boolean => !!room.state?.talks?.length && !isGuestThere(room)

/** Whether a doctor is alone in their personal room after a patient, whose place isn't kept either. */
export const isAfterPatient = (room: LiveRoom): boolean =>
  room.isForPatients() && isBetweenGuests(room) && areHostsAlone(room)
