import { handleSessionRejected } from '@/lib/api/apiRequest'
import { logger } from '@/lib/logging/logger'
import { getAuthToken } from '@/lib/session/tokenStore'
import type { SocketAuthSource } from './createSocketAuthSource'
import type { ConnectError, LinkEvents } from './HandoffSocket'
import {
  classifyHandshakeError,
  handshakeRetryDelay,
  isTerminalSocketCredentialError,
  readHandshakeErrorCode,
} from './handshake'

interface HandshakeRejection {
  readonly code: string | null
  readonly kind: 'credential' | 'retryable'
  /** The next attempt goes without the refused token. */
  readonly credentialDropped: boolean
  readonly delayMs: number
}

interface RetryOptions {
  /** Names the socket in the log. */
  label: string
  /** False once the owner has stopped for good. */
  shouldRetry: () => boolean
  /** The source of the socket's credentials, when it offers any. */
  authSource?: SocketAuthSource
  /** How long to stay away after the server closed the connection. */
  closedDelayMs?: () => number
  onRejected?: (rejection: HandshakeRejection) => void
}

interface LinkListening {
  (event: 'connect', listener: LinkEvents['connect']): unknown
  (event: 'connect_error', listener: LinkEvents['connect_error']): unknown
  (event: 'disconnect', listener: LinkEvents['disconnect']): unknown
}

interface RetriedSocket {
  readonly active: boolean
  readonly connect: () => unknown
  readonly on: LinkListening
  readonly off: LinkListening
}

/** Drops a token that the server refused, and tells the page when the server says that its session is over. */
function dropCredential(error: ConnectError, authSource: SocketAuthSource): boolean {
  const sent = authSource.lastSent()
  if (sent && sent === getAuthToken() && isTerminalSocketCredentialError(error)) {
    void handleSessionRejected('socket', sent)
  }
  return authSource.rejectLastSent()
}

/**
 * Connects again where the socket client gives up: after a refused handshake, and when the server
 * closed the connection. Returns the function that ends it.
 */
export function installHandshakeRetry(
  socket: RetriedSocket,
  { label, shouldRetry, authSource, closedDelayMs = () => 1_000, onRejected }: RetryOptions,
): () => void {
  let attempt = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const connectAfter = (delayMs: number) => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      if (shouldRetry()) socket.connect()
    }, delayMs)
  }
  const onConnect = () => {
    attempt = 0
    clearTimeout(timer)
  }
  const onConnectError = (error: ConnectError) => {
    const kind = classifyHandshakeError(error, socket.active)
    if (kind === 'transport' || !shouldRetry()) return
    const credentialDropped = kind === 'credential' && !!authSource && dropCredential(error, authSource)
    const delayMs = handshakeRetryDelay(attempt, { credentialDropped })
    attempt += 1
    const rejection = { code: readHandshakeErrorCode(error), kind, credentialDropped, delayMs }
    logger.warn(`[${label}] Socket handshake rejected, reconnecting`, rejection)
    connectAfter(delayMs)
    onRejected?.(rejection)
  }
  const onDisconnect = (reason: string) => {
    if (reason === 'io server disconnect' && shouldRetry()) connectAfter(closedDelayMs())
  }

  socket.on('connect', onConnect)
  socket.on('connect_error', onConnectError)
  socket.on('disconnect', onDisconnect)
  return () => {
    clearTimeout(timer)
    socket.off('connect', onConnect)
    socket.off('connect_error', onConnectError)
    socket.off('disconnect', onDisconnect)
  }
}
