import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { USERS } from '../../accounts/users/users'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'

/** Whether patients come one after the other: in a clinic's visits, and in a doctor's personal room. */
export const isForPatients = ({ platform }: Live, { state, ownerId }: LiveRoom): boolean =>
  state?.sessionType === 'meeting' && isClinicTelehealthAccount(platform.records.of(USERS).get(ownerId))
