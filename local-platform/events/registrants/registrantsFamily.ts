/*
 * Connects request paths to the functions that answer them: each group of routes registers itself
 * on the shared api, while the two handlers for figures are written out here. Both pass the
 * request through needManagedSession and hand the session it returns to a counting function.
 */
import { bodyOf, type IdRequest } from '../../ground/http/fields'
import type { Family } from '../../platform'
import { followQuestions } from './followQuestions'
import { needManagedSession } from './managedSession'
import { campaignRoutes, registrationRecordRoutes } from './recordRoutes'
import { oneRegistrantRoutes, registrantListRoutes } from './registrantRoutes'
import { seedRegistrants } from './seedRegistrants'
import { countWebinarStats, summarizeSources } from './webinarStats'

/** The host's side of registration: the list, decisions about people, follow-up campaigns and the numbers. */
export const registrantsFamily: Family = {
  routes(api, platform) {
    registrantListRoutes(api, platform)
    oneRegistrantRoutes(api, platform)
    registrationRecordRoutes(api, platform)
    campaignRoutes(api, platform)
    followQuestions(platform)

    // The session is looked up before the counting starts, because it is an argument. The id comes
    // from the body here, and from the path in the route below.
    api.post('/functions/analytics.getWebinarStats', (request) =>
      countWebinarStats(platform, needManagedSession(platform, request, bodyOf(request).text('webinarId'))),
    )

    api.get('/rooms/webinars/:id/attribution-summary', (request: IdRequest) =>
      summarizeSources(platform, needManagedSession(platform, request, request.params.id)),
    )
  },
  seed(platform, { hostId, isForChecks }) {
    if (isForChecks) seedRegistrants(platform, hostId)
  },
}
