import { senderName } from '../accounts/users/senderName'
import { TEAM_MEMBERS, type User, USERS } from '../accounts/users/users'
import type { Stored } from '../ground/storage/records'
import type { Platform } from '../platform'
import type { Copy } from './copies/copyRecord'
import { managesContracts } from './requests'

type Ground = Pick<Platform, 'records'>

/** The workspace's owner, or an active member of its team. */
export function findColleague({ records }: Ground, ownerId: string, userId: string): Stored<User> | null {
  const belongs = userId === ownerId || records.of(TEAM_MEMBERS).find({ userId, ownerId, status: 'active' })
  return belongs ? records.of(USERS).get(userId) : null
}

/** Whether somebody of this address has left the workspace's team since then, and is not back. */
export function hasLeftSince({ records }: Ground, ownerId: string, email: string, since: string): boolean {
  const place = records.of(TEAM_MEMBERS).find({ ownerId, email }, { descending: true })
  return place?.status === 'removed' && place.updatedAt > since
}

/**
 * Who is told what a copy needs: its sender, or the workspace's owner if the sender no longer manages its
 * contracts.
 */
export function managerAddressOf(platform: Platform, { ownerId, sender }: Pick<Copy, 'ownerId' | 'sender'>) {
  const colleague = findColleague(platform, ownerId, sender.userId)
  const manages = colleague && managesContracts(platform.callers.describeUser(colleague))
  return (manages ? colleague : platform.records.of(USERS).need(ownerId)).email
}

/** Who writes to a copy's people and gets their answers: its sender, or the workspace's owner once the sender has left. */
export function writerOf(ground: Ground, { ownerId, sender }: Pick<Copy, 'ownerId' | 'sender'>) {
  if (findColleague(ground, ownerId, sender.userId)) return { name: sender.name, email: sender.email }
  const owner = ground.records.of(USERS).need(ownerId)
  return { name: senderName(owner), email: owner.email }
}
