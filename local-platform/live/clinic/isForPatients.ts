import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { USERS } from '../../accounts/users/users'
import { sessionsIn } from '../../events/eventRecords'
import { needsRegistration } from '../../events/eventSettings'
import type { Platform } from '../../platform'
import { anyColleagueOf, isKeptOutside } from '../../workspace/rooms/pastMeetings'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import type { LiveRoom } from '../rooms/liveRoom'

type Records = Pick<Platform, 'records'>

export const isOfClinic = ({ records }: Records, { ownerId }: Pick<LiveRoom, 'ownerId'>): boolean =>
  isClinicTelehealthAccount(records.of(USERS).get(ownerId))

/** Whether a room is a clinic's for visits, which opens only to people who were invited. */
export const isForVisits = ({ records }: Records, { id }: Pick<LiveRoom, 'id'>): boolean =>
  records.of(ROOMS).get(id)?.kind === 'visit'

/**
 * Whether patients come one after the other: in a clinic's visits, and in a doctor's personal room.
 * People who have registered for a class come together.
 */
export function isForPatients(
  platform: Records,
  room: Pick<LiveRoom, 'id' | 'ownerId' | 'state'>,
): boolean {
  const { state } = room
  if (state && isForVisits(platform, room)) return true
  if (state?.sessionType !== 'meeting' || !isOfClinic(platform, room)) return false
  const event = sessionsIn(platform).get(state.eventId ?? '')
  return event === null || !needsRegistration(platform, event)
}

/** Whether a room is a doctor's: for visits, or for meetings without an audience. */
const isDoctors = (platform: Records, room: Pick<LiveRoom, 'id' | 'ownerId'>): boolean =>
  isKeptOutside(platform, anyColleagueOf(room.ownerId), room)

/** Whether a doctor may expect a patient in a running meeting. Then others who come for a class knock. */
export const mayExpectPatient = (
  platform: Records,
  room: Pick<LiveRoom, 'id' | 'ownerId' | 'state'>,
): boolean => isForPatients(platform, room) && isDoctors(platform, room)

/**
 * Whether nobody may watch a room's meeting, because a doctor may be with a patient, who would not know
 * of them. A registration for it changes nothing in a doctor's room: colleagues who may not see
 * patients can switch it on.
 */
export const isClosedToAudience = (
  platform: Records,
  room: Pick<LiveRoom, 'id' | 'ownerId' | 'state'>,
): boolean =>
  isForPatients(platform, room) || (room.state?.sessionType === 'meeting' && isDoctors(platform, room))
