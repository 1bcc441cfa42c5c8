import { GRANTS } from '../../../accounts/oauth/grants'
import type { Platform } from '../../../platform'
import { WEBHOOKS } from '../../webhooks/outboundWebhooks'
import { API_KEYS } from './apiKeys'

/** Ends what programs may do for somebody: their API keys, connections and hooks. Answers whether there was any. */
export function forgetPrograms({ records }: Pick<Platform, 'records'>, userId: string): boolean {
  const ended = records.together(() => [
    records.of(API_KEYS).removeWhere({ userId }),
    records.of(GRANTS).removeWhere({ ownerId: userId }),
    records.of(WEBHOOKS).removeWhere({ userId }),
  ])
  return ended.some((count) => count > 0)
}
