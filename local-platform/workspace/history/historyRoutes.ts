/*
 * Answers two read requests from the stored sessions. Both limit the search to what the caller may
 * see; the list then adds the filters of the query and cuts out a page. Totals are taken from the
 * same conditions without the cursor, so they stay the same while one turns the pages.
 */
import type { FastifyInstance } from 'fastify'
import { DAY_MS } from '@protocol/durations'
import { normalizeTimeZone } from '@/lib/time/timeZones'
import { type Fields, queryOf, type IdRequest } from '../../ground/http/fields'
import { containing, type Match, noneOf, within } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { findSessionFor, sessionsInReach } from './historyAccess'
import { SAVED_SESSIONS, type StoredSession } from './savedSessions'
import { showHistoryRow, showSessionDetail } from './showHistoryRow'

const USUAL_PAGE = 25
const LARGEST_PAGE = 100

const DAYS_BACK = new Map([
  ['7d', 7],
  ['30d', 30],
  ['90d', 90],
])

/**
 * Each filter is a condition on a stored field. `handoff` takes a meeting with any outcome. An
 * unknown name finds no entry, and spreading `undefined` adds no condition.
 */
const CONTENT_FILTERS = new Map<string, Match<StoredSession>>([
  ['recording', { hasReplay: true }],
  ['transcript', { hasTranscript: true }],
  ['summary', { hasAINotes: true }],
  ['handoff', { handoffOutcome: noneOf([null]) }],
])

function readFilters({ clock }: Platform, query: Fields): Match<StoredSession> {
  // A search of blanks alone becomes empty and is left out. Days are spans of 24 hours back from
  // now, not calendar days.
  const words = query.text('search').trim()
  const days = DAYS_BACK.get(query.text('dateFilter'))
  return {
    ...(words && { searchText: containing(words) }),
    ...(days && { startedAt: within({ from: clock.now() - days * DAY_MS }) }),
    ...CONTENT_FILTERS.get(query.text('contentFilter')),
  }
}

/** Start times are given in the caller's time zone. */
const zoneOf = (query: Fields) => normalizeTimeZone(query.text('timezone'), 'UTC')

/** The history a page at a time, newest first, and one meeting of it. */
export function historyRoutes(api: FastifyInstance, platform: Platform) {
  const sessions = platform.records.of(SAVED_SESSIONS)

  api.get('/rooms/get-saved-session', (request) => {
    const caller = platform.callers.need(request)
    const query = queryOf(request)
    // The filters are spread last and would replace a condition of the same name. So none of them
    // may use `ownerId`, `isSaved` or `anyOf`, which hold the caller's limits.
    const match = { ...sessionsInReach(platform, caller), ...readFilters(platform, query) }
    // Missing gives 25, 0 gives 1, 2.9 gives 2 and 500 gives 100.
    const limit = Math.max(1, Math.min(LARGEST_PAGE, Math.floor(query.number('limit') ?? USUAL_PAGE)))
    const cursor = query.text('cursor')
    // Asks for one row more than it shows: if 26 come for a page of 25, there is a next page. Its
    // cursor is the `order` of the 25th row, and the next request takes what lies before that.
    const listed = sessions.list(
      { ...match, ...(cursor && { order: within({ before: cursor }) }) },
      { orderBy: 'order', descending: true, limit: limit + 1 },
    )
    const page = listed.slice(0, limit)
    const totals = sessions.tally(match, {
      added: ['minutes', 'hasReplay', 'hasAINotes'],
      given: ['handoffOutcome'],
    })
    return {
      success: true,
      data: page.map((session) => showHistoryRow(platform, session, caller, zoneOf(query))),
      pagination: listed.length > limit ? { nextCursor: page.at(-1)?.order } : {},
      stats: {
        totalMeetings: totals.count,
        totalMinutes: totals.minutes,
        withRecording: totals.hasReplay,
        withSummary: totals.hasAINotes,
        withHandoff: totals.handoffOutcome,
      },
    }
  })

  api.get('/rooms/get-saved-session-by-id/:id', (request: IdRequest) => {
    const caller = platform.callers.need(request)
    const session = findSessionFor(platform, caller, request.params.id)
    const zone = zoneOf(queryOf(request))
    // A meeting that is hidden from the caller is answered like one that doesn't exist: success
    // without `data`.
    return { success: true, ...(session && { data: showSessionDetail(platform, session, caller, zone) }) }
  })
}
