import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { USERS } from '../../accounts/users/users'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'

export const isOfClinic = ({ platform }: LivePlatform, { ownerId }: Pick<LiveRoom, 'ownerId'>): boolean =>
  isClinicTelehealthAccount(platform.records.of(USERS).get(ownerId))

/** Whether patients come one after the other: in a clinic's visits, and in a doctor's personal room. */
export const isForPatients = (live: LivePlatform, room: LiveRoom): boolean =>
  room.state?.sessionType === 'meeting' && isOfClinic(live, room)
