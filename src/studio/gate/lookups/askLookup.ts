import type { AnyRecord } from '@protocol/fields'
import { isRetryableLookupStatus } from '@/entry/links/refusals/refusalScreens'
import { refusalIn, statusOf } from '@/lib/api/ApiError'
import { isReadLongAgo } from '@/lib/api/isReadLongAgo'
import { requestJson, type JsonRequest } from '@/lib/api/requestJson'
import { isLiveSessionPage } from '@/lib/live/liveSession'

const LOOKUP_TIMEOUT_MS = 10_000
const LOOKUP_RETRIES = 2
const LONGEST_PAUSE_MS = 15_000

/** Sends one of the gate's lookups. It carries no sign-in unless `token` is given. */
export const askLookup = (
  path: string,
  request: Pick<JsonRequest, 'signal' | 'headers' | 'token'>,
): Promise<AnyRecord> =>
  requestJson(path, {
    token: null,
    ...request,
    cache: 'no-store',
    timeoutMs: LOOKUP_TIMEOUT_MS,
    failsOn: 'status',
    mustBeJson: true,
  })

/**
 * The server's `Retry-After`, which it sends when many people arrive at once, or else a growing
 * pause.
 */
function pauseBeforeRetry(failures: number, error: Error): number {
  const askedMs = (refusalIn(error)?.retryAfter ?? 0) * 1_000
  return Math.min(LONGEST_PAUSE_MS, askedMs || 500 * 2 ** failures)
}

/**
 * A lookup runs once for each entry, and again for somebody who comes back to the door later. It is
 * tried again after failures, but never repeated during a meeting.
 */
export const LOOKUP_POLICY = {
  staleTime: Infinity,
  gcTime: 0,
  refetchOnReconnect: false,
  refetchOnWindowFocus: (query: Parameters<typeof isReadLongAgo>[0]) =>
    !isLiveSessionPage() && isReadLongAgo(query) && 'always',
  retry: (failures: number, error: Error) =>
    failures < LOOKUP_RETRIES && isRetryableLookupStatus({ status: statusOf(error) }),
  retryDelay: pauseBeforeRetry,
} as const
