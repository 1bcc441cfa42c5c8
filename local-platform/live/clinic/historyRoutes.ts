/*
 * Lets a clinic and an agency read the history of requests, as pages or as a CSV file. Each route
 * first settles the reach, which is whose requests the caller may read, and hands it to a shared
 * function that joins it with the filters of the query. The time zone is settled before the
 * filters, because a day in them begins and ends by it. Pages go from the newest request to older
 * ones, with the last id shown as the cursor.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { HandoffFacets, HandoffHistoryPage, HandoffHistoryRequest } from '@protocol/clinic'
import { dateFormatOf, EXACT_TIME } from '@protocol/timeForms'
import { toCsv } from '@/lib/csv/toCsv'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { resolveTimeZoneName } from '@/lib/time/timeZones'
import { shiftDaysInZone, zonedLocalToIso } from '@/lib/time/wallClock'
import { normalizeTimezoneName } from '@/lib/time/zonePreference'
import { USERS } from '../../accounts/users/users'
import { type Fields, queryOf } from '../../ground/http/fields'
import { showInPieces } from '../../ground/inPieces'
import { forbidden } from '../../ground/refusal'
import { type Match, oneOf, within } from '../../ground/storage/conditions'
import { accountIdsOf, needAgencyOfPatients } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { showAccount } from '../../workspace/account/accountFamily'
import { liveOf } from '../live'
import { findRoomRecord } from '../rooms/roomRecords'
import { visitRequestsSince } from './currentVisit'
import { HANDOFFS, type StoredHandoff } from './handoffs'

/**
 * Conditions on stored requests. The same type holds what a caller may read and what they have
 * asked for, so take care which of the two is spread last.
 */
type Reach = Match<StoredHandoff>

const PAGE_SIZE = 25
/** The filters offer the names from this many of the newest requests. */
const FACETS_FROM = 2_000

/**
 * An expired request that somebody had joined is marked as replacementExpired: "requested joined
 * disconnected reopened expired" gives true, "requested expired" gives false.
 */
function showRequest(handoff: StoredHandoff): HandoffHistoryRequest {
  const { status, events } = handoff
  return {
    id: handoff.id,
    roomId: handoff.roomId,
    roomName: handoff.roomName,
    doctorId: handoff.doctorId,
    doctorName: handoff.doctorName,
    patientName: handoff.patientName,
    specialistName: handoff.specialistName,
    sessionId: handoff.sessionId,
    outcome: handoff.outcome,
    status,
    events,
    requestedAt: handoff.createdAt,
    replacementExpired: status === 'expired' && events.some(({ type }) => type === 'joined'),
    complete: true,
  }
}

/** One session may have several patients. In a call, the doctor reads the requests for the one who is there. */
function currentVisitStart(platform: Platform, query: Fields): string | undefined {
  const room = query.flag('currentVisit')
    ? liveOf(platform).rooms.find(query.text('roomId'))?.room
    : undefined
  // Undefined without the flag or a room that is found; the list then has no start of its own.
  return room && new Date(visitRequestsSince(platform, room)).toISOString()
}

function readFilters(platform: Platform, query: Fields, zone: string): Reach {
  const room = query.text('roomId') || query.text('room')
  const startOf = (name: string) => zonedLocalToIso(`${query.text(name)}T00:00`, zone) ?? undefined
  // A default replaces undefined but not null, which is why startOf turns null into undefined. A
  // "from" that was asked for wins over the start of the visit.
  const [from = currentVisitStart(platform, query), lastDay] = [startOf('from'), startOf('to')]
  // The last day is meant to be included, so the bound is the start of the day after: a "to" of
  // the 10th gives the start of the 11th in the zone.
  const before = (lastDay && shiftDaysInZone(lastDay, 1, zone)) || undefined
  // A room without a record is searched by the text as given. Dropping the condition would list
  // the requests of all rooms instead.
  const wanted = {
    roomId: room && (findRoomRecord(platform, room)?.id ?? room),
    sessionId: query.text('sessionId'),
    doctorId: query.text('doctor'),
    specialistName: query.text('specialist'),
    outcome: query.text('status'),
    createdAt: (from || before) && within({ from, before }),
  }
  // Parameters that were left out are empty or undefined here. They must go, or they would count
  // as conditions.
  return Object.fromEntries(Object.entries(wanted).filter(([, value]) => value))
}

/** The newest request comes last, so doctors and rooms are listed under the names that they have now. */
function facetsOf(handoffs: readonly StoredHandoff[]): HandoffFacets {
  // A Map keeps the last value for a key, so of two names under one id the later in the list
  // stays.
  const distinct = <Value>(pick: (handoff: StoredHandoff) => [key: string, Value]) => [
    ...new Map(handoffs.map(pick)).values(),
  ]
  // The key of a room includes the doctor, so a room that two doctors have used is listed once for
  // each.
  return {
    doctors: distinct(({ doctorId: id, doctorName: name }) => [id, { id, name }]),
    rooms: distinct(({ roomId: id, roomName: name, doctorId }) => [id + doctorId, { id, name, doctorId }]),
    specialists: distinct(({ specialistName: name }) => [name, name])
      .filter(Boolean)
      .toSorted(),
  }
}

/**
 * The file holds all that matches, without the limit or the cursor of the pages.
 */
async function sendCsv(
  { records }: Platform,
  reply: FastifyReply,
  match: Match<StoredHandoff>,
  timeZone: string,
) {
  const times = dateFormatOf('en-US', { ...EXACT_TIME, timeZone })
  const rowOf = ({
    createdAt,
    doctorName,
    roomName,
    patientName,
    specialistName,
    outcome,
  }: StoredHandoff) => [
    times.format(new Date(createdAt)),
    doctorName,
    roomName,
    patientName,
    specialistName,
    outcome,
  ]
  const rows = await showInPieces(records.of(HANDOFFS), match, rowOf, { descending: true })
  const csv = toCsv([['Date & Time', 'Doctor', 'Clinic Room', 'Patient', 'Specialist', 'Status'], ...rows])
  // The leading byte order mark lets spreadsheet programs recognise the text as UTF-8.
  return reply.type('text/csv; charset=utf-8').send(`\uFEFF${csv}`)
}

/** The requests that a clinic's owner, one of its doctors or its agency may read, by pages or as a file. */
export function handoffHistoryRoutes(api: FastifyInstance, platform: Platform) {
  const { records, callers } = platform
  const handoffs = records.of(HANDOFFS)

  function answer(request: FastifyRequest, reply: FastifyReply, reach: Reach) {
    const query = queryOf(request)
    const account = showAccount(platform, callers.need(request))
    // Without a zone that was asked for or chosen, pages show the times in their own.
    const timezone =
      resolveTimeZoneName(query.text('timezone')) ??
      normalizeTimezoneName(account.timezone, account.timezoneExplicit)
    // The reach is spread last and wins: a doctor who asks for a colleague's id still gets their
    // own requests.
    const match = { ...readFilters(platform, query, timezone ?? 'UTC'), ...reach }
    if (query.text('export') === 'csv') return sendCsv(platform, reply, match, timezone ?? 'UTC')
    const before = query.text('before')
    // One more than a page is read to learn whether others follow. Of 26 found, 25 are shown and
    // the 25th id becomes the cursor; with 25 found there is none. Ordering by id keeps the order
    // and the cursor in step.
    const listed = handoffs.list(
      { ...match, ...(before && { id: within({ before }) }) },
      { orderBy: 'id', descending: true, limit: PAGE_SIZE + 1 },
    )
    const requests = listed.slice(0, PAGE_SIZE).map(showRequest)
    // The names on offer come from the reach and not from the filters, so that choosing one doctor
    // does not remove the others from the choice. They are read newest first and then turned
    // round, as facetsOf needs.
    return {
      requests,
      timezone,
      nextCursor: listed.length > PAGE_SIZE ? requests.at(-1)?.id : undefined,
      facets: query.text('filters')
        ? facetsOf(handoffs.list(reach, { descending: true, limit: FACETS_FROM }).toReversed())
        : undefined,
    } satisfies HandoffHistoryPage
  }

  api.get('/telehealth/handoff-history', (request, reply) => {
    const { accountId: ownerId, member, user } = callers.need(request)
    const isClinic = isClinicTelehealthAccount(records.of(USERS).get(ownerId))
    // A caller without a member record reads all of the account's requests. A member must be a
    // clinician, and is held to those they made as the doctor.
    if (!isClinic || (member && member.telehealthRole !== 'clinician')) throw forbidden()
    return answer(request, reply, { ownerId, ...(member && { doctorId: user.id }) })
  })

  api.get('/agency/handoff-history', async (request, reply) => {
    const { agency } = needAgencyOfPatients(platform, request)
    // The reach sets the owners alone, so an agency can still filter by doctor.
    return answer(request, reply, { ownerId: oneOf(await accountIdsOf(platform, agency)) })
  })
}
