import { mayBeNamesOfOne } from '@protocol/oxa/spokenNames'
import { readWebinarSettings } from '@/public/model/webinar/settingCopies'
import { sessionsIn } from '../../events/eventRecords'
import { needsRegistration } from '../../events/eventSettings'
import { type Company, companySince, extend } from '../clinic/currentVisit'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpected, type Participant } from '../rooms/participant'
import { runsRoom } from '../rooms/roles'
import { hasSaidGoodbye, type RoomState } from '../rooms/roomState'
import { BACK_WITHIN_MS } from '../session/eventProgress'
import { isOffAir, isOnAir } from '../session/kinds'
import { tellSession } from '../session/tellSession'
import type { Entrant } from './identifyEntrant'
import { isSamePerson, ownKeysOf, type PersonKey, personKeysOf } from './personKey'

/**
 * Hosts who stay in their room may see one guest after the other. A guest who comes while no other
 * one is there begins a talk. One who joins others, or comes back, is in theirs. What everybody
 * looks at, such as boards and polls, belongs to a talk.
 */
export type Talk = Company

export const isNameOfOne = (names: readonly string[], name: string): boolean =>
  names.some((one) => mayBeNamesOfOne(one, name))

/**
 * Whether a guest is the one who had this name at that time. Two people may use the same computer
 * one after the other, and their page has one id for both.
 */
export function isSameGuest({ person, cameAt = 0 }: Participant, name: string, at: number): boolean {
  const isRenamed = cameAt <= at && at < (person.nameUpdatedAt ?? 0)
  return isRenamed || mayBeNamesOfOne(person.name, name)
}

/**
 * Whether a guest is the one who is described. The same account or registration proves it. The same
 * browser does not without the name, because two guests may follow each other there.
 */
export function isOneGuest(
  { personKeys, names = [] }: Omit<Company, 'since'>,
  known: readonly PersonKey[],
  name: string,
): boolean {
  return (
    isSamePerson(personKeys, ownKeysOf(known)) ||
    (isSamePerson(personKeys, known) && isNameOfOne(names, name))
  )
}

/** A webinar is one talk, also after a call in the same session. */
export const isForAllWhoCome = ({ personKeys }: Talk) => personKeys.length === 0

/** Whether somebody is a host by their account, or a guest whom the host has made co-host. */
export const isHost = (state: RoomState, participant: Participant) =>
  participant.standing !== null || runsRoom(state, participant)

const isGuestThere = ({ state, participants }: LiveRoom) =>
  state !== null &&
  [...participants.values()].some((participant) => participant.socket !== null && !isHost(state, participant))

/**
 * Whether a newcomer joins others: guests, or the guest whom the host has made co-host of their
 * meeting.
 */
function isGoingOn(room: LiveRoom, { personKeys }: Talk): boolean {
  const present = [...room.participants.values()].filter(({ socket }) => socket !== null)
  const known = present.flatMap(({ person }) => room.state?.personKeys[person.participantId] ?? [])
  return isGuestThere(room) || (known.length > 0 && personKeys.every((key) => known.includes(key)))
}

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
  state.talks = [...talks, { since: nextMoment(live, state), personKeys: [], names: [] }]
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
  const present = new Set(Array.from(participants.values(), ({ socket, email }) => socket && email))
  const { co_host_emails } = readWebinarSettings(event)
  return needsRegistration(platform, event) || co_host_emails.some((address) => !present.has(address))
}

function tellNextTalk(live: LivePlatform, room: LiveRoom, state: RoomState, now: number) {
  // A show is recorded as a whole, whoever comes and goes.
  if (isOnAir(state)) return
  // Two or more hosts go on with their meeting when a guest leaves.
  const hosts = [...room.participants.values()].filter(
    (participant) => isHost(state, participant) && isExpected(participant, now),
  )
  const isTeam = new Set(hosts.map(({ personKey }) => personKey)).size > 1
  if (!isTeam || isForAbsentPeople(live, room, state)) beginNextTalk(live, room, state)
}

/**
 * Takes guests out of the last talk who have come for the next one, and only met its people. A talk
 * that they had alone with the hosts stays theirs.
 */
function withoutNext(talks: readonly Talk[], next: readonly PersonKey[]): readonly Talk[] {
  const talk = talks.at(-1)
  const others = talk?.personKeys.filter((key) => !next.includes(key)) ?? []
  return talk && others.length > 0 ? [...talks.slice(0, -1), { ...talk, personKeys: others }] : talks
}

interface Newcomer {
  name: string
  /** Whether an earlier id may be theirs, as `earlierSelves` says of a clinic's patients. */
  mayBe: (formerId: string) => boolean
}

/** People who open the link too early, and find others there, leave again within this time. */
const LOOK_MS = 3 * 60_000

/**
 * Whether a guest who finds only the hosts goes on with the last talk. They were in it, and have
 * not only looked in before its end. Or they are back on another device after theirs has died. Then
 * the full name must fit, because the next guest may have the same first name.
 */
function goesOn(
  { attendance, awayUntil, personKeys: known }: RoomState,
  talk: Talk,
  { personKeys, name, mayBe, now }: Newcomer & { personKeys: readonly PersonKey[]; now: number },
): boolean {
  const guests = Object.entries(attendance)
    .filter(([id, { isHostOf }]) => !isHostOf && isSamePerson(talk.personKeys, known[id]))
    .map(([id, { names, stays }]) => ({
      mayBeThem: mayBe(id),
      isThem: isOneGuest({ personKeys: known[id] ?? [], names }, personKeys, name),
      wasCalledSo: names.includes(name),
      wasCutOff: !hasSaidGoodbye({ awayUntil }, id),
      wasThereMs: stays.reduce((sum, { from, to = from }) => sum + to.at - from.at, 0),
      leftAt: stays.at(-1)?.to?.at ?? now,
    }))
  if (!isOneGuest(talk, personKeys, name)) {
    const isBackElsewhere = (one: (typeof guests)[number]) =>
      one.wasCalledSo && one.wasCutOff && one.leftAt > now - BACK_WITHIN_MS
    return name.includes(' ') && guests.some(isBackElsewhere)
  }
  const endedAt = Math.max(...guests.map(({ leftAt }) => leftAt))
  // They may have gone on at another device.
  const own = guests.filter(({ mayBeThem, isThem, wasCalledSo }) => mayBeThem && (isThem || wasCalledSo))
  return own.some(({ wasThereMs, leftAt }) => wasThereMs >= LOOK_MS || leftAt >= endedAt - LOOK_MS)
}

/** Notes in whose talk a guest is. Call it before the guest has a place. */
export function noteGuest(
  live: LivePlatform,
  { room, grant, standing }: Pick<Entrant, 'room' | 'grant' | 'standing'>,
  newcomer: Newcomer,
) {
  const { name } = newcomer
  const { state } = room
  // A clinic's visits follow each other by rules of their own.
  const isVisit = live.rooms.find(room.id)?.record.kind === 'visit'
  if (!state || isVisit || standing) return
  if (state.sessionType !== 'meeting') {
    noteAudience(live, room)
    return
  }
  const now = nextMoment(live, state)
  const personKeys = personKeysOf(grant)
  const { talks = [] } = state
  const talk = talks.at(-1)
  if (talk && (isGoingOn(room, talk) || goesOn(state, talk, { ...newcomer, personKeys, now }))) {
    state.talks = [...talks.slice(0, -1), extend(talk, personKeys, name)]
    return
  }
  if (talk) tellNextTalk(live, room, state, now)
  // The first guest also gets what was prepared.
  state.talks = [
    ...(talk && isOneGuest(talk, personKeys, name) ? withoutNext(talks, personKeys) : talks),
    { since: talk ? now : 0, personKeys, names: [name] },
  ]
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
 * The name under which somebody first came. Two people may share a browser. One who takes the
 * other's name later is still the one whom the hosts have let in.
 */
export function nameOnArrival({ attendance }: RoomState, participantId: string, name: string): string {
  const { names = [] } = attendance[participantId] ?? {}
  return (isNameOfOne(names, name) && names[0]) || name
}

/**
 * Whether somebody was in a talk. People who run the room by their account were in all of them. An
 * event's co-host was in those since it began, and a guest who was made co-host in those since they
 * came.
 */
export function isInTalk(room: LiveRoom, participantId: string, talk: Talk): boolean {
  const { state } = room
  const participant = room.participantOf(participantId)
  if (!state || isForAllWhoCome(talk) || (participant && isHostSince(state, participant, talk.since)))
    return true
  const since = Math.max(talk.since, state.meetingStartedAt)
  if (participant && runsRoom(state, participant) && since >= (participant.cameAt ?? 0)) return true
  const name = nameOnArrival(state, participantId, participant?.person.name ?? '')
  return isOneGuest(talk, state.personKeys[participantId] ?? [], name)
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
  const isAfterPatient = !!state?.talks && isForPatients()
  if (!state || (isOffAir(state) && !isWithGuest && !isAfterPatient)) return null
  return state.talks?.at(-1)?.since ?? 0
}

const isWatched = ({ state, audience }: LiveRoom) =>
  state?.sessionType !== 'meeting' || audience.present().length > 0

/** Includes guests who were made co-host: what was drawn with others before is not for them. */
const guestsIn = ({ participants }: LiveRoom) =>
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

/**
 * Makes a test for whether somebody was a guest of any talk, even if they are gone. It prepares the
 * keys once, because a session may have had thousands of guests.
 */
export function guestsOfTalks({ state }: LiveRoom): (participantId: string) => boolean {
  const keys = new Set(state?.talks?.flatMap(({ personKeys }) => personKeys))
  return (participantId) => state?.personKeys[participantId]?.some((key) => keys.has(key)) === true
}

/** Whether somebody was a guest of the hosts, who see another one by now. */
export function isOfFormerTalk(room: LiveRoom, participantId: string): boolean {
  const { talks = [], personKeys = {} } = room.state ?? {}
  const talk = talks.at(-1)
  if (!talk || isForAllWhoCome(talk)) return false
  return !isSamePerson(talk.personKeys, personKeys[participantId]) && guestsOfTalks(room)(participantId)
}

/**
 * Whether something was left by a guest who is there no more. `authorId` is an account's id or a participant's; at one
 * computer, two guests may have the same one.
 */
export function isOfFormerGuest({ state, participants }: LiveRoom, authorId: string, name: string): boolean {
  const { talks = [], personKeys: known = {} } = state ?? {}
  const personKeys = known[authorId] ?? personKeysOf({ participantId: authorId, accountUserId: authorId })
  const author = { since: 0, personKeys, names: [name] }
  const isAuthor = ({ socket, person }: Participant) =>
    socket !== null && isOneGuest(author, known[person.participantId] ?? [], person.name)
  return (
    talks.some((talk) => isSamePerson(talk.personKeys, personKeys)) &&
    ![...participants.values()].some(isAuthor)
  )
}

/** Whether hosts are among themselves, after one guest and before the next. */
export const isBetweenGuests = (room: LiveRoom): boolean => !!room.state?.talks?.length && !isGuestThere(room)

/** When the first talk after a time began. If there is none, when the present one did. */
export const nextCompanySince = (room: LiveRoom, time: number): number =>
  room.state?.talks?.find(({ since }) => since >= time)?.since ?? companySince(room)
