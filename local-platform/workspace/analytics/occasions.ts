import { textOf } from '@protocol/fields'
import { normalizeSessionTypeKey } from '@protocol/roles'
import { toInstant } from '@/public/model/eventFields'
import { USERS } from '../../accounts/users/users'
import { type EventRecord, readFirstText, readFirst, sessionsIn } from '../../events/eventRecords'
import { countTeam, countWebinarStats, teamEmailsOf } from '../../events/registrants/webinarStats'
import { isOfLatestMeeting, listEarlierAttendance } from '../../events/registrations/attendance'
import { inPieces, listInPieces, letOthersWork } from '../../ground/inPieces'
import { within } from '../../ground/storage/conditions'
import { QUESTIONS } from '../../live/questions/questions'
import type { Platform } from '../../platform'
import { countPeople, SAVED_SESSIONS, type StoredSession } from '../history/savedSessions'
import { RECORDINGS, type StoredRecording } from '../recordings/recordingRecords'
import { ROOMS } from '../rooms/roomRecord'

/**
 * A scheduled session or an unscheduled meeting, with its figures. All of them count for the time
 * of its start.
 */
export interface Occasion {
  title: string
  mode: string
  hostId: string
  startMs: number
  attendees: number
  /**
   * `of` is the number of attendees whose activity is known, `count` those of them who asked, wrote
   * or reacted.
   */
  engaged: { count: number; of: number }
  recordings: number
  replayViews: number
  /**
   * The visitors of an event's page, and what its registrants did later. People who came without a
   * registration don't count here.
   */
  funnel: { landingVisits: number; registered: number; attendedLive: number; watchedReplay: number }
  /**
   * Only registrants' time is measured: its total, the number of people, and how many were there at
   * each step.
   */
  watch: { seconds: number; people: number; curve: number[] }
}

/** Other requests have to wait while this many are counted. */
const MAX_AT_ONCE = 50

const NOT_WATCHED = { seconds: 0, people: 0, curve: [] }
const NOBODY_REGISTERED = { landingVisits: 0, registered: 0, attendedLive: 0, watchedReplay: 0 }

const modeOf = (type: unknown) => normalizeSessionTypeKey(textOf(type)) || 'meeting'

const hostOf = (event: EventRecord) => readFirstText(event, 'created_by') || (event.ownerId ?? '')

const countGuests = (session: StoredSession, team: number) => Math.max(0, countPeople(session) - team)

/** Who doesn't count as a guest: the first person, who started the meeting, and an event's team. */
function listTeam(platform: Platform, { participants, startedAt }: StoredSession, event: EventRecord | null) {
  const emails = event ? teamEmailsOf(platform, event, startedAt) : []
  return participants.filter(({ email }, index) => index === 0 || emails.includes(email))
}

const countViews = (recordings: readonly StoredRecording[]) =>
  recordings.reduce((sum, { viewCount }) => sum + viewCount, 0)

/** An unscheduled meeting, or an earlier one of a series. */
function ofMeeting(platform: Platform, meeting: StoredSession, recordings: StoredRecording[]): Occasion {
  const { records } = platform
  const { ownerId, roomId, eventId, startedAt, participants } = meeting
  const starter = records.of(USERS).find({ email: participants[0]?.email ?? '' })
  const questions = records.of(QUESTIONS).list({ roomId, sessionStartedAt: startedAt })
  const engaged = new Set([
    ...questions.map((one) => one.askerParticipantId ?? one.askerName),
    ...participants.filter((one) => one.tookPart).map(({ uid }) => uid),
  ])
  const event = eventId ? sessionsIn(platform).get(eventId) : null
  const team = listTeam(platform, meeting, event)
  for (const { uid } of team) engaged.delete(uid)
  const guestsKnown = participants.length - team.length
  const came = event
    ? listEarlierAttendance(platform, event.id, meeting).filter((one) => one.attendedLive)
    : []
  const seconds = came.reduce((sum, { totalDurationSeconds = 0 }) => sum + totalDurationSeconds, 0)
  return {
    recordings: recordings.length,
    replayViews: countViews(recordings),
    title: meeting.name,
    mode: modeOf(event ? readFirst(event, 'session_type') : records.of(ROOMS).get(roomId)?.sessionType),
    hostId: event ? hostOf(event) : (starter?.id ?? ownerId ?? ''),
    startMs: startedAt,
    attendees: countGuests(meeting, team.length),
    engaged: { count: Math.min(engaged.size, guestsKnown), of: guestsKnown },
    funnel: NOBODY_REGISTERED,
    watch: seconds > 0 ? { seconds, people: came.length, curve: [] } : NOT_WATCHED,
  }
}

async function ofEvent(
  platform: Platform,
  event: EventRecord,
  held: StoredSession[],
  recordings: StoredRecording[],
) {
  const stats = await countWebinarStats(platform, event)
  const { pageVisitors, registered, attendedLive, replayViewers } = stats.conversionFunnel
  const startMs = toInstant(readFirst(event, 'started_at', 'scheduled_start')) ?? Date.parse(event.createdAt)
  const { engagementRate, totalAttendees, retentionCurve } = stats
  const seconds = stats.totalWatchSeconds ?? 0
  const running = held.filter(({ hasEnded }) => !hasEnded)
  return {
    title: readFirstText(event, 'title', 'name'),
    mode: modeOf(readFirst(event, 'session_type')),
    hostId: hostOf(event),
    // Visits and registrations of a future event count for today.
    startMs: Math.min(startMs, platform.clock.now()),
    attendees: Math.max(
      totalAttendees,
      ...running.map((one) => countGuests(one, countTeam(platform, event))),
    ),
    engaged:
      engagementRate === null
        ? { count: 0, of: 0 }
        : { count: Math.round((engagementRate * totalAttendees) / 100), of: totalAttendees },
    recordings: recordings.length,
    replayViews: stats.replayViews,
    funnel: { landingVisits: pageVisitors, registered, attendedLive, watchedReplay: replayViewers },
    watch: seconds > 0 ? { seconds, people: attendedLive, curve: retentionCurve.values } : NOT_WATCHED,
  } satisfies Occasion
}

function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string) {
  const groups = new Map<string, Item[]>()
  for (const item of items) {
    const group = groups.get(keyOf(item))
    if (group) group.push(item)
    else groups.set(keyOf(item), [item])
  }
  return (key: string) => groups.get(key) ?? []
}

/**
 * Everything that took place in a workspace since this time, and its scheduled sessions. This may
 * be a year of a clinic's appointments.
 */
export async function listOccasions(
  platform: Platform,
  ownerId: string,
  sinceMs: number,
): Promise<Occasion[]> {
  const { records } = platform
  const since = within({ from: new Date(sinceMs).toISOString() })
  const scheduled = await listInPieces(sessionsIn(platform), { ownerId, scheduledStart: since })
  // Events that were cancelled before they began are left out, because nobody could come.
  const events = scheduled.filter(
    (event) => readFirstText(event, 'status') !== 'cancelled' || readFirstText(event, 'started_at') !== '',
  )
  const eventsById = new Map(events.map((event) => [event.id, event]))
  const held = { ownerId, isSaved: true, startedAt: within({ from: sinceMs }) }
  const meetings = await listInPieces(records.of(SAVED_SESSIONS), held)
  const keyOf = ({ eventId, sessionId, startedAt }: StoredSession | StoredRecording) => {
    const event = eventsById.get(eventId ?? '')
    return event && isOfLatestMeeting(event, new Date(startedAt).getTime()) ? event.id : sessionId
  }
  const heldFor = groupBy(meetings, keyOf)
  const recordingsOf = groupBy(
    await listInPieces(records.of(RECORDINGS), {
      ownerId,
      startedAt: since,
      status: 'completed',
      recordingType: null,
    }),
    keyOf,
  )
  const unplanned = meetings.filter((meeting) => keyOf(meeting) === meeting.sessionId)
  const planned: Occasion[] = []
  for (const [count, event] of events.entries()) {
    if (count % MAX_AT_ONCE === 0) await letOthersWork()
    planned.push(await ofEvent(platform, event, heldFor(event.id), recordingsOf(event.id)))
  }
  return [
    ...planned,
    ...(await inPieces(unplanned, MAX_AT_ONCE, (some) =>
      some.map((meeting) => ofMeeting(platform, meeting, recordingsOf(meeting.sessionId))),
    )),
  ]
}
