import { isRecord } from '@protocol/fields'
import {
  buildAuthSessionUrl,
  getAuthSessionCredentials,
  type AuthSessionOptions,
} from '@/lib/session/authSessionRequests'
import type { VerifiedFetch } from '../../human-verification/VerifiedFetch'
import { patientFetch } from '../../session/doorRequest'
import { MfaLoginError, type MfaAnswer } from './MfaLoginError'

/** How long one attempt of a recovery call may take. */
const ATTEMPT_MS = 15_000

export interface MfaCallOptions {
  readonly signal?: AbortSignal
  readonly authSessionOptions?: AuthSessionOptions
}

export interface GuardedCallOptions extends MfaCallOptions {
  /** The fetch of `useHumanVerification`, for calls that the platform guards with it. */
  readonly fetchImpl?: VerifiedFetch
}

export interface MfaRequestOptions extends GuardedCallOptions {
  /** The session of somebody who is signed in already. */
  readonly authToken?: string
}

/** The JSON record of an answer; anything else reads as an empty one. */
async function readData(response: Response): Promise<Record<string, unknown>> {
  try {
    const data: unknown = await response.json()
    return isRecord(data) ? data : {}
  } catch {
    return {}
  }
}

function requestOf(body: object, { signal, authSessionOptions, authToken }: MfaRequestOptions): RequestInit {
  return {
    method: 'POST',
    credentials: getAuthSessionCredentials(authSessionOptions),
    cache: 'no-store',
    headers: {
      'Content-Type': 'application/json',
      ...(authToken ? { Authorization: `Bearer ${authToken}` } : {}),
    },
    body: JSON.stringify(body),
    signal,
  }
}

/** One POST to the session API. Throws only what the fetch throws; a silent server counts as one out of reach. */
export async function postMfaRequest(
  path: string,
  body: object,
  options: MfaRequestOptions = {},
): Promise<MfaAnswer> {
  const url = buildAuthSessionUrl(path, options.authSessionOptions)
  const request = requestOf(body, options)
  const { fetchImpl } = options
  const response = fetchImpl ? await fetchImpl(url, request, patientFetch) : await patientFetch(url, request)
  return { response, data: await readData(response) }
}

/** As `postMfaRequest`, but it gives up after 15 s without an answer, or at once when aborted. */
export async function postMfaGuarded(
  path: string,
  body: object,
  { signal, authSessionOptions, fetchImpl }: GuardedCallOptions = {},
): Promise<MfaAnswer> {
  const call = new AbortController()
  const abort = () => call.abort()
  let timer: ReturnType<typeof setTimeout> | undefined

  /** Restarts the time for each attempt: a human check between two of them may take long. */
  const timedFetch: typeof fetch = async (address, init) => {
    clearTimeout(timer)
    timer = setTimeout(abort, ATTEMPT_MS)
    const response = await fetch(address, { ...init, signal: call.signal })
    if (!fetchImpl || response.status !== 403) return response
    const content = await response.text()
    clearTimeout(timer)
    return new Response(content, { status: response.status, headers: response.headers })
  }
  const send = async (): Promise<MfaAnswer> => {
    const url = buildAuthSessionUrl(path, authSessionOptions)
    const init = requestOf(body, { signal: call.signal, authSessionOptions })
    const response = fetchImpl ? await fetchImpl(url, init, timedFetch) : await timedFetch(url, init)
    return { response, data: await readData(response) }
  }
  const givenUp = new Promise<never>((_, reject) => {
    call.signal.addEventListener('abort', () => reject(new MfaLoginError('MFA_UNAVAILABLE', 0)))
  })

  signal?.addEventListener('abort', abort)
  if (signal?.aborted) abort()
  try {
    return await Promise.race([givenUp, send()])
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', abort)
  }
}
