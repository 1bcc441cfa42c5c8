import { textOf } from '@protocol/fields'
import { removeRegistration } from '../../events/registrations/decisions'
import { registrationsIn } from '../../events/registrations/registration'
import type { Platform } from '../../platform'
import { ENGAGEMENTS } from '../../workspace/engagement/engagementFamily'
import { LEADS } from '../../workspace/leads/leads'
import { reserveForNobody } from '../../workspace/rooms/formerAddresses'
import { removeRoom } from '../../workspace/rooms/roomAccess'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { RESETS } from '../password-reset/resets'
import { HELP_REQUESTS } from '../second-factor/recovery/helpRequests'
import { hasProvedAddress } from '../users/provedAddress'
import { USERS } from '../users/users'

/**
 * Before an account is deleted, ends the meetings in its rooms and removes what the person left at
 * other hosts' events.
 */
export function forgetPerson(platform: Platform) {
  const { events, records } = platform
  events.on('account.deleting', ({ ownerId }) => {
    for (const room of records.of(ROOMS).list({ ownerId })) removeRoom(platform, room)
    reserveForNobody(platform, ownerId)
  })
  events.on('account.deleting', ({ ownerId: userId, data }) => {
    records.of(ENGAGEMENTS).removeWhere({ userId })
    const email = textOf(data.email)
    const user = records.of(USERS).get(userId)
    // If the person has only typed this address, these records belong to somebody else.
    if (!email || !user || !hasProvedAddress(user)) return
    for (const registration of registrationsIn(platform).list({ email }))
      removeRegistration(platform, registration)
    records.of(LEADS).removeWhere({ signer: email })
    records.of(RESETS).removeWhere({ email })
    records.of(HELP_REQUESTS).removeWhere({ email })
  })
}
