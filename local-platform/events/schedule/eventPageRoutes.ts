/*
 * Stores hosts' event pages and keeps them in step with the sessions that people join. A new page
 * without a link or an address of its own gets a session in the same transaction, and later edits
 * of the page are passed on to that session as differences. A repeat rule turns one page into a
 * series by copying it to each later start, through the same function that stores a single page. A
 * listener keeps the seat counts on the pages current whenever an event about their session is
 * announced.
 */
import { isDeepStrictEqual } from 'node:util'
import type { FastifyInstance } from 'fastify'
import { DAY_MS } from '@protocol/durations'
import { type AnyRecord, choiceOf, idText, listOf, recordOf, textOf } from '@protocol/fields'
import { createRecurrence, USUAL_OCCURRENCES } from '@/lib/time/recurrence'
import { shiftDaysInZone, toWallTime } from '@/lib/time/wallClock'
import { leadingWholeNumber, normalizeCapacity, readDay } from '@/public/model/webinar/settingReaders'
import { USERS } from '../../accounts/users/users'
import { MB, upTo } from '../../ground/http/bodyLimits'
import { badRequest, forbidden, noSpaceForMore, notFound, tooLarge } from '../../ground/refusal'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import {
  contentOf,
  type EntityRequest,
  needEntity,
  openEntity,
} from '../../workspace/entities/entitiesFamily'
import { mayByRole, needOwnLinks, reachOf } from '../../workspace/entities/entityReach'
import { withoutPlatformFields } from '../../workspace/entities/platformFields'
import { type EventRecord, eventPagesIn, readFirstText, readFirst, sessionsIn } from '../eventRecords'
import { readSchedule, readSetting, titleOf } from '../eventSettings'
import { countSeatsLeft } from './pagesOfSession'
import { announceSession, changeSessionAs, deleteDraft, isDeletable } from './sessionRoutes'
import { type Planner, storeSession } from './storeSession'

/** Of any rule. */
const MAX_OCCURRENCES = 104

/**
 * The limit for a page's texts. All pages of an event are read whenever somebody saves it or
 * registers.
 */
const LONGEST_PAGE = 100_000
const MAX_PAGES = 100

/** Refuses pages if there are too many for an event, or if their texts are too long. */
function needFewWords(platform: Platform, ownerId: string, page: AnyRecord, before?: EventRecord) {
  const length = JSON.stringify(page).length
  // A stored page that is over the limit can still be saved as long as it doesn't grow: 120,000
  // characters may become 110,000, but not 121,000.
  if (length > LONGEST_PAGE && !(before && length <= JSON.stringify(before).length)) throw tooLarge()
  const linkedMeetingId = readFirstText(page, 'linked_meeting_id')
  // Counts pages when the link is new or changes, so a page that is among the 100 already can
  // still be edited.
  const isNew = linkedMeetingId !== '' && linkedMeetingId !== before?.linkedMeetingId
  if (isNew && eventPagesIn(platform).count({ ownerId, linkedMeetingId }) >= MAX_PAGES) throw noSpaceForMore()
}

const withoutKept = (content: AnyRecord) => withoutPlatformFields('event', content)

/** The fields that an event's own session takes from it. */
const sessionFieldsOf = (page: AnyRecord, session: AnyRecord = {}): AnyRecord => ({
  title: titleOf(page),
  description: readFirstText(page, 'description'),
  sessionType: choiceOf(readFirstText(page, 'event_type'), ['meeting', 'live_stream'], 'webinar'),
  scheduledStart: readFirst(page, 'date_time_start') ?? null,
  durationMinutes: readSchedule(page).durationMs / 60_000,
  timezone: readFirstText(page, 'timezone'),
  capacityLimit: normalizeCapacity(readFirst(page, 'capacity_total')),
  requireRegistration: readFirst(page, 'require_registration') === true,
  layoutType: readFirstText(page, 'layout_type'),
  visibility: readFirstText(page, 'visibility') || 'public',
  registrationHeroImageUrl: readFirstText(page, 'cover_image_url'),
  // Go Live starts these destinations.
  streamingSettings: {
    ...recordOf(session.streamingSettings),
    selected_destination_ids: listOf(readSetting(page, 'settings.stream_destination_ids')).map(idText),
  },
})

/**
 * Stores an event. One without a page address and without a session gets a session. Otherwise
 * nobody could join.
 */
function storeEventPage(platform: Platform, planner: Planner, sent: AnyRecord, roomId = ''): EventRecord {
  needFewWords(platform, planner.ownerId, sent)
  const linkedId = readFirstText(sent, 'linked_meeting_id')
  // Older pages name a room where an event is meant.
  const isLinked = sessionsIn(platform).get(linkedId) !== null || findRoomRecord(platform, linkedId) !== null
  // A link to nothing is emptied, so that the page counts as unlinked below and can get a session.
  const content = isLinked ? sent : { ...sent, linkedMeetingId: '' }
  const needsSession = !readFirstText(content, 'linked_meeting_id', 'landingPageSlug')
  // Invitations show this name, and answers go to this address.
  const { name: hostName, email: hostEmail } = platform.records.of(USERS).get(planner.createdBy) ?? {}
  const fields = { ...sessionFieldsOf(content), hostName, hostEmail, status: content.status, roomId }
  // Both records or neither: a page must not name a session that wasn't stored, and a session with
  // `hasPage` needs its page.
  const { page, session } = platform.records.transaction(() => {
    const made = needsSession
      ? storeSession(platform, planner, fields, { needsRoom: true, hasPage: true })
      : null
    // Two equal ids mark the session as the page's own. `updateEventPage` passes edits on while
    // they are equal. The link has to be set before the seats are counted from it.
    const linked = { ...content, ...(made && { linkedMeetingId: made.id, ownSessionId: made.id }) }
    const capacityRemaining = countSeatsLeft(platform, linked)
    return {
      session: made,
      page: eventPagesIn(platform).create({
        ...linked,
        capacityRemaining,
        ...planner,
        userId: planner.createdBy,
      }),
    }
  })
  if (session) announceSession(platform, null, session)
  platform.events.announce('record.created', planner.ownerId, { kind: 'event', id: page.id })
  return page
}

function updateEventPage(platform: Platform, request: EntityRequest) {
  const { rule, caller, record, ownerId } = needEntity(platform, request, 'change', 'event')
  const content = withoutKept(contentOf(request, record))
  needOwnLinks(platform, rule, caller, content, record)
  const changed = { ...record, ...content }
  needFewWords(platform, ownerId, changed, record)
  // If the host has linked the page to another meeting, the edits stay on the page, and neither
  // session is changed.
  const session =
    changed.ownSessionId === changed.linkedMeetingId
      ? sessionsIn(platform).get(textOf(changed.ownSessionId))
      : null
  // Only the changed fields, because the session itself may have been changed since.
  const before = sessionFieldsOf(record, session ?? {})
  // If the page's title changes while its session was moved in the schedule, the title alone is
  // passed on, and the new time survives.
  const edits = Object.entries(sessionFieldsOf(changed, session ?? {})).filter(
    ([name, value]) => !isDeepStrictEqual(value, before[name]),
  )
  // Publishing the page publishes its draft session too. A cancelled page must not do that, and a
  // session that is past its draft keeps its status.
  const isPublished =
    session?.status === 'draft' && changed.status !== 'draft' && changed.status !== 'cancelled'
  const status = isPublished ? { status: 'scheduled', currentStatus: 'scheduled' } : {}
  // The session is changed first, so the seats are counted when a new capacity is already stored.
  const { page, saved } = platform.records.transaction(() => ({
    saved: session && changeSessionAs(platform, caller, session, Object.fromEntries(edits), status),
    page: eventPagesIn(platform).update(record.id, {
      ...content,
      capacityRemaining: countSeatsLeft(platform, changed),
    }),
  }))
  if (saved) announceSession(platform, session, saved)
  platform.events.announce('record.updated', ownerId, { kind: 'event', id: page.id })
  return page
}

function readRule(content: AnyRecord) {
  const most = leadingWholeNumber(content.maxOccurrences)
  // Filtering the fixed list, not the sent one, puts the days in order and drops duplicates and
  // unknown values. An unknown frequency becomes weekly. A maximum of 500 becomes 104; zero or
  // less counts as none.
  return {
    frequency: choiceOf(content.frequency, ['daily', 'monthly'], 'weekly' as const),
    daysOfWeek: [0, 1, 2, 3, 4, 5, 6].filter((day) => listOf(content.daysOfWeek).includes(day)),
    endsOn: readDay(content.endsOn),
    maxOccurrences: most > 0 ? Math.min(most, MAX_OCCURRENCES) : null,
  }
}

/** The starts of a rule after the first event, at its time of day in its zone. */
function laterStarts(rule: ReturnType<typeof readRule>, first: number, timeZone: string): number[] {
  const { frequency, daysOfWeek, endsOn, maxOccurrences } = rule
  // The first event exists already, so a maximum of 10 asks for 9 more. With nothing but a last
  // day, the limit is 103 more, and the last day ends the series sooner.
  const wanted = (maxOccurrences ?? (endsOn ? MAX_OCCURRENCES : USUAL_OCCURRENCES)) - 1
  // The wall time is read as if it were UTC, which gives the weekday in the event's zone. Near
  // midnight the real UTC day could be another one.
  const weekday = new Date(toWallTime(first, timeZone)).getUTCDay()
  // Days from the first event to each chosen weekday. For a first event on Wednesday (3) and the
  // days 1, 3 and 5, these are 5, 0 and 2.
  const offsets =
    frequency === 'weekly' && daysOfWeek.length > 0 ? daysOfWeek.map((day) => (day - weekday + 7) % 7) : [0]
  const starts = offsets.flatMap((days) => {
    const start = Date.parse(shiftDaysInZone(first, days, timeZone) ?? '')
    const series = createRecurrence({ start, timeZone, frequency, lastDay: endsOn })
    const found: number[] = []
    // Begins half a day after the first event, which leaves that one out but still finds the next
    // day's, even if a clock change shortens the day. One millisecond past a found start leads to
    // the one after it.
    for (
      let next = series.atOrAfter(first + DAY_MS / 2);
      next !== null && found.length < wanted;
      next = series.atOrAfter(next + 1)
    )
      found.push(next)
    return found
  })
  // Each weekday has collected up to `wanted` starts by itself. With the offsets 5, 0 and 2 and
  // four wanted, the merged list keeps days 2, 5, 7 and 9.
  return starts.toSorted((one, other) => one - other).slice(0, wanted)
}

/** Stores a rule and makes its events. If the event has a rule already, returns that one. */
function createRule(platform: Platform, request: EntityRequest) {
  const { rule: access, caller, kind, ownerId } = openEntity(platform, request, 'recurring-event-rule')
  if (!mayByRole(access, caller, 'change')) throw forbidden()
  const content = contentOf(request)
  const pages = eventPagesIn(platform)
  // Searches within what the caller may change, so somebody else's event looks the same as one
  // that doesn't exist.
  const template = pages.find({
    id: textOf(content.templateEventId),
    ...reachOf(platform, access, caller, 'change'),
  })
  if (!template) throw notFound('This event does not exist.')
  // Sending the request twice must not make the series twice.
  const existing = kind.get(textOf(template.recurringRuleId))
  if (existing) return existing
  const { startMs, zone } = readSchedule(template)
  if (startMs === null) throw badRequest('Please choose a date and start time.')

  const planner = { ownerId, createdBy: caller.user.id }
  const rule = readRule(content)
  // The later dates use the room of the first session, so that the series stays in one place.
  // Without a session this is empty.
  const roomId = textOf(sessionsIn(platform).get(textOf(template.linkedMeetingId))?.roomId)
  // Leaves out what belongs to the template alone, its id and its times of storing, so that each
  // copy gets its own.
  const { id: templateEventId, createdAt: _made, updatedAt: _changed, ...copied } = withoutKept(template)
  // The rule, its mark on the template and all later pages are stored together; a failure halfway
  // must not leave part of a series.
  const stored = platform.records.transaction(() => {
    const made = kind.create({ ...content, ...rule, ...planner })
    pages.update(template.id, { recurringRuleId: made.id })
    const later = laterStarts(rule, startMs, zone).map((start) => {
      // The link is emptied because the copy would otherwise point to the template's session, and
      // all dates would share one list of registrants.
      const occurrence = {
        dateTimeStart: new Date(start).toISOString(),
        linkedMeetingId: '',
        recurringRuleId: made.id,
      }
      return storeEventPage(platform, planner, { ...copied, ...occurrence, templateEventId }, roomId)
    })
    // The schedule shows by this that each of these sessions is one date of a series.
    for (const { ownSessionId } of [template, ...later]) {
      const session = sessionsIn(platform).get(textOf(ownSessionId))
      if (session) sessionsIn(platform).update(session.id, { recurringRuleId: made.id })
    }
    return made
  })
  platform.events.announce('record.created', ownerId, { kind: 'recurring-event-rule', id: stored.id })
  return stored
}

/** Hosts' events with a page of their own, and the rules by which they repeat. */
export function eventPageRoutes(api: FastifyInstance, platform: Platform) {
  api.post('/entities/event', upTo(MB), (request: EntityRequest, reply) => {
    const { rule, caller, ownerId } = openEntity(platform, request, 'event')
    if (!mayByRole(rule, caller, 'change')) throw forbidden()
    const content = withoutKept(contentOf(request))
    needOwnLinks(platform, rule, caller, content)
    void reply.code(201)
    return storeEventPage(platform, { ownerId, createdBy: caller.user.id }, content)
  })
  api.put('/entities/event/:id', upTo(MB), (request: EntityRequest) => updateEventPage(platform, request))
  // A published session isn't deleted with its page, because people have links to it. The host
  // cancels it in the schedule.
  api.delete('/entities/event/:id', (request: EntityRequest) => {
    const { record, ownerId } = needEntity(platform, request, 'remove', 'event')
    const session = sessionsIn(platform).get(textOf(record.ownSessionId))
    platform.records.transaction(() => {
      eventPagesIn(platform).remove(record.id)
      // Decided within the transaction, so that a draft goes together with its page and isn't left
      // without one.
      if (session && isDeletable(platform, session)) deleteDraft(platform, session)
    })
    platform.events.announce('record.deleted', ownerId, { kind: 'event', id: record.id })
    return { success: true }
  })
  api.post('/entities/recurring-event-rule', (request: EntityRequest, reply) => {
    void reply.code(201)
    return createRule(platform, request)
  })

  // Any announcement that names a `webinarId` may have changed its seats, so the pages linked to
  // it are counted again.
  platform.events.on('all', ({ ownerId, data: { webinarId } }) => {
    if (typeof webinarId !== 'string') return
    const pages = eventPagesIn(platform)
    for (const page of pages.list({ linkedMeetingId: webinarId, ownerId })) {
      const capacityRemaining = countSeatsLeft(platform, page)
      // Writes on a difference only, as many announcements leave the seats alone. A page that has
      // no count yet is treated like null.
      if (capacityRemaining !== (page.capacityRemaining ?? null)) pages.update(page.id, { capacityRemaining })
    }
  })
}
