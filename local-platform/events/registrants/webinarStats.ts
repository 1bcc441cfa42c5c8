import { DAY_MS, HOUR_MS } from '@protocol/durations'
import { textOf } from '@protocol/fields'
import { normalizeEventStatus } from '@/public/model/event-state/normalizeEventStatus'
import { toInstant } from '@/public/model/eventFields'
import { readWebinarSetting } from '@/public/model/webinar/settingCopies'
import { TEAM_MEMBERS, type TeamMember, USERS } from '../../accounts/users/users'
import { type Order, ORDERS, soldAtOf } from '../../commerce/orders/orders'
import { SalesFigures } from '../../commerce/orders/salesFigures'
import { PRODUCTS } from '../../commerce/products/products'
import { listInPieces, showInPieces } from '../../ground/inPieces'
import { within } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { liveOf } from '../../live/live'
import { type EndedRun, RUNS } from '../../live/recap/runs'
import type { Platform } from '../../platform'
import { type Engagement, ENGAGEMENTS } from '../../workspace/engagement/engagementFamily'
import { entityKind } from '../../workspace/entities/entityRules'
import { SAVED_SESSIONS } from '../../workspace/history/savedSessions'
import { LEADS } from '../../workspace/leads/leads'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { type EventRecord, readFirstText, readFirst, sessionsIn } from '../eventRecords'
import { needsRegistration, readSchedule } from '../eventSettings'
import { isBetweenMeetings, isOfLatestMeeting, listRuns } from '../registrations/attendance'
import { hadSeat, registrationsIn, type StoredRegistration } from '../registrations/registration'
import { countRegistrations } from '../registrations/seats'
import { speakersIn } from '../speakers/speakers'
import { countPageVisitors } from '../visitors/landingViews'
import { findPeak, measureRetention, stayOf } from './presence'

/** Whether a date falls into the latest meeting of a series. */
type OfMeeting = (date: string) => boolean

const percentOf = (part: number, whole: number) =>
  whole > 0 ? Math.min(100, Math.round((part / whole) * 100)) : 0
const sumOf = (numbers: readonly number[]) => numbers.reduce((sum, number) => sum + number, 0)

/**
 * The runs of the rooms in which the session was held. Empty until it has ended.
 * A room's figures go on while people stay, so for sessions without a break the last run has them
 * all.
 */
function findRuns({ records }: Platform, session: EventRecord): EndedRun[] {
  const { ownerId } = session
  const runs = listRuns(session).flatMap(({ roomId, startedAt, endedAt }) => {
    if (!endedAt) return []
    const meanwhile = {
      startedAt: within({ before: Date.parse(endedAt) + 1 }),
      endedAt: within({ from: Date.parse(startedAt) }),
    }
    const run = records
      .of(RUNS)
      .find({ roomId, ownerId, ...meanwhile }, { orderBy: 'startedAt', descending: true })
    return run ? [[run.sessionIds[0] ?? run.id, run] as const] : []
  })
  return [...new Map(runs).values()]
}

/** Whether a run held several events, one after the other. Only their guests are known apart. */
const hadOtherEvents = ({ guestsOf = {} }: EndedRun) => Object.keys(guestsOf).length > 1

/** Co-hosts, presenters, and speakers who got their link from the host. */
const helpersOf = (platform: Platform, session: EventRecord) => [
  ...new Set([
    ...readWebinarSetting(session, 'co_host_emails'),
    ...readWebinarSetting(session, 'presenter_emails'),
    ...speakersIn(platform)
      .list({ webinarId: session.id })
      .map(({ email }) => email),
  ]),
]

/**
 * The number of hosts, co-hosts and presenters that an event names. Who really came is only known
 * once it has ended.
 */
export const countTeam = (platform: Platform, session: EventRecord) => 1 + helpersOf(platform, session).length

/** Somebody may have come as a guest before they joined the team, or after they had left it. */
const wasInTeam = ({ status, createdAt, updatedAt }: Stored<TeamMember>, atMs: number) =>
  Date.parse(createdAt) <= atMs &&
  (status === 'active' || (status === 'removed' && Date.parse(updatedAt) > atMs))

/**
 * The addresses of people who belonged to no audience when a meeting began: the host and her
 * colleagues, co-hosts and presenters.
 */
export const teamEmailsOf = (
  platform: Platform,
  session: EventRecord,
  beganAt = toInstant(readFirst(session, 'started_at')) ?? platform.clock.now(),
) => [
  platform.records.of(USERS).get(session.ownerId ?? '')?.email,
  ...platform.records
    .of(TEAM_MEMBERS)
    .list({ ownerId: session.ownerId })
    .filter((member) => wasInTeam(member, beganAt))
    .map(({ email }) => email),
  ...helpersOf(platform, session),
]

function countAttendance(platform: Platform, session: EventRecord, seated: readonly StoredRegistration[]) {
  const nowMs = platform.clock.now()
  const isOver = normalizeEventStatus({ status: readFirstText(session, 'status') }, nowMs) === 'ended'
  const attendees = seated.filter(({ attendedLive }) => attendedLive)
  const absent = seated.filter(({ attendedLive }) => !attendedLive)
  // If anybody may join, registrants may also have come by the open link.
  const isMissed = isOver && needsRegistration(platform, session) && !isBetweenMeetings(session)
  const noShows = absent.filter(({ isNoShow, type }) => isNoShow || (isMissed && type === 'pre'))
  const watched = attendees.map(({ totalDurationSeconds = 0 }) => totalDurationSeconds).filter(Boolean)
  const untilMs = toInstant(readFirst(session, 'ended_at')) ?? nowMs
  // For a series, only the last meeting is drawn. Otherwise the chart would contain the weeks in
  // between.
  const { recurringEvent } = readSchedule(session).series
  const sinceMs = (recurringEvent && toInstant(readFirst(session, 'started_at'))) || 0
  const stays = attendees.map((one) => stayOf(one, untilMs)).filter((stay) => stay !== null)
  return {
    attendees,
    noShows: noShows.length,
    notJoined: absent.length - noShows.length,
    watchSeconds: sumOf(watched),
    avgWatchMin: watched.length > 0 ? Math.round(sumOf(watched) / watched.length / 60) : 0,
    stays: stays.filter(([, to]) => to > sinceMs).map(([from, to]) => [Math.max(from, sinceMs), to] as const),
  }
}

/**
 * Only the room counts reactions of people without an account: the running room, and the records of
 * earlier runs.
 */
function countReactions(platform: Platform, session: EventRecord, runs: readonly EndedRun[]): number {
  const held = liveOf(platform).rooms.byId(textOf(session.heldInRoomId))?.state
  const earlier = runs.filter(({ sessionIds }) => !held || !sessionIds.includes(held.sessionId))
  return sumOf(earlier.map(({ reactions = 0 }) => reactions)) + (held?.reactionTotals.total ?? 0)
}

/** How often the session's recordings were opened by their links. */
const countLinkViews = ({ records }: Platform, { id, ownerId }: EventRecord, isOfMeeting: OfMeeting) =>
  sumOf(
    records
      .of(RECORDINGS)
      .list({ eventId: id, status: 'completed' })
      .filter((one) => one.ownerId === ownerId && isOfMeeting(one.startedAt))
      .map(({ viewCount }) => viewCount),
  )

/**
 * How many people without a registration took part, by the meeting's history and the reports of
 * their pages. Both also name the team and registrants.
 */
function countEngagedGuests(
  platform: Platform,
  session: EventRecord,
  attendees: readonly StoredRegistration[],
  reports: readonly Engagement[],
  runs: readonly EndedRun[],
): number {
  const { records } = platform
  const { ownerId } = session
  const present = runs
    .flatMap(({ sessionIds }) => sessionIds)
    .flatMap((sessionId) => records.of(SAVED_SESSIONS).find({ sessionId, ownerId })?.participants ?? [])
  const active = new Set([
    ...present.filter(({ tookPart }) => tookPart).map(({ email, uid }) => email || uid),
    ...reports
      .filter(({ chatMessages, reactionsGiven }) => chatMessages + reactionsGiven > 0)
      .map(({ userId }) => records.of(USERS).get(userId)?.email ?? userId),
  ])
  // The team isn't read for each of a clinic's thousands of appointments.
  if (active.size === 0) return 0
  const known = new Set([...teamEmailsOf(platform, session), ...attendees.map(({ email }) => email)])
  return [...active].filter((person) => !known.has(person)).length
}

/** People may finish an order or a form after the end of the session in which they have begun it. */
const MAY_FINISH_MS = HOUR_MS

/**
 * Sales in the session's room during the session, and the number of people who filled in its forms.
 */
function countSalesAndLeads({ records }: Platform, session: EventRecord) {
  // What is finished after a session that was ended and reopened may fall into the time of both runs.
  const sold = new Map<string, Stored<Order>>()
  const lateLeads = new Set<string>()
  const leads = records.of(LEADS)
  let leadsInTime = 0
  /**
   * Whether another session with guests has ended there shortly before. An order from its exit page
   * is in its report.
   */
  const hadGuestsBefore = (roomId: string, soldAt: string) => {
    const soldMs = Date.parse(soldAt)
    const endedAt = within({ from: soldMs - MAY_FINISH_MS, before: soldMs })
    const runs = records.of(RUNS).list({ ownerId: session.ownerId, roomId, endedAt })
    return runs.some(({ audience, team = 1 }) => audience > team)
  }
  for (const { roomId, startedAt: from, endedAt } of listRuns(session)) {
    const ofRoom = { ownerId: session.ownerId, roomId }
    const until = (afterMs: number) =>
      endedAt ? new Date(Date.parse(endedAt) + afterMs).toISOString() : undefined
    const finishedLate = within({ from: until(1), before: until(MAY_FINISH_MS) })
    /** Whether another session has ended there since: what is finished after both is in that one's report. */
    const isOfLater = (finishedAt: string) =>
      sessionsIn({ records })
        .list({ ownerId: session.ownerId, endedAt: within({ from: until(1), before: finishedAt }) })
        .some((other) => other.id !== session.id && listRuns(other).some((run) => run.roomId === roomId))
    leadsInTime += leads.count({ ...ofRoom, isLate: null, createdAt: within({ from, before: until(1) }) })
    const late = endedAt ? leads.list({ ...ofRoom, isLate: true, createdAt: finishedLate }) : []
    for (const { id, createdAt } of late) if (!isOfLater(createdAt)) lateLeads.add(id)
    const orders = records.of(ORDERS).list({ ...ofRoom, createdAt: within({ from, before: until(DAY_MS) }) })
    for (const order of orders) {
      const soldAt = soldAtOf(order)
      if (soldAt < from) continue
      const isAfterEnd = soldAt >= (until(1) ?? '~')
      // The buyer was no longer in the room, and has bought in no auction.
      const isFromOutside = !order.buyerId && !order.soldAt
      const isLate = isFromOutside && soldAt < (until(MAY_FINISH_MS) ?? '')
      const isOfEarlier = isFromOutside && !isAfterEnd && hadGuestsBefore(roomId, soldAt)
      if (isAfterEnd ? isLate && !isOfLater(soldAt) : !isOfEarlier) sold.set(order.id, order)
    }
  }
  const figures = new SalesFigures()
  for (const order of sold.values()) figures.add(order)
  const { totalRevenue, revenueByCurrency = {}, totalPaidOrders, paypalBalanceUnconfirmed } = figures.summary
  // Without sales, the total is shown in the currency of the shop.
  const { currency } = records.of(PRODUCTS).find({ ownerId: session.ownerId }, { descending: true }) ?? {}
  const ofNothing = currency ? [[currency, 0] as const] : []
  const byCurrency = Object.entries(revenueByCurrency)
  return {
    sales: {
      total: totalRevenue,
      byCurrency: byCurrency.length > 0 ? byCurrency : ofNothing,
      count: totalPaidOrders,
      isUpperBound: paypalBalanceUnconfirmed,
    },
    leadCount: leadsInTime + lateLeads.size,
  }
}

/**
 * A webinar's figures, counted from its records. For a series they are about the latest meeting.
 * Null if a figure isn't known for all attendees. Bookings, devices and regions are not recorded.
 */
export async function countWebinarStats(platform: Platform, session: EventRecord) {
  const { records } = platform
  const { id, ownerId } = session
  const registration = countRegistrations(platform, session)
  const all = await listInPieces(registrationsIn(platform), { webinarId: id })
  const seated = all.filter(hadSeat)
  // People who signed up for the replay after the event couldn't attend.
  const expected = seated.filter(({ type, attendedLive }) => attendedLive || type !== 'replay')
  const { attendees, noShows, notJoined, watchSeconds, avgWatchMin, stays } = countAttendance(
    platform,
    session,
    expected,
  )
  const wereDue = isBetweenMeetings(session)
    ? expected.filter(({ isNoShow }) => isNoShow !== undefined)
    : expected
  const runs = findRuns(platform, session)
  const ownRuns = runs.filter((run) => !hadOtherEvents(run))
  // Most people of one run were also in the others, so the largest number counts.
  const guests = runs.map(({ audience, team = countTeam(platform, session), guestsOf }) =>
    guestsOf ? (guestsOf[id] ?? 0) : audience - team,
  )
  // The team may have registered, too.
  const team = runs.length > 0 && attendees.length > 0 ? teamEmailsOf(platform, session) : []
  const registeredGuests = attendees.filter(({ email }) => !team.includes(email)).length
  const joinedNotRegistered = Math.max(0, Math.max(0, ...guests) - registeredGuests)
  const totalAttendees = attendees.length + joinedNotRegistered
  // People who came by the open link may have registered, but the room doesn't know that.
  const isJoinKnown =
    needsRegistration(platform, session) ||
    joinedNotRegistered === 0 ||
    (notJoined === 0 && attendees.length > 0)
  const isOfMeeting: OfMeeting = (date) => isOfLatestMeeting(session, Date.parse(date))
  const engagements = records
    .of(ENGAGEMENTS)
    .list({ eventId: id })
    .filter(({ createdAt }) => isOfMeeting(createdAt))
  const questions = records
    .of(entityKind('webinar-question'))
    .list({ ownerId, folderId: id })
    .filter(({ createdAt }) => isOfMeeting(createdAt))
  const answered = questions.filter(({ status }) => status === 'answered').length
  const engagedGuests =
    joinedNotRegistered > 0 ? countEngagedGuests(platform, session, attendees, engagements, ownRuns) : 0
  const engaged =
    attendees.filter(({ askedQuestion, tookPart }) => askedQuestion || tookPart).length +
    // Registrants who came by the open link may be in the history without their address.
    Math.min(joinedNotRegistered, engagedGuests)
  // The length of a stay is only known for registrants.
  const isMeasured = attendees.length > 0 || joinedNotRegistered === 0
  const { sales, leadCount } = countSalesAndLeads(platform, session)
  const replayViewers = seated.filter(
    ({ status, watchedReplay }) => watchedReplay || status === 'replay_viewer',
  ).length
  return {
    registration,
    seats: registration.seats,
    // The sum of the groups in the breakdown. People who cancelled before the meeting belong to none of them.
    totalCount: expected.length + registration.need_approval + registration.waitlisted,
    pendingApprovals: registration.need_approval,
    totalAttendees,
    showRate: isJoinKnown ? percentOf(attendees.length, wereDue.length) : null,
    avgWatchMin: isMeasured ? avgWatchMin : null,
    totalWatchSeconds: isMeasured ? watchSeconds : null,
    engagementRate: isMeasured || engaged > 0 ? percentOf(engaged, totalAttendees) : null,
    peakConcurrent: isMeasured ? findPeak(stays) : null,
    totalChatMessages:
      runs.length > 0 && ownRuns.length === runs.length
        ? sumOf(runs.map(({ chatMessages }) => chatMessages))
        : undefined,
    totalReactions: Math.max(
      countReactions(platform, session, ownRuns),
      sumOf(engagements.map(({ reactionsGiven }) => reactionsGiven)),
    ),
    replayViews: replayViewers + countLinkViews(platform, session, isOfMeeting),
    questionsAnswered: answered,
    questionsPending: questions.length - answered,
    leadCount,
    revenue: { available: true, ...sales },
    attendanceBreakdown: {
      attended: attendees.length,
      registered: notJoined,
      pending_approval: registration.need_approval,
      no_show: noShows,
      waitlisted: registration.waitlisted,
    },
    conversionFunnel: {
      pageVisitors: countPageVisitors(platform, id),
      registered: seated.length,
      attendedLive: attendees.length,
      joinedNotRegistered,
      replayViewers,
    },
    retentionCurve: measureRetention(stays),
  }
}

/** How many registered by each known source, the largest first. */
export async function summarizeSources(platform: Platform, session: EventRecord) {
  const counts = new Map<string, number>()
  const tracks = await showInPieces(
    registrationsIn(platform),
    { webinarId: session.id },
    ({ attributionType }) => attributionType,
  )
  for (const track of tracks) {
    if (track) counts.set(track, (counts.get(track) ?? 0) + 1)
  }
  const byTrack = [...counts].map(([track, count]) => ({ track, count }))
  return {
    total: sumOf([...counts.values()]),
    by_track: byTrack.toSorted((one, other) => other.count - one.count),
  }
}
