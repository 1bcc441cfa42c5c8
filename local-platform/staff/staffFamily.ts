/*
 * Joins the staff features into one family that adds their routes and seeds their data. Most
 * subjects receive routes that are already guarded, while the affiliate routes are given the bare
 * api. A deploy is recorded both when data is seeded and when the server is ready.
 */
import type { Family } from '../platform'
import { accountViewRoutes } from './account-view/accountViewRoutes'
import { affiliateAdminRoutes } from './affiliates/affiliateAdminRoutes'
import { seedPayoutReview } from './affiliates/seedPayoutReview'
import { announcementEditorRoutes } from './announcements/editorRoutes'
import { staffRoutes } from './guard/staffRoutes'
import { recordDeploy } from './operations/changelog'
import { operationsRoutes } from './operations/operationsRoutes'
import { overviewRoutes } from './overview/overviewRoutes'
import { pellixRoutes } from './pellix/pellixRoutes'
import { mfaHelpRoutes } from './queues/mfaHelpRoutes'
import { ticketRoutes } from './queues/ticketRoutes'
import { seedStaff } from './seedStaff'
import { accessRoutes } from './users/accessRoutes'
import { userRoutes } from './users/userRoutes'

/**
 * These only get the guarded routes, so that none can forget to check the role or write the audit
 * log.
 */
const SUBJECTS = [
  overviewRoutes,
  operationsRoutes,
  userRoutes,
  accessRoutes,
  accountViewRoutes,
  ticketRoutes,
  mfaHelpRoutes,
  announcementEditorRoutes,
  pellixRoutes,
]

/** What the platform's own people do, below `/admin`. */
export const staffFamily: Family = {
  routes(api, platform) {
    const routes = staffRoutes(api, platform)
    for (const addRoutes of SUBJECTS) addRoutes(routes, platform)
    // Takes the api itself instead of the guarded routes, which is why it isn't in the list above.
    affiliateAdminRoutes(api, platform)
    api.addHook('onReady', async () => recordDeploy(platform))
  },
  seed(platform, { hostId, isForChecks }) {
    recordDeploy(platform)
    // The deploy above is recorded for every seed, but the staff and the payout review exist only
    // in the data for checks.
    if (!isForChecks) return
    // One transaction, so that the two sets of data are stored together.
    platform.records.transaction(() => {
      seedStaff(platform, hostId)
      seedPayoutReview(platform, hostId)
    })
  },
}
