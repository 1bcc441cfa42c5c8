import type { FastifyInstance } from 'fastify'
import { DAY_MS } from '@protocol/durations'
import { cutText } from '@protocol/fields'
import { bodyOf } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { RateLimit } from '../../ground/http/rateLimit'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { type EventRecord, sessionsIn } from '../eventRecords'

/** One browser that has seen a page of a session. */
const VIEWS = recordKind<{ sessionId: string; anonymousId: string }>('landing-view', [
  ['sessionId', 'anonymousId'],
])

export const countPageVisitors = ({ records }: Platform, sessionId: string): number =>
  records.of(VIEWS).count({ sessionId })

/** Counts a browser that has seen a page of the session, once. Returns whether it is new. */
export function notePageVisitor({ records }: Platform, session: EventRecord, anonymousId: string): boolean {
  const view = { sessionId: session.id, anonymousId }
  if (records.of(VIEWS).find(view)) return false
  records.of(VIEWS).create({ ...view, ownerId: session.ownerId })
  return true
}

/** Counts the visitors of an event's pages. Requests without a known event are ignored. */
export function landingViewRoutes(api: FastifyInstance, platform: Platform) {
  const { callers, clock, events } = platform
  // The daily limit per session. Browsers choose their ids themselves, and each id is stored
  // permanently.
  const newcomers = new RateLimit(clock.now, { allowed: 10_000, windowMs: DAY_MS })
  events.on('platform.reset', () => newcomers.clear())

  api.post('/functions/analytics-event', OPEN_TO_VISITORS, (request) => {
    const body = bodyOf(request)
    const session = sessionsIn(platform).get(body.text('meetingId'))
    const anonymousId = cutText(body.text('anonymousId'), 64)
    if (!session || !anonymousId || body.text('type') !== 'landing_view') return { success: true }
    // The host and her colleagues look at their own page.
    if (callers.find(request)?.accountId === session.ownerId) return { success: true }
    if (newcomers.waitSeconds(session.id) === 0 && notePageVisitor(platform, session, anonymousId))
      newcomers.count(session.id)
    return { success: true }
  })
}
