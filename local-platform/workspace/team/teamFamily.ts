import { textOf } from '@protocol/fields'
import { isClosed } from '../../accounts/users/closedAccounts'
import { tellOfNewAccess } from '../../accounts/users/tellOfNewAccess'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { liveOf } from '../../live/live'
import { grantNewStanding } from '../../live/people/grantNewStanding'
import { withdrawLostStanding } from '../../live/people/withdrawLostStanding'
import type { Family } from '../../platform'
import { teamRoutes } from './teamRoutes'

/** The team of a workspace. Changed rights take effect at once, also in running meetings. */
export const teamFamily: Family = {
  routes(api, platform) {
    const { events, records } = platform
    teamRoutes(api, platform)

    events.on('access.changed', ({ ownerId, data }) => {
      const userId = textOf(data.userId)
      withdrawLostStanding(liveOf(platform), ownerId, userId)
      grantNewStanding(liveOf(platform), ownerId, userId)
      tellOfNewAccess(platform, userId)
    })

    // The owner may have given them another name, which stays.
    events.on('account.renamed', ({ ownerId: userId, data }) => {
      const [members, { name }] = [records.of(TEAM_MEMBERS), records.of(USERS).need(userId)]
      const place = members.find({ userId, status: 'active', name: textOf(data.before) })
      if (place) members.update(place.id, { name })
    })

    // A closed account's device may still come back as a guest, and would find its role in the meeting.
    events.on('sign-in.ended', ({ ownerId: userId, data }) => {
      const user = records.of(USERS).get(userId)
      if ((user && isClosed(user)) || data.reason === 'account_deletion')
        withdrawLostStanding(liveOf(platform), null, userId)
    })

    events.on('account.deleting', ({ ownerId }) => {
      const members = records.of(TEAM_MEMBERS)
      for (const { id, userId } of members.list({ ownerId, status: 'active' })) {
        members.update(id, { status: 'removed' })
        events.announce('access.changed', ownerId, { userId })
      }
    })
  },
}
