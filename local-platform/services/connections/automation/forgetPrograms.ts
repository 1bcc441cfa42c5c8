import { text } from '@/lib/language/text'
import { GRANTS } from '../../../accounts/oauth/grants'
import { noneOf } from '../../../ground/storage/conditions'
import type { Platform } from '../../../platform'
import { notify } from '../../../workspace/notifications/notificationsFamily'
import { WEBHOOKS } from '../../webhooks/outboundWebhooks'
import { findIntegratedAccount } from '../integrators'
import { API_KEYS } from './apiKeys'

/**
 * Tells a workspace's owner which programs stop because they used a colleague's keys or permission.
 * Otherwise nobody would know why.
 */
export function tellOfEndedPrograms({ records }: Pick<Platform, 'records'>, ownerId: string, userId: string) {
  const hasPrograms =
    records.of(API_KEYS).find({ ownerId, userId }) ??
    records.of(GRANTS).find({ ownerId: userId, accessDigest: noneOf([null]) })
  if (!hasPrograms) return
  notify({ records }, ownerId, {
    type: 'integration_paused',
    title: text('Connected programs have stopped working'),
    message: text(
      'A colleague had connected them, and that has ended. Give them new API keys, or connect them again.',
    ),
    actionUrl: '/Dashboard?tab=integrations',
  })
}

/**
 * Removes all access that somebody has given to programs: API keys, connections and hooks. Returns
 * whether there was any.
 */
export function forgetPrograms(platform: Platform, userId: string): boolean {
  const { records } = platform
  const ended = records.transaction(() => {
    const ownerId = findIntegratedAccount(platform, userId)
    if (ownerId && ownerId !== userId) tellOfEndedPrograms(platform, ownerId, userId)
    return [
      records.of(API_KEYS).removeWhere({ userId }),
      records.of(GRANTS).removeWhere({ ownerId: userId }),
      records.of(WEBHOOKS).removeWhere({ userId }),
    ]
  })
  return ended.some((count) => count > 0)
}
