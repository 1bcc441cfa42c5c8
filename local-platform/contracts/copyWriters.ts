import { isClosed } from '../accounts/users/closedAccounts'
import { findColleague } from '../accounts/users/colleagues'
import { senderName } from '../accounts/users/senderName'
import { USERS } from '../accounts/users/users'
import type { Platform } from '../platform'
import type { Copy } from './copies/copyRecord'
import { managesContracts } from './requests'

/**
 * Who is told what a copy needs: its sender, or the workspace's owner if the sender no longer manages its
 * contracts, or can't sign in.
 */
export function managerAddressOf(platform: Platform, { ownerId, sender }: Pick<Copy, 'ownerId' | 'sender'>) {
  const colleague = findColleague(platform, ownerId, sender.userId)
  const manages =
    colleague && !isClosed(colleague) && managesContracts(platform.callers.describeUser(colleague))
  return (manages ? colleague : platform.records.of(USERS).need(ownerId)).email
}

/** Who writes to a copy's people and gets their answers: its sender, or the workspace's owner once the sender has left. */
export function writerOf(
  ground: Pick<Platform, 'records'>,
  { ownerId, sender }: Pick<Copy, 'ownerId' | 'sender'>,
) {
  if (findColleague(ground, ownerId, sender.userId)) return { name: sender.name, email: sender.email }
  const owner = ground.records.of(USERS).need(ownerId)
  return { name: senderName(owner), email: owner.email }
}
