import { listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import type { RewardActivity } from '@protocol/partners/rewards'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { USERS } from '../../accounts/users/users'
import { shareLinksIn } from '../../events/campaigns/campaignRecords'
import { isSessionOf, sessionsIn } from '../../events/eventRecords'
import { registrationsIn } from '../../events/registrations/registration'
import type { PlatformEvent } from '../../ground/events'
import { normalizeEmail } from '../../ground/http/fields'
import { oneOf } from '../../ground/storage/conditions'
import { recordKind, type Stored } from '../../ground/storage/records'
import { liveOf } from '../../live/live'
import { registrationIdIn } from '../../live/people/personKey'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { Standing } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { rewardActivity } from './grants'
import { planSummaries } from './rewardSummaries'

/**
 * People must be together this long to count as having met. This makes it slow to earn rewards with
 * fake meetings.
 */
const MEETING_MS = 5 * 60_000
/** A shorter absence doesn't count. Pages are reloaded and connections are lost. */
const SHORT_ABSENCE_MS = 60_000

/** From when to when somebody was there. */
type Visit = [from: number, to: number]

interface Session {
  roomId: string
  sessionId: string
}

const sessionIn = ({ roomId, sessionId }: PlatformEvent['data']): Session => ({
  roomId: textOf(roomId),
  sessionId: textOf(sessionId),
})

/** A participant of a running session. It is stored, so that nobody loses a reward by a restart. */
interface Presence extends Session {
  /** The most reliable of the `keys` below. */
  person: string
  /** All keys by which the room knows the person. */
  keys?: readonly string[]
  /** When they last came back. Missing if they came only once, when the record was created. */
  backAt?: number
  /** Absent while one of their pages is there. */
  leftAt?: number
  /** The visits before the last one. */
  earlierVisits?: readonly Visit[]
  /** Null for a guest. */
  userId: string | null
  standing: Standing
  inviterId: string | null
  /** The planned event that was held when they came. */
  eventId?: string | null
}

const PRESENCES = recordKind<Presence>('reward-presence', [['roomId', 'person']])

const lastVisitOf = ({ createdAt, backAt, leftAt }: Stored<Presence>, now: number): Visit => [
  backAt ?? Date.parse(createdAt),
  leftAt ?? now,
]

/** The changes when a person comes in, with their first page or another one. */
function comeBack(presence: Stored<Presence>, now: number): Partial<Presence> {
  const { leftAt = now, earlierVisits = [] } = presence
  if (now - leftAt < SHORT_ABSENCE_MS) return { leftAt: undefined }
  return { leftAt: undefined, backAt: now, earlierVisits: [...earlierVisits, lastVisitOf(presence, now)] }
}

/**
 * The person who brought a registrant of an event in this room: the holder of the share link, or
 * else its owner.
 */
function findInviter(
  platform: Platform,
  room: LiveRoom,
  participantId: string,
  email: string,
): string | null {
  const { id: roomId, ownerId, state } = room
  const registrations = registrationsIn(platform)
  const open = registrations.list({ ownerId, email }, { descending: true }).filter(({ webinarId }) => {
    const session = sessionsIn(platform).get(webinarId)
    return session && !session.endedAt && isSessionOf(platform, session, roomId)
  })
  const registration =
    registrations.get(registrationIdIn(state?.personKeys[participantId]) ?? '') ??
    open.find(({ webinarId }) => webinarId === state?.eventId) ??
    open[0]
  if (!registration) return null
  const { eventId, attributionToken: token } = registration
  const link = eventId && token ? shareLinksIn(platform).find({ eventId, token, status: 'active' }) : null
  const holder = link && platform.records.of(USERS).find({ email: normalizeEmail(link.holderEmail) })
  return holder && hasProvedAddress(holder) ? holder.id : ownerId
}

function noteArrival(platform: Platform, session: Session, participantId: string) {
  const { roomId } = session
  const room = liveOf(platform).rooms.byId(roomId)
  const participant = room?.anyParticipantOf(participantId)
  if (!room || !participant) return
  const { standing, personKey: person } = participant
  const userId = participant.person.accountUserId ?? null
  const presences = platform.records.of(PRESENCES)
  const known = presences.find({ ...session, person })
  const keys = [
    ...new Set([person, ...(known?.keys ?? []), ...(room.state?.personKeys[participantId] ?? [])]),
  ]
  if (known) {
    const visits = comeBack(known, platform.clock.now())
    presences.update(known.id, { keys, userId: userId ?? known.userId, standing, ...visits })
    return
  }
  const email = normalizeEmail(participant.email ?? '')
  const inviterId = email && !standing ? findInviter(platform, room, participantId, email) : null
  const eventId = room.state?.eventId
  presences.create({ ...session, person, keys, ownerId: room.ownerId, userId, standing, inviterId, eventId })
}

function noteDeparture(platform: Platform, session: Session, participantId: string) {
  const room = liveOf(platform).rooms.byId(session.roomId)
  const [person] = room?.state?.personKeys[participantId] ?? []
  if (!room || !person) return
  const others = [
    ...room.participants.values(),
    ...Array.from(room.audience.seats.values(), ({ participant }) => participant),
  ]
  const presences = platform.records.of(PRESENCES)
  const known = presences.find({ ...session, person })
  if (known && !others.some(({ personKey }) => personKey === person))
    presences.update(known.id, { leftAt: platform.clock.now() })
}

interface Person extends Pick<Presence, 'userId' | 'standing' | 'inviterId'> {
  visits: readonly Visit[]
}

/** Sorts visits and merges overlapping ones, which come from two devices of one person. */
function joinVisits(visits: readonly Visit[]): Visit[] {
  const joined: Visit[] = []
  for (const [from, to] of visits.toSorted(([one], [other]) => one - other)) {
    const last = joined.at(-1)
    if (last && from <= last[1]) last[1] = Math.max(last[1], to)
    else joined.push([from, to])
  }
  return joined
}

/**
 * The people of a session. Participants who share an account, a registration or a device count as
 * one person.
 */
function listPeople(presences: readonly Stored<Presence>[], endedAt: number): Person[] {
  const byKey = new Map<string, Stored<Presence>[]>()
  const keysOf = ({ keys, person }: Presence) => keys ?? [person]
  for (const presence of presences) {
    const known = new Set(keysOf(presence).map((key) => byKey.get(key) ?? []))
    const [one = [], ...same] = [...known].toSorted((first, second) => second.length - first.length)
    for (const each of [...same.flat(), presence]) {
      one.push(each)
      for (const key of keysOf(each)) byKey.set(key, one)
    }
  }
  return Array.from(new Set(byKey.values()), (one) => ({
    userId: one.find(({ userId }) => userId)?.userId ?? null,
    standing:
      one.find(({ standing }) => standing === 'owner')?.standing ??
      one.find(({ standing }) => standing)?.standing ??
      null,
    inviterId: one.find(({ inviterId }) => inviterId)?.inviterId ?? null,
    visits: joinVisits(
      one.flatMap((presence) => [...(presence.earlierVisits ?? []), lastVisitOf(presence, endedAt)]),
    ),
  }))
}

const staySum = ({ visits }: Person) => visits.reduce((sum, [from, to]) => sum + to - from, 0)

function haveMet(one: Person, other: Person): boolean {
  if (one === other) return false
  let together = 0
  for (const [from, to] of one.visits)
    for (const [otherFrom, otherTo] of other.visits)
      together += Math.max(0, Math.min(to, otherTo) - Math.max(from, otherFrom))
  return together >= MEETING_MS
}

/**
 * The people who met somebody. Those who stayed longest are compared first: with thousands of
 * people, nearly everybody has met them.
 */
function listThoseWhoMet(everybody: readonly Person[]): Person[] {
  const byStay = everybody
    .map((person) => ({ person, stayed: staySum(person) }))
    .filter(({ stayed }) => stayed >= MEETING_MS)
    .toSorted((one, other) => other.stayed - one.stayed)
    .map(({ person }) => person)
  const met = new Set(byStay.filter((one) => byStay.some((other) => haveMet(one, other))))
  return everybody.filter((one) => met.has(one))
}

/**
 * The people whom mailed invitations have brought. All invitations contain the same link, and most
 * guests have no account. So each invitation counts for one guest without a registration.
 */
function findInvited(platform: Platform, eventId: string, people: readonly Person[]): Person[] {
  const event = sessionsIn(platform).get(eventId)
  const missed = new Set(listOf(event?.undeliveredTo))
  const reached = listOf(event?.invitees).filter((invitee) => !missed.has(recordOf(invitee).email))
  return people.filter(({ standing, inviterId }) => !standing && !inviterId).slice(0, reached.length)
}

function rewardSession(platform: Platform, { roomId, sessionId }: Session, endedAt: number) {
  const { records } = platform
  // The room may already hold its next session. Records of earlier versions have no session id and
  // belong to this one.
  const ofSession = { roomId, sessionId: oneOf([sessionId, null]) }
  const presences = records.of(PRESENCES).list(ofSession)
  const everybody = listPeople(presences, endedAt)
  const { eventId = null, ownerId = null } = presences.findLast((presence) => presence.eventId) ?? {}
  records.of(PRESENCES).removeWhere(ofSession)
  const people = listThoseWhoMet(everybody)
  const host = people.find(({ standing }) => standing === 'owner') ?? people.find(({ standing }) => standing)
  const invited = new Set(eventId ? findInvited(platform, eventId, people) : [])
  const isUser = (id: string | null): id is string => id !== null && records.of(USERS).get(id) !== null
  const reward = (userId: string, activity: RewardActivity) => {
    if (rewardActivity(platform, userId, activity, sessionId)) planSummaries(platform, userId)
  }
  for (const person of people) {
    const { userId } = person
    const inviterId = invited.has(person) ? ownerId : person.inviterId
    if (isUser(userId)) reward(userId, person === host ? 'host' : 'attend')
    if (isUser(inviterId) && inviterId !== userId) reward(inviterId, 'invite')
  }
}

/**
 * Rewards the host, the attendees and the people who invited them when a session ends in which
 * people have met.
 */
export function rewardSessions(platform: Platform) {
  const { events, clock } = platform
  events.on('participant.joined', ({ data }) =>
    noteArrival(platform, sessionIn(data), textOf(data.participantId)),
  )
  events.on('participant.left', ({ data }) =>
    noteDeparture(platform, sessionIn(data), textOf(data.participantId)),
  )
  events.follow('room.ended', 'session-rewards', ({ data }) =>
    rewardSession(platform, sessionIn(data), numberOf(data.lastSeenAt, clock.now())),
  )
}
