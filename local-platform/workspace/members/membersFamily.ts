import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { USERS } from '../../accounts/users/users'
import type { Stored } from '../../ground/storage/records'
import type { Family, Platform } from '../../platform'
import { type ClientMember, CLIENT_MEMBERS, seedMember, setMemberStatus } from './clientMembers'
import { memberRoutes } from './memberRoutes'

const SEEDED = [
  ['Amara Okafor', 'active'],
  ['Bruno Teixeira', 'flagged'],
  ['Chloe Martin', 'active'],
  ['Dmitri Volkov', 'suspended'],
  ['Elif Demir', 'active'],
] as const

function removeMember(
  { records, events }: Platform,
  { id, ownerId, userId, name, email }: Stored<ClientMember>,
  { isByStaff = false } = {},
) {
  records.of(CLIENT_MEMBERS).remove(id)
  const member = { id, name, email, hadJoined: userId !== null, isByStaff }
  events.announce('record.deleted', ownerId ?? '', { kind: CLIENT_MEMBERS.name, ...member })
}

/** Accounts that a client offers to others and looks after. */
export const membersFamily: Family = {
  routes(api, platform) {
    const { events, records } = platform
    memberRoutes(api, platform)

    // An account of one's own is an answer to all other offers.
    events.on(['account.created', 'address.proved'], ({ ownerId }) => {
      const user = records.of(USERS).get(ownerId)
      if (!user || !hasProvedAddress(user)) return
      for (const offer of records.of(CLIENT_MEMBERS).list({ email: user.email, userId: null }))
        removeMember(platform, offer)
    })

    // Clients search for their members by the name that they read.
    events.on('account.renamed', ({ ownerId: userId }) => {
      const members = records.of(CLIENT_MEMBERS)
      const { name } = records.of(USERS).need(userId)
      for (const { id } of members.list({ userId })) members.update(id, { name })
    })

    events.on('account.deleting', ({ ownerId, data }) => {
      const members = records.of(CLIENT_MEMBERS)
      const isByStaff = data.isByStaff === true
      for (const member of members.list({ userId: ownerId })) removeMember(platform, member, { isByStaff })
      // When a client's account is deleted, its members keep theirs. Suspensions end, because
      // nobody could end them later.
      for (const { userId } of members.list({ ownerId }))
        if (userId) records.of(USERS).update(userId, { clientId: undefined, isSuspendedByClient: undefined })
    })
  },

  seed(platform, { hostId, isForChecks }) {
    for (const [name, status] of isForChecks ? SEEDED : []) {
      const email = `${name.toLowerCase().replace(' ', '.')}@members.example.com`
      setMemberStatus(platform, seedMember(platform, hostId, { name, email }), status)
    }
  },
}
