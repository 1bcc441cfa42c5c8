import { speakersIn } from '../../events/speakers/speakers'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { LivePlatform } from '../live'
import { registrationIdIn } from '../people/personKey'
import { attendanceOf, personAt } from '../people/recognise'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'

/** A meeting, or a webinar from its launch, that has ended. */
export interface EndedRun {
  roomId: string
  /** Its session's; runs of earlier versions may have several. */
  sessionIds: string[]
  startedAt: number
  endedAt: number
  /** The account that ended it; null when a guest did, or the room ran empty. */
  endedByUserId: string | null
  /** The participant who ended it, which is all that is known of a guest. */
  endedByParticipantId?: string | null
  /** Everybody who was there. */
  audience: number
  /** The hosts and speakers among them; missing in runs of earlier versions. */
  team?: number
  chatMessages: number
  /** Its hosts have seen one guest after the other: its length is no guest's. */
  hadSeveralTalks?: true
  /** How many of those guests came for each event or appointment. */
  guestsOf?: Record<string, number>
  /** With effects and raised hands; missing in runs of earlier versions. */
  reactions?: number
}

/** The person who pressed the button that ended a run. */
export interface Ender {
  userId: string | null
  participantId: string
}

export const RUNS = recordKind<EndedRun>('run', [['roomId', 'startedAt']])

/** The socket group of the exit pages that wait for the end of a run. */
export const watchersOf = (roomId: string, startedAt: number) => `recap:${roomId}:${startedAt}`

/** The starts of the runs that go on in a session: the webinar's first, when one is launched. */
export const listRunning = ({ webinarLaunchedAt, meetingStartedAt }: RoomState): number[] =>
  webinarLaunchedAt ? [webinarLaunchedAt, meetingStartedAt] : [meetingStartedAt]

/** Whether a running meeting has had guests before the present ones. A webinar is one for all who come. */
export const hasHadSeveralTalks = ({ meetingStartedAt, talkSince }: RoomState, startedAt: number): boolean =>
  startedAt === meetingStartedAt && !!talkSince

/**
 * Who is behind each id of a session. Somebody who watches is the one with the same account or
 * registration in the room.
 */
export function peopleOf(state: RoomState): Map<string, string> {
  const { identities, seats, owners } = state
  const registrations = new Map(
    Object.entries(seats).flatMap(([id, { heldBy = [] }]) => heldBy.map((holder) => [holder, id] as const)),
  )
  const proofOf = (id: string) => identities[id] ?? registrations.get(id)
  const inRoom = new Map(Object.entries(owners).map(([id, person]) => [proofOf(id), person]))
  const personOf = (id: string) => {
    const proof = proofOf(id)
    return personAt(state, id) || (proof && (inRoom.get(proof) ?? proof)) || id
  }
  return new Map(Object.keys(identities).map((id) => [id, personOf(id)]))
}

/** How many people run the session or speak in it: they belong to no audience. */
function countTeam(platform: Platform, state: RoomState): number {
  const { personKeys, eventId, formerEventId } = state
  const speakers = speakersIn(platform).list({ webinarId: eventId ?? formerEventId ?? '' })
  const isOfTeam = (id: string) =>
    attendanceOf(state, id)?.isHostOf !== undefined ||
    speakers.some((speaker) => speaker.id === registrationIdIn(personKeys[id]))
  return new Set([...peopleOf(state)].flatMap(([id, person]) => (isOfTeam(id) ? person : []))).size
}

function countGuestsByEvent({ attendance, talks = [] }: RoomState): Record<string, number> {
  const guests = Object.entries(attendance).filter(([, { isHostOf }]) => isHostOf === undefined)
  const cameFor = guests.flatMap(([person, { appointmentId }]) => {
    const ofTalks = talks.filter(({ people }) => people.includes(person)).map(({ eventId }) => eventId)
    return [...new Set(appointmentId ? [appointmentId] : ofTalks)]
  })
  const counts: Record<string, number> = {}
  for (const eventId of cameFor) if (eventId) counts[eventId] = (counts[eventId] ?? 0) + 1
  return counts
}

/** Stores the numbers of a run that ends now, and tells the pages that wait for them. */
export function finishRun(
  { platform }: LivePlatform,
  room: LiveRoom,
  startedAt: number,
  endedBy: Ender | null,
  endedAt = platform.clock.now(),
) {
  const { state } = room
  if (!state) return
  platform.records.of(RUNS).create({
    ownerId: room.ownerId,
    roomId: room.id,
    sessionIds: [state.sessionId],
    startedAt,
    endedAt,
    endedByUserId: endedBy?.userId ?? null,
    endedByParticipantId: endedBy?.participantId ?? null,
    audience: new Set(peopleOf(state).values()).size,
    team: countTeam(platform, state),
    chatMessages: state.messageCount,
    ...(hasHadSeveralTalks(state, startedAt) && {
      hadSeveralTalks: true,
      guestsOf: countGuestsByEvent(state),
    }),
    reactions: state.reactionTotals.total,
  })
  platform.sockets.to(watchersOf(room.id, startedAt)).emit('session-recap:ended', { runStartMs: startedAt })
}
