/*
 * Connects accounts to the platform: it registers their routes and, for checks only, fills the
 * host's workspace with a team. The deletions are opened once and handed to the routes that need
 * them.
 */
import type { Family, Platform } from '../../platform'
import { deletionRoutes } from '../deletion/deletionRoutes'
import { openDeletions } from '../deletion/deletions'
import { forgetPerson } from '../deletion/forgetPerson'
import { keepBillingHistory } from '../deletion/keepBillingHistory'
import { photoRoute } from './photoRoute'
import { profileRoutes } from './profileRoutes'
import { seedPerson } from './seedPerson'
import { signInRoutes } from './signInRoutes'
import { type TeamMember, TEAM_MEMBERS } from './users'

export const accountsFamily: Family = {
  routes(api, platform) {
    const deletions = openDeletions(platform)
    signInRoutes(api, platform)
    profileRoutes(api, platform)
    photoRoute(api, platform)
    forgetPerson(platform)
    keepBillingHistory(platform)
    deletionRoutes(api, platform, deletions)
  },
  seed(platform, { hostId, isForChecks }) {
    if (isForChecks) seedTeam(platform, hostId)
  },
}

/** People with each role in a workspace, and some without one. */
function seedTeam(platform: Platform, hostId: string) {
  const person = seedPerson(platform, hostId)
  const members = platform.records.of(TEAM_MEMBERS)
  // `place` is spread last, so its status replaces the default "active". Without room ids, a
  // member who lacks `allRooms` may act in no room at all.
  const join = (name: string, place: Pick<TeamMember, 'role' | 'allRooms'> & Partial<TeamMember>) => {
    const user = person(name)
    members.create({
      ownerId: hostId,
      userId: user.id,
      email: user.email,
      name,
      status: 'active',
      roomIds: [],
      ...place,
    })
  }
  join('Ada Admin', { role: 'admin', allRooms: true })
  join('Rosa Roomadmin', { role: 'admin', allRooms: false })
  join('Cole Cohost', { role: 'cohost', allRooms: false })
  // Only active members count when a caller is described, so this person and the removed one have
  // no role in the host's workspace.
  join('Sasha Suspended', { role: 'cohost', allRooms: false, status: 'suspended' })
  join('Remy Removed', { role: 'cohost', allRooms: false, status: 'removed' })
  person('Nora Norole')
  // Without a membership, an owner works in a workspace under their own id, apart from the host's.
  person('Other Owner', { ownsWorkspace: true })
  person('Stella Staff', { adminRole: 'super_admin', ownsWorkspace: true })
  person('Vera Viewer', { adminRole: 'viewer', ownsWorkspace: true })
  // Has no old password, so setting a first one sends no notice.
  person('Paula Passwordless', { passwordHash: null })
}
