/** What a page does when the room refuses its join, and when it tells the person. */

export type AdmissionRecovery = 'retry-join' | 'refresh-session' | 'ask-door'

/** Why the room refuses a join, and what helps. */
const ADMISSION_RECOVERIES = {
  active_identity_in_use: 'retry-join',
  socket_session_identity_mismatch: 'refresh-session',
  admission_grant_required: 'retry-join',
  admission_identity_required: 'retry-join',
  admission_identity_mismatch: 'retry-join',
  state_unavailable: 'retry-join',
  session_state_unavailable: 'retry-join',
  door_changed: 'ask-door',
  meeting_locked: 'retry-join',
  room_finishing: 'retry-join',
} as const satisfies Record<string, AdmissionRecovery>

type AdmissionRefusalCode = keyof typeof ADMISSION_RECOVERIES

const ADMISSION_REFUSAL_CODES = Object.keys(ADMISSION_RECOVERIES) as readonly AdmissionRefusalCode[]

const ROOM_REFUSALS: readonly AdmissionRefusalCode[] = ['door_changed', 'meeting_locked', 'room_finishing']

/** Refusals that doubt who the page is. Those in `ROOM_REFUSALS` are about the room. */
const IDENTITY_REFUSAL_REASONS: ReadonlySet<unknown> = new Set(
  ADMISSION_REFUSAL_CODES.filter((code) => !ROOM_REFUSALS.includes(code)),
)

/** Window event with {meetingId}: the door's rules changed, somebody must ask for a new grant. */
export const ASK_DOOR_EVENT = 'halvo:ask-door'

const ADMISSION_RETRY_BACKOFF_MS: readonly number[] = [2_000, 4_000, 8_000, 8_000, 8_000]
const LATER_RETRIES_MS = 15_000

/** The pause while the room closes its last session. It does not count as a failed attempt. */
export const ROOM_FINISHING_RETRY_MS = 1_000

/** Identity refusals mostly heal by themselves; only one that lasts this long is shown. */
const IDENTITY_REFUSAL_HOLD_MS = 35_000

export function admissionRecoveryFor(reason: unknown): AdmissionRecovery {
  const isKnown = typeof reason === 'string' && Object.hasOwn(ADMISSION_RECOVERIES, reason)
  return isKnown ? ADMISSION_RECOVERIES[reason as AdmissionRefusalCode] : 'retry-join'
}

/** How long to wait before joining again; `attempt` counts from 0. */
export function admissionRefusalRetryDelay(attempt: number): number {
  const retries = Number.isInteger(attempt) && attempt > 0 ? attempt : 0
  return ADMISSION_RETRY_BACKOFF_MS[retries] ?? LATER_RETRIES_MS
}

function isIdentityRefusal(reason: unknown): boolean {
  return IDENTITY_REFUSAL_REASONS.has(reason)
}

/** Since when the room has been refusing this identity without a break. */
export interface IdentityRefusalHold {
  readonly reason: string | null
  readonly since: number
}

export const NO_IDENTITY_REFUSAL: IdentityRefusalHold = Object.freeze({ reason: null, since: 0 })

export function holdIdentityRefusal(
  hold: IdentityRefusalHold,
  reason: string | null,
  now: number,
): IdentityRefusalHold {
  if (!isIdentityRefusal(reason)) return NO_IDENTITY_REFUSAL
  return { reason, since: hold.reason && hold.since ? hold.since : now }
}

/** In how many milliseconds the refusal is shown: 0 means now, null that there is none. */
export function identityRefusalShowDelay(hold: IdentityRefusalHold, now: number): number | null {
  return hold.reason && hold.since ? Math.max(0, hold.since + IDENTITY_REFUSAL_HOLD_MS - now) : null
}
