/*
 * Joins the parts of digital rewards into one family: it subscribes to the events that earn
 * rewards, registers the handler for summaries and adds the routes for users and staff.
 */
import type { Family } from '../../platform'
import { grantSignupBonus } from './grants'
import { rewardRoutes } from './rewardRoutes'
import { rewardsAdminRoutes } from './rewardsAdminRoutes'
import { rewardSessions } from './rewardSessions'
import { tellSummaries } from './rewardSummaries'

/** Digital rewards: earned by using Studio, kept in the ledger. */
export const rewardsFamily: Family = {
  routes(api, platform) {
    platform.events.follow('account.created', 'welcome-reward', ({ ownerId }) =>
      grantSignupBonus(platform, ownerId),
    )
    rewardSessions(platform)
    tellSummaries(platform)
    rewardRoutes(api, platform)
    rewardsAdminRoutes(api, platform)
  },
  // The seeded host gets the same bonus by a direct call.
  seed: (platform, { hostId }) => grantSignupBonus(platform, hostId),
}
