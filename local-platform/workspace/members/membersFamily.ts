import { USERS } from '../../accounts/users/users'
import type { Family } from '../../platform'
import { addClientMember, CLIENT_MEMBERS, setMemberStatus } from './clientMembers'
import { memberRoutes } from './memberRoutes'

const SEEDED = [
  ['Amara Okafor', 'active'],
  ['Bruno Teixeira', 'flagged'],
  ['Chloe Martin', 'active'],
  ['Dmitri Volkov', 'suspended'],
  ['Elif Demir', 'active'],
] as const

/** Accounts that a client makes for others and looks after. */
export const membersFamily: Family = {
  routes(api, platform) {
    const { events, records } = platform
    memberRoutes(api, platform)

    events.on('account.deleting', ({ ownerId }) => {
      const members = records.of(CLIENT_MEMBERS)
      for (const { id, ownerId: clientId, name, email } of members.list({ userId: ownerId })) {
        members.remove(id)
        events.announce('record.deleted', clientId ?? '', { kind: CLIENT_MEMBERS.name, id, name, email })
      }
      // The members of a client that is gone keep their accounts, and nobody is left who could lift a suspension.
      for (const { userId } of members.list({ ownerId }))
        records.of(USERS).update(userId, { clientId: undefined, isSuspendedByClient: undefined })
    })
  },

  seed(platform, { hostId, isForChecks }) {
    for (const [name, status] of isForChecks ? SEEDED : []) {
      const email = `${name.toLowerCase().replace(' ', '.')}@members.example.com`
      setMemberStatus(platform, addClientMember(platform, hostId, { name, email }), status)
    }
  },
}
