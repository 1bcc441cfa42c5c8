import { type AnyRecord, listOf, recordOf, textOf } from '@protocol/fields'
import { toInstant } from '@/public/model/eventFields'
import { noneOf, oneOf, within } from '../../ground/storage/conditions'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { type EventRecord, readFirst, readFirstText, sessionsIn } from '../eventRecords'
import { readSchedule } from '../eventSettings'
import {
  type Attendance,
  hadSeat,
  hasSeat,
  type Registration,
  registrationsIn,
  STATUSES_WITHOUT_SEAT,
} from './registration'
import { raiseVersion } from './seats'

type Decision = Pick<Registration, 'status' | 'manualStatusOverride' | 'lastStatusReason'>

/** How a registrant of a series attended one of its earlier meetings. */
interface EarlierAttendance extends Attendance {
  webinarId: string
  registrationId: string
  /** Missing in records of earlier versions. */
  meetingStartedAt?: string
  meetingEndedAt: string
  /** What the registration said of the person after that meeting. */
  decision?: Decision
}

/** A time in which a session was held. Without an end, it still runs. */
interface SessionRun {
  /** Where: its host may have moved the session since. */
  roomId: string
  startedAt: string
  endedAt?: string
}

const EARLIER = recordKind<EarlierAttendance>('earlier-attendance', [
  ['webinarId', 'meetingEndedAt'],
  'registrationId',
])

const ATTENDANCE_FIELDS = [
  'attendedLive',
  'isNoShow',
  'firstJoinedAt',
  'lastJoinedAt',
  'lastLeftAt',
  'totalDurationSeconds',
  'rejoinCount',
  'askedQuestion',
  'tookPart',
] as const satisfies (keyof Attendance)[]

const attendanceOf = (one: Attendance): Partial<Attendance> =>
  Object.fromEntries(ATTENDANCE_FIELDS.map((name) => [name, one[name]]))

/** The attendance of somebody who hasn't been there. */
export const NO_ATTENDANCE = attendanceOf({})

const UNDECIDED = {
  status: 'registered',
  manualStatusOverride: undefined,
  lastStatusReason: undefined,
} satisfies Decision

/** The state of a session whose next date hasn't been held: what was held before is stored with `closeMeeting`. */
export const NOT_HELD_YET = {
  status: 'scheduled',
  currentStatus: 'scheduled',
  startedAt: null,
  endedAt: null,
  earlierRuns: [],
  beforeStart: undefined,
} as const

const CHANGED_BY_START = [
  'status',
  'currentStatus',
  'startedAt',
  'startedInRoomId',
  'startedFor',
  'endedAt',
  'runStarts',
  'earlierRuns',
  'earlierEndedAt',
  'replayKeptSince',
]

/** How a session stands before it starts, for `takeBackMeeting`. */
export const stateBeforeStart = (session: EventRecord): AnyRecord =>
  Object.fromEntries(CHANGED_BY_START.map((name) => [name, session[name] ?? null]))

/** A longer break than this begins a new meeting of a series. */
const LONGEST_BREAK_MS = 6 * 3_600_000

/** Whether a session that runs goes on with what was held before: after a break, or in another room. */
export function isSameMeeting({ startedAt, earlierRuns, beforeStart }: EventRecord): boolean {
  const endedAt = toInstant(recordOf(beforeStart).endedAt)
  const isAfterBreak = endedAt === null || Date.parse(textOf(startedAt)) - endedAt < LONGEST_BREAK_MS
  return listOf(earlierRuns).length > 0 && isAfterBreak
}

const isSeries = (session: EventRecord) => readSchedule(session).series.recurringEvent

/** Before the next meeting of a series begins, stores who attended the last one. */
export function openNextMeeting(platform: Platform, session: EventRecord) {
  const endedAt = toInstant(readFirst(session, 'ended_at'))
  const isNew = endedAt !== null && platform.clock.now() - endedAt >= LONGEST_BREAK_MS
  if (isNew && isSeries(session)) closeMeeting(platform, session)
}

/** Stores who attended the last meeting. From then on, registrations tell the attendance of the next one. */
export function closeMeeting(platform: Platform, session: EventRecord) {
  const meetingEndedAt = readFirstText(session, 'ended_at')
  if (!meetingEndedAt || meetingEndedAt === session.earlierEndedAt) return
  const { id: webinarId, ownerId } = session
  const earlier = platform.records.of(EARLIER)
  const meetingStartedAt = listRuns(session)[0]?.startedAt
  const registrations = registrationsIn(platform)
  platform.records.transaction(() => {
    for (const registration of registrations.list({ webinarId }).filter(hadSeat)) {
      // This person registered after that meeting, so they didn't miss it.
      if (registration.isNoShow === undefined && !registration.firstJoinedAt) continue
      const { id: registrationId, status, manualStatusOverride, lastStatusReason } = registration
      earlier.create({
        ...attendanceOf(registration),
        ownerId,
        webinarId,
        registrationId,
        meetingStartedAt,
        meetingEndedAt,
        decision: hasSeat(registration) ? { status, manualStatusOverride, lastStatusReason } : undefined,
      })
      registrations.update(registrationId, { ...NO_ATTENDANCE, ...(hasSeat(registration) && UNDECIDED) })
    }
    raiseVersion(platform, { webinarId, ownerId }, 'attendance')
    sessionsIn(platform).update(webinarId, { earlierEndedAt: meetingEndedAt })
  })
}

/**
 * Undoes the start of a session in which nothing was held. If that had begun another meeting, the one before is the
 * latest again, with its attendance.
 */
export function takeBackMeeting(platform: Platform, session: EventRecord) {
  const { id: webinarId, ownerId, beforeStart } = session
  const before = recordOf(beforeStart ?? NOT_HELD_YET)
  const meetingEndedAt = textOf(session.earlierEndedAt)
  const hasBegunAnother = beforeStart !== undefined && textOf(before.earlierEndedAt) !== meetingEndedAt
  // Its host may have ended it from the console.
  const status = before.status === 'completed' ? before.status : session.status
  const changes = { ...before, status, heldInRoomId: undefined, beforeStart: undefined }
  platform.records.transaction(() => {
    sessionsIn(platform).update(webinarId, changes)
    if (!hasBegunAnother) return
    const registrations = registrationsIn(platform)
    for (const one of registrations.list({ webinarId, attendedLive: true }))
      registrations.update(one.id, { ...NO_ATTENDANCE, ...(hasSeat(one) && UNDECIDED) })
    const earlier = platform.records.of(EARLIER)
    for (const { registrationId, decision, ...one } of earlier.list({ webinarId, meetingEndedAt })) {
      const registration = registrations.get(registrationId)
      if (registration)
        registrations.update(registrationId, { ...attendanceOf(one), ...(hasSeat(registration) && decision) })
    }
    earlier.removeWhere({ webinarId, meetingEndedAt })
    raiseVersion(platform, { webinarId, ownerId }, 'attendance')
  })
}

/**
 * Whether a time belongs to the latest meeting of a session. Registrations only contain that one's
 * attendance.
 */
export const isOfLatestMeeting = (session: EventRecord, atMs: number) =>
  !session.earlierEndedAt || atMs > Date.parse(readFirstText(session, 'earlierEndedAt'))

/**
 * The times in which the latest meeting was held. There are several if its host ended it by
 * mistake.
 */
export function listRuns(session: EventRecord): SessionRun[] {
  const [startedAt, endedAt] = [readFirstText(session, 'started_at'), readFirstText(session, 'ended_at')]
  const roomId = readFirstText(session, 'startedInRoomId', 'room_id')
  // Those that were stored by earlier versions name no room.
  const earlier = listOf(session.earlierRuns) as Omit<SessionRun, 'roomId'>[]
  const runs = startedAt ? [...earlier, { startedAt, endedAt: endedAt || undefined }] : earlier
  return runs
    .filter((run) => isOfLatestMeeting(session, Date.parse(run.startedAt)))
    .map((run) => ({ roomId, ...run }))
}

interface TimeInRoom {
  startedAt: number
  lastSeenAt: number
}

/** The people who had a seat at an earlier meeting of a series, found by its time. */
export function listEarlierAttendance(
  { records }: Platform,
  webinarId: string,
  { startedAt, lastSeenAt }: TimeInRoom,
) {
  const earlier = records.of(EARLIER)
  const since = { webinarId, meetingEndedAt: within({ from: new Date(startedAt).toISOString() }) }
  const next = earlier.find(since, { orderBy: 'meetingEndedAt' })
  // Nobody had registered for this meeting if the next attendance is that of a later one.
  const isOfLater = Date.parse(next?.meetingStartedAt ?? '') > lastSeenAt
  return next && !isOfLater ? earlier.list({ webinarId, meetingEndedAt: next.meetingEndedAt }) : []
}

/**
 * Whether a series has a latest meeting that is over. People who have registered since come to the next one, and
 * have no `isNoShow`.
 */
export const isBetweenMeetings = (session: EventRecord): boolean =>
  isSeries(session) && readFirstText(session, 'ended_at') !== ''

/**
 * How many people had a seat at a meeting, and how many came. Both are 0 if the hosts only
 * rehearsed.
 */
export function countAttendance(platform: Platform, webinarId: string, time: TimeInRoom) {
  const { startedAt, lastSeenAt } = time
  const session = sessionsIn(platform).get(webinarId)
  if (session && !isOfLatestMeeting(session, startedAt)) {
    const runStarts = listOf(session.runStarts).map((start) => Date.parse(textOf(start)))
    if (!runStarts.some((start) => startedAt <= start && start <= lastSeenAt))
      return { registrants: 0, attended: 0 }
    const seated = listEarlierAttendance(platform, webinarId, time)
    return { registrants: seated.length, attended: seated.filter((one) => one.attendedLive).length }
  }
  const isOfMeeting = (run: SessionRun) =>
    Date.parse(run.startedAt) <= lastSeenAt && !(run.endedAt && Date.parse(run.endedAt) < startedAt)
  if (session && !listRuns(session).some(isOfMeeting)) return { registrants: 0, attended: 0 }
  const seated = {
    webinarId,
    type: noneOf(['replay']),
    status: noneOf(STATUSES_WITHOUT_SEAT),
    ...(session && isBetweenMeetings(session) && { isNoShow: noneOf([null]) }),
  }
  const registrations = registrationsIn(platform)
  const cancelledSince = { webinarId, status: oneOf(STATUSES_WITHOUT_SEAT), isNoShow: noneOf([null]) }
  const count = (came: { attendedLive?: true }) =>
    registrations.count({ ...seated, ...came }) + registrations.count({ ...cancelledSince, ...came })
  return { registrants: count({}), attended: count({ attendedLive: true }) }
}

/** What registrants of series did at all earlier meetings, by registration. */
export function sumEarlierAttendance({ records }: Platform, registrationIds: readonly string[]) {
  const sums = new Map<string, { hasAttended: boolean; hasAsked: boolean; seconds: number }>()
  for (const one of records.of(EARLIER).list({ registrationId: oneOf(registrationIds) })) {
    const sum = sums.get(one.registrationId)
    sums.set(one.registrationId, {
      hasAttended: sum?.hasAttended || one.attendedLive === true,
      hasAsked: sum?.hasAsked || one.askedQuestion === true,
      seconds: (sum?.seconds ?? 0) + (one.totalDurationSeconds ?? 0),
    })
  }
  return sums
}

export const forgetEarlierAttendance = ({ records }: Platform, registrationId: string) =>
  records.of(EARLIER).removeWhere({ registrationId })
