import {
  CONTRACT_FINAL_PDF_MAX_BYTES,
  CONTRACT_JSON_MAX_BYTES,
  CONTRACT_SIGNATURE_PNG_MAX_BYTES,
  isRoomId,
} from '@protocol/contracts/formats'
import { API_BASE_URL } from '@/lib/settings/appParams'
import type { ContractsConnection } from '../../core/api/resolveContractsUrl'
import { discardBody, parseJsonBytes, readCappedStream } from '../../core/client/bytes'
import { type CallOptions, PRIVATE_REQUEST, REQUEST_KEY_HEADER } from '../../core/client/contractRequest'
import { contractErrorCode, ContractsApiError } from '../../core/client/errors'
import { WORDED_RECIPIENT_CODES } from '../../signing/messages'
import { insist } from '../../signing/session/signingApi'

export interface LiveClientOptions extends ContractsConnection {
  /** The user's session token, for the launch alone; read for each. */
  readonly token?: string | null
  /** Asked for each request, because the room renews its grants. */
  admissionGrant?: () => string | null
  roomId?: string
  sessionId?: string
  /** True while the caller's account, room and session are those that the client was built for. */
  isCurrent?: () => boolean
  /** Empty for the main stage. */
  stageScope?: () => string | null | undefined
}

interface LiveCall extends CallOptions {
  method?: 'POST'
  body?: object
  requestKey?: string
  headers?: Record<string, string>
  /** With the session token, instead of the room's admission. */
  asUser?: boolean
}

const LONGEST_GRANT = 4096

const ANSWERS = {
  pdf: { type: 'application/pdf', cap: CONTRACT_FINAL_PDF_MAX_BYTES },
  png: { type: 'image/png', cap: CONTRACT_SIGNATURE_PNG_MAX_BYTES },
  json: { type: 'application/json', cap: CONTRACT_JSON_MAX_BYTES },
  refusal: { type: 'application/json', cap: 1024 },
}

/** Of a refusal only these codes reach a screen. */
const KNOWN_CODES = new Set([
  ...WORDED_RECIPIENT_CODES,
  'too_many_live_recipients',
  'no_live_recipients',
  'recipient_resolution_failed',
  'not_authorized',
  'template_revision_changed',
  'template_not_found',
  'template_not_ready',
  'team_role_unassigned',
  'invalid_expiry',
  'recipient_email_already_set',
])

/** The only 403 that keeps its code: hosts can solve it by confirming their address. */
const ADDRESS_UNPROVED = 'sender_address_unproved'

function refusalOf(status: number, body: Uint8Array): ContractsApiError {
  let code = ''
  try {
    code = contractErrorCode(parseJsonBytes(body))
  } catch {
    // A body that cannot be read names no code.
  }
  if (status === 403)
    return new ContractsApiError(code === ADDRESS_UNPROVED ? code : 'live_recipient_not_authorized', status)
  return new ContractsApiError(KNOWN_CODES.has(code) ? code : 'contracts_unavailable', status)
}

/** The routine behind every live operation: it bounds each body, and drops answers that outlive the session. */
export function createLiveRequest(options: LiveClientOptions) {
  const { roomId = '', sessionId = '', fetchImpl = fetch, apiBase = API_BASE_URL } = options

  const isWanted = (signal?: AbortSignal) =>
    isRoomId(roomId) && isRoomId(sessionId) && Object.is(options.isCurrent?.(), true) && !signal?.aborted

  function credentials(asUser?: boolean): Record<string, string> {
    if (asUser) {
      const { token } = options
      insist(token, 'contracts_unavailable')
      return { Authorization: `Bearer ${token}` }
    }
    const grant = options.admissionGrant?.()
    insist(grant && grant.length <= LONGEST_GRANT, 'live_recipient_not_authorized')
    return { 'X-Halvo-Admission': grant, 'X-Contract-Room': roomId, 'X-Contract-Live-Session': sessionId }
  }

  function send(path: string, { method, body, requestKey, headers, asUser, signal }: LiveCall) {
    const isPng = body instanceof Blob
    return fetchImpl(`${apiBase.replace(/\/$/, '')}/contracts-v1/live${path}`, {
      ...PRIVATE_REQUEST,
      method: method ?? 'GET',
      headers: {
        ...credentials(asUser),
        ...headers,
        ...(body && { 'Content-Type': isPng ? 'image/png' : 'application/json' }),
        ...(requestKey && { [REQUEST_KEY_HEADER]: requestKey }),
      },
      body: isPng ? body : JSON.stringify(body),
      signal,
    })
  }

  async function exchange(path: string, kind: keyof typeof ANSWERS, call: LiveCall) {
    const check = () => insist(isWanted(call.signal), 'contracts_unavailable')
    check()
    const response = await send(path, call)
    const { type, cap } = ANSWERS[response.ok ? kind : 'refusal']
    if (!response.body || !response.headers.get('content-type')?.toLowerCase().startsWith(type)) {
      discardBody(response)
      check()
      throw new ContractsApiError('invalid_response')
    }
    const bytes = await readCappedStream(response.body, { cap, signal: call.signal, check })
    if (!response.ok) throw refusalOf(response.status, bytes)
    return bytes
  }

  return {
    isWanted,
    json: async <Answer>(path: string, call: LiveCall) =>
      parseJsonBytes(await exchange(path, 'json', call)) as Answer,
    file: async (path: string, kind: 'pdf' | 'png', { signal }: CallOptions) =>
      new Blob([await exchange(path, kind, { signal })], { type: ANSWERS[kind].type }),
  }
}
