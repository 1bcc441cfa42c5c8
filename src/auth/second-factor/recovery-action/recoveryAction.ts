import { isRecord } from '@protocol/fields'
import { requestReply } from '@/lib/api/requestJson'
import { resolveAuthSessionApiBase } from '@/lib/session/authSessionRequests'
import { AUTH_SESSION_OPTIONS } from '../../session/authSessionOptions'

export type RecoveryAction = 'confirm' | 'cancel'

/** "rate" and "retry" can be pressed again; the others have used the link up. */
export type RecoveryOutcome =
  | { readonly phase: 'done'; readonly waitUntil?: number }
  | { readonly phase: 'retry' | 'rate' | 'expired' | 'closed' }

export interface RecoveryActionAnswer {
  readonly status: number
  readonly payload: unknown
}

/**
 * Confirms or cancels a recovery, as the emailed link says. Nobody is signed in here, so the
 * request carries neither cookies nor the page's address.
 */
export async function postRecoveryAction(
  action: RecoveryAction,
  token: string,
  signal?: AbortSignal,
): Promise<RecoveryActionAnswer> {
  const { status, body } = await requestReply(`/auth/mfa/recovery/${action}`, {
    base: resolveAuthSessionApiBase(AUTH_SESSION_OPTIONS),
    method: 'POST',
    body: { token },
    token: null,
    credentials: 'omit',
    cache: 'no-store',
    referrerPolicy: 'no-referrer',
    signal,
  })
  return { status, payload: body }
}

function readSuccess(
  action: RecoveryAction,
  { recovery, cancelled }: Record<string, unknown>,
): RecoveryOutcome {
  if (action === 'cancel') return { phase: cancelled === true ? 'done' : 'retry' }
  if (!isRecord(recovery) || recovery.state !== 'waiting') return { phase: 'retry' }
  const waitUntil = Number(recovery.waitUntil)
  return Number.isFinite(waitUntil) && waitUntil > 0 ? { phase: 'done', waitUntil } : { phase: 'done' }
}

/** What an answer means for the page. */
export function readRecoveryActionAnswer(
  action: RecoveryAction,
  { status, payload }: RecoveryActionAnswer,
): RecoveryOutcome {
  const data = isRecord(payload) ? payload : {}
  if (status >= 200 && status < 300 && data.success === true) return readSuccess(action, data)
  if (status === 400 && data.code === 'MFA_CHALLENGE_EXPIRED') return { phase: 'expired' }
  if (status === 409 && data.code === 'MFA_RECOVERY_UNAVAILABLE') return { phase: 'closed' }
  return { phase: status === 429 || data.code === 'MFA_RATE_LIMITED' ? 'rate' : 'retry' }
}
