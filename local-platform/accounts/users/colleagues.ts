import { oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { TEAM_MEMBERS, type User, USERS } from './users'

type Ground = Pick<Platform, 'records'>

/** The workspace's owner, or an active member of its team. */
export function findColleague({ records }: Ground, ownerId: string, userId: string): Stored<User> | null {
  const belongs = userId === ownerId || records.of(TEAM_MEMBERS).find({ userId, ownerId, status: 'active' })
  return belongs ? records.of(USERS).get(userId) : null
}

/** Whether somebody of this address has left the workspace's team since then, and is not back. */
export function hasLeftSince({ records }: Ground, ownerId: string, email: string, since: string): boolean {
  // An invitation that they haven't accepted doesn't bring them back.
  const joined = { ownerId, email, status: oneOf(['active', 'removed']) }
  const place = records.of(TEAM_MEMBERS).find(joined, { descending: true })
  return place?.status === 'removed' && place.updatedAt > since
}
