import type { Family, Platform } from '../../platform'
import { type EventRecord, sessionsIn } from '../eventRecords'
import { readSchedule } from '../eventSettings'
import { mailRegistrantsNow } from '../mails/registrantMails'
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
    // A full hall is told round by round, which takes its time.
    platform.events.on('account.closing', ({ ownerId }) => void cancelUpcoming(platform, ownerId))
    platform.events.on('account.deleting', ({ ownerId }) => {
      for (const session of cancelUpcoming(platform, ownerId))
        mailRegistrantsNow(platform, session, 'eventCancelled')
    })
  },
  seed(platform, { hostId, isForChecks }) {
    if (isForChecks) seedSchedule(platform, hostId)
  },
}

/** Whoever has registered or was invited hears of it before the sessions go with their account. */
function cancelUpcoming(platform: Platform, ownerId: string): EventRecord[] {
  const sessions = sessionsIn(platform)
  const upcoming = sessions.list({ ownerId }).filter((session) => {
    const { startMs, series } = readSchedule(session)
    const isAhead = series.recurringEvent || (startMs ?? 0) > platform.clock.now()
    return isAhead && lifecycleOf(platform, session) === 'published'
  })
  for (const session of upcoming)
    announceSession(platform, session, sessions.update(session.id, statusFields('cancelled')))
  return upcoming
}
