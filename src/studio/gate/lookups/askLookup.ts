import { recordOf, type AnyRecord } from '@protocol/fields'
import { isRetryableLookupStatus } from '@/entry/links/refusals/refusalScreens'
import { readRetryAfter } from '@/lib/api/readRetryAfter'
import { limitSignal } from '@/lib/async/limitSignal'
import { logger } from '@/lib/logging/logger'
import { API_BASE_URL } from '@/lib/settings/appParams'

const LOOKUP_TIMEOUT_MS = 10_000
const LOOKUP_RETRIES = 2
const LONGEST_PAUSE_MS = 15_000

/** A lookup that the server answered with a failure. */
export class LookupError extends Error {
  readonly status: number
  readonly retryAfterMs: number
  /** There is no such room. */
  readonly permanent: boolean

  constructor(message: string, { status, headers }: Response) {
    super(message)
    this.status = status
    this.retryAfterMs = (readRetryAfter(headers) ?? 0) * 1_000
    this.permanent = status === 400
  }
}

interface Lookup {
  signal: AbortSignal
  headers: Record<string, string>
  failure: string
}

/** One lookup on the way into a room. When many arrive at once the server names a pause, which a failure carries. */
export async function askLookup(path: string, { signal, headers, failure }: Lookup): Promise<AnyRecord> {
  const limited = limitSignal(signal, LOOKUP_TIMEOUT_MS)
  const response = await fetch(API_BASE_URL + path, { headers, cache: 'no-store', signal: limited })
  if (response.ok) return recordOf(await response.json())
  logger.warn('[Studio] Room lookup failed:', response.status, response.statusText)
  throw new LookupError(failure, response)
}

/** How the gate's lookups are kept and tried again: once for each visit, and never behind the back of a meeting. */
export const LOOKUP_POLICY = {
  staleTime: Infinity,
  gcTime: 0,
  networkMode: 'always',
  retry: (failures: number, error: Error) =>
    failures < LOOKUP_RETRIES && isRetryableLookupStatus(error instanceof LookupError ? error : {}),
  retryDelay: (failures: number, error: Error) =>
    Math.min(LONGEST_PAUSE_MS, (error instanceof LookupError && error.retryAfterMs) || 500 * 2 ** failures),
} as const
