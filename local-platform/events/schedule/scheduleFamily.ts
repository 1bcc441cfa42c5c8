import type { Family } from '../../platform'
import { cancelUpcoming, MAX_AT_ONCE } from './cancelUpcoming'
import { eventPageRoutes } from './eventPageRoutes'
import { followCoHosts } from './followCoHosts'
import { followHostNames } from './followHostNames'
import { seedSchedule } from './seedSchedule'
import { sessionRoutes } from './sessionRoutes'

/** What hosts plan: meetings, series, live streams, webinars, and events with a page of their own. */
export const scheduleFamily: Family = {
  routes(api, platform) {
    sessionRoutes(api, platform)
    eventPageRoutes(api, platform)
    followCoHosts(platform)
    followHostNames(platform)
    // Large audiences get their mails in rounds, which takes time.
    platform.events.on(
      'account.closing',
      ({ ownerId }) => void cancelUpcoming(platform, ownerId, MAX_AT_ONCE),
    )
  },
  seed(platform, { hostId, isForChecks }) {
    if (isForChecks) seedSchedule(platform, hostId)
  },
}
