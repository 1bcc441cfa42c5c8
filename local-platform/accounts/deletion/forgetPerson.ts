import { textOf } from '@protocol/fields'
import { removeRegistration } from '../../events/registrations/decisions'
import { registrationsIn } from '../../events/registrations/registration'
import type { Platform } from '../../platform'
import { ENGAGEMENTS } from '../../workspace/engagement/engagementFamily'
import { LEADS } from '../../workspace/leads/leads'
import { removeRoom } from '../../workspace/rooms/roomAccess'
import { ROOMS } from '../../workspace/rooms/roomRecord'

/** Before an account goes: ends the meetings in its rooms, and removes what the person left at other hosts' events. */
export function forgetPerson(platform: Platform) {
  const { events, records } = platform
  events.on('account.deleting', ({ ownerId }) => {
    for (const room of records.of(ROOMS).list({ ownerId })) removeRoom(platform, room)
  })
  events.on('account.deleting', ({ ownerId: userId, data }) => {
    const email = textOf(data.email)
    if (!email) return
    for (const registration of registrationsIn(platform).list({ email }))
      removeRegistration(platform, registration)
    records.of(LEADS).removeWhere({ signer: email })
    records.of(ENGAGEMENTS).removeWhere({ userId })
  })
}
