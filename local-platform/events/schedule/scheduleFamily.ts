import type { Family, Platform } from '../../platform'
import { sessionsIn } from '../eventRecords'
import { readSchedule } from '../eventSettings'
import { eventPageRoutes } from './eventPageRoutes'
import { followCoHosts } from './followCoHosts'
import { seedSchedule } from './seedSchedule'
import { announceSession, sessionRoutes } from './sessionRoutes'
import { lifecycleOf } from './showSession'
import { statusFields } from './storeSession'

/** What hosts plan: meetings, series, live streams, webinars, and events with a page of their own. */
export const scheduleFamily: Family = {
  routes(api, platform) {
    sessionRoutes(api, platform)
    eventPageRoutes(api, platform)
    followCoHosts(platform)
    platform.events.on('account.deleting', ({ ownerId }) => cancelUpcoming(platform, ownerId))
  },
  seed(platform, { hostId, isForChecks }) {
    if (isForChecks) seedSchedule(platform, hostId)
  },
}

/** Whoever has registered or was invited hears of it before the sessions go with their account. */
function cancelUpcoming(platform: Platform, ownerId: string) {
  const sessions = sessionsIn(platform)
  for (const session of sessions.list({ ownerId })) {
    const { startMs, series } = readSchedule(session)
    const isAhead = series.recurringEvent || (startMs ?? 0) > platform.clock.now()
    if (isAhead && lifecycleOf(platform, session) === 'published')
      announceSession(platform, session, sessions.update(session.id, statusFields('cancelled')))
  }
}
