/** How often an attendee's page asks to be let in and, once it is in, whether it still may stay. */

const ADMISSION_PENDING_POLL_MS = 5_000
const ADMISSION_MIN_POLL_MS = 10_000
const ADMISSION_DEFAULT_HEARTBEAT_S = 30

const RETRY_BASE_MS = 2_000
const RETRY_LIMIT_MS = 30_000

const isPositive = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0

export interface AdmissionRetry {
  /** The server's `Retry-After`. Values above the longest retry delay are ignored. */
  retryAfterMs?: number | null
  /** Counts from 0. */
  attempt?: number
}

/**
 * How long to wait before asking again after a refusal or a failure. The delay is random, so that a
 * whole audience never asks at the same moment.
 */
export function admissionRetryDelay(
  { retryAfterMs, attempt = 0 }: AdmissionRetry = {},
  random = Math.random,
): number {
  const isFollowed = isPositive(retryAfterMs) && retryAfterMs <= RETRY_LIMIT_MS
  const delayMs = isFollowed
    ? Math.max(retryAfterMs, RETRY_BASE_MS)
    : Math.min(RETRY_BASE_MS * 2 ** attempt, RETRY_LIMIT_MS)
  return Math.round(delayMs * (0.75 + random() / 2))
}

export interface AdmissionState {
  pending?: boolean
  heartbeatSeconds?: number | null
}

export function admissionPollInterval({ pending = false, heartbeatSeconds }: AdmissionState): number {
  if (pending) return ADMISSION_PENDING_POLL_MS
  const seconds = isPositive(heartbeatSeconds) ? heartbeatSeconds : ADMISSION_DEFAULT_HEARTBEAT_S
  return Math.max(ADMISSION_MIN_POLL_MS, seconds * 1000)
}

export const isEndedWebinarStatus = (status: unknown): boolean =>
  typeof status === 'string' && ['ended', 'completed'].includes(status.trim().toLowerCase())
