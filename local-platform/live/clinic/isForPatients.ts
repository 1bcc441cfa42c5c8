import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { USERS } from '../../accounts/users/users'
import { sessionsIn } from '../../events/eventRecords'
import { needsRegistration } from '../../events/eventSettings'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'

export const isOfClinic = ({ platform }: LivePlatform, { ownerId }: Pick<LiveRoom, 'ownerId'>): boolean =>
  isClinicTelehealthAccount(platform.records.of(USERS).get(ownerId))

/**
 * Whether patients come one after the other: in a clinic's visits, and in a doctor's personal room.
 * People who have registered for a class come together.
 */
export function isForPatients(live: LivePlatform, room: LiveRoom): boolean {
  const event = sessionsIn(live.platform).get(room.state?.eventId ?? '')
  const isClass = event !== null && needsRegistration(live.platform, event)
  return room.state?.sessionType === 'meeting' && isOfClinic(live, room) && !isClass
}
