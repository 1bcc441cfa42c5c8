import { idText } from '@protocol/fields'

export type ReplayStatus = 'ready' | 'processing' | 'unavailable'

const normalizeReplayStatus = (status: unknown): ReplayStatus =>
  status === 'ready' || status === 'processing' ? status : 'unavailable'

/** Whether visitors can reach a replay, now or once it is prepared. */
export function isReplayAccessPossible(status: unknown, access: unknown, shareToken: unknown = ''): boolean {
  const isForRegistered = status === 'ready' && access === 'registration'
  return idText(shareToken) !== '' || status === 'processing' || isForRegistered
}

/** The status that counts for visitors: a replay that nobody can reach is none. */
export function effectiveReplayStatus(
  status: unknown,
  access: unknown,
  shareToken: unknown = '',
): ReplayStatus {
  const known = normalizeReplayStatus(status)
  const isReachable = access === 'registration' || idText(shareToken) !== ''
  return known === 'ready' && !isReachable ? 'unavailable' : known
}
