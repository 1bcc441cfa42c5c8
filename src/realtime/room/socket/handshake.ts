import type { SocketAuthSource } from './createSocketAuthSource'

const SOCKET_CONNECT_TIMEOUT_MS = 50_000

/** Codes of a refused handshake that blame its credential, and whether they mean that the session is over. */
const CREDENTIAL_ERRORS: Readonly<Record<string, { isTerminal: boolean }>> = {
  INVALID_SOCKET_SESSION: { isTerminal: true },
  SOCKET_SESSION_REVOKED: { isTerminal: true },
  SOCKET_ACCOUNT_INACTIVE: { isTerminal: true },
  SOCKET_AUTH_UNAVAILABLE: { isTerminal: false },
  INVALID_SOCKET_ADMISSION: { isTerminal: false },
  SOCKET_ADMISSION_USER_MISMATCH: { isTerminal: false },
}

/** After "transport", the socket client retries; after the others, `installHandshakeRetry`. */
export type SocketHandshakeErrorKind = 'transport' | 'credential' | 'retryable'

/** How every room socket connects. Add `autoConnect: false` and `forceNew: true` for a connection of its own. */
export function socketHandshakeOptions({ auth }: Partial<Pick<SocketAuthSource, 'auth'>> = {}) {
  return {
    transports: ['polling', 'websocket'],
    tryAllTransports: true,
    reconnection: true,
    reconnectionAttempts: Infinity,
    reconnectionDelay: 1_000,
    reconnectionDelayMax: 5_000,
    timeout: SOCKET_CONNECT_TIMEOUT_MS,
    ...(auth ? { auth } : {}),
  }
}

/** The code that the server gave with its refusal; null when it gave none. */
export function readHandshakeErrorCode(error: unknown): string | null {
  const code = (error as { data?: { code?: unknown } | null } | null)?.data?.code
  return typeof code === 'string' ? code : null
}

export function classifyHandshakeError(error: unknown, active: boolean): SocketHandshakeErrorKind {
  if (active) return 'transport'
  return Object.hasOwn(CREDENTIAL_ERRORS, readHandshakeErrorCode(error) ?? '') ? 'credential' : 'retryable'
}

/** Whether the server says that the session behind the offered token is over. */
export function isTerminalSocketCredentialError(error: unknown): boolean {
  return CREDENTIAL_ERRORS[readHandshakeErrorCode(error) ?? '']?.isTerminal === true
}

/** How long to wait after a refused handshake, in milliseconds; `attempt` counts from 0. */
export function handshakeRetryDelay(attempt?: number, { credentialDropped = false } = {}): number {
  if (credentialDropped) return 250
  const failures = Number(attempt)
  return Math.min(1_000 * 2 ** (failures > 0 ? failures : 0), 5_000)
}
