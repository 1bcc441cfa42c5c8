import { findColleague } from '../../accounts/users/colleagues'
import { type User, USERS } from '../../accounts/users/users'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { LiveRoom } from '../rooms/liveRoom'

/**
 * The account on somebody's page, if it is their own: it proves who they are, and people with one account are one
 * person. In a clinic's visit, a colleague's says nothing of the patient, because the front desk is signed in at the tablets.
 */
export function ownAccountOf(
  platform: Platform,
  { ownerId }: LiveRoom,
  { isPatient, userId }: { isPatient: boolean; userId: string | null | undefined },
): Stored<User> | null {
  const isFrontDesks = isPatient && findColleague(platform, ownerId, userId ?? '') !== null
  return isFrontDesks ? null : platform.records.of(USERS).get(userId ?? '')
}
