/*
 * Takes a manager from connecting to being accepted, and keeps the list fresh afterwards. A
 * connect sends a join; an initial list means yes and starts the poll, while a denial leads to
 * another try or finally to `hostRefused`. List requests and commands depend on `hostChecked`,
 * which is set here. After a rate limit, `reconnect` begins a recovery that ends with a whole
 * list, a final denial or the timeout.
 */
import { text } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { Timer } from '@/realtime/room/client/connection/Timer'
import {
  isServerClockFresh,
  recordServerClockSample,
  requestServerClockPing,
} from '@/realtime/room/socket/serverClock'
import type { FollowedList } from './followWaitingList'
import type { HostConnection } from './HostConnection'

const WAITING_LIST_POLL_MS = 2_500
const MANAGER_ACCESS_RETRY_LIMIT = 5
const MANAGER_ACCESS_RETRY_STEP_MS = 1_500
const MANAGER_ACCESS_RETRY_CAP_MS = 5_000
const RATE_LIMIT_RECOVERY_TIMEOUT_MS = 10_000

const RECONNECTION_FAILED = text('Reconnection failed. Check your connection and try again.')
const ACCESS_DENIED = text(
  'Waiting room access was denied. You may no longer have permission to manage this room.',
)

export interface ManagerAccess {
  /** Reconnects after the rate limiter cut the connection. */
  readonly reconnect: () => void
  /** Whether the rate limiter keeps the page from connecting by itself. */
  readonly isStopped: () => boolean
}

/** Asks on each connection to be accepted as a manager, and polls the list from then on. */
export function followManagerAccess(connection: HostConnection, list: FollowedList): ManagerAccess {
  const { socket, store, life } = connection
  const retry = new Timer(life)
  const poll = new Timer(life)
  const recovery = new Timer(life)
  // Counted apart, so that refusals marked retryable don't use up the limited tries of the others.
  const refusals = { passing: 0, final: 0 }
  let isStopped = false

  const forgetRefusals = () => {
    retry.stop()
    refusals.passing = 0
    refusals.final = 0
  }
  const joinAgainAfter = (ms: number) =>
    retry.start(ms, () => {
      // If the connection dropped during the pause, nothing is sent: the `connect` handler joins
      // anyway.
      if (socket.connected) connection.join()
    })
  const failRecovery = (problem: string) => {
    // Without a recovery under way, a denial puts no reconnection error on the screen.
    if (!store.get().rateLimitRecovering) return
    recovery.stop()
    store.set({ rateLimitRecovering: false, rateLimitRecoveryError: problem })
  }

  socket.on('connect', () => {
    socket.hostChecked = false
    list.forgetRevision()
    list.dropAnswers()
    forgetRefusals()
    isStopped = false
    store.set({ isConnected: true })
    connection.join()
  })
  socket.on('disconnect', () => {
    socket.cancelHandoff()
    socket.hostChecked = false
    list.dropAnswers()
    poll.stop()
    // During a move between servers the screen goes on showing a connection, until
    // `release:delayed` takes that back.
    if (!socket.releaseMoving) store.set({ isConnected: false })
  })
  socket.on('release:delayed', () => store.set({ isConnected: false }))

  socket.on('waiting-room-update', ({ type }) => {
    if (type !== 'initial-list') return
    if (!isServerClockFresh()) requestServerClockPing(socket)
    socket.hostChecked = true
    socket.hostRefused = false
    socket.roomServicePaused = false
    forgetRefusals()
    poll.repeat(WAITING_LIST_POLL_MS, () => {
      list.request()
      return false
    })
    store.set({ isConnected: true, hasReceivedList: true, roomServiceUnavailable: false })
    if (!store.get().rateLimitRecovering) return
    recovery.stop()
    store.set({ rateLimited: false, rateLimitRecovering: false, rateLimitRecoveryError: null })
  })

  socket.on('waiting-room-access-denied', ({ retryable }) => {
    if (retryable) {
      refusals.passing += 1
      // The pauses are 1,500, 3,000 and 4,500 ms, then 5,000 ms from the fourth refusal on, with
      // no limit on the tries.
      joinAgainAfter(Math.min(MANAGER_ACCESS_RETRY_STEP_MS * refusals.passing, MANAGER_ACCESS_RETRY_CAP_MS))
      return
    }
    logger.warn('[WaitingRoom] Manager access denied by server')
    socket.hostChecked = false
    poll.stop()
    store.set({ isConnected: false, hasReceivedList: false, waitingParticipants: [] })
    // Five denials lead to new joins after 1.5, 3, 4.5, 6 and 7.5 s. The sixth sets `hostRefused`,
    // and commands that are still waiting then end with `manager_denied`.
    if (refusals.final < MANAGER_ACCESS_RETRY_LIMIT) {
      refusals.final += 1
      joinAgainAfter(MANAGER_ACCESS_RETRY_STEP_MS * refusals.final)
    } else {
      socket.hostRefused = true
      failRecovery(ACCESS_DENIED)
    }
  })

  socket.on('meeting-state:force-disconnect', ({ reason }) => {
    if (reason !== 'rate_limited') return
    logger.warn('[WaitingRoomHost] Force-disconnected by server rate limiter')
    // Also holds back the handshake retry and the move to another server; the next `connect` lifts
    // it.
    isStopped = true
    store.set({ rateLimited: true })
  })
  socket.on('halvo:pong', ({ tServer, t0 }) => recordServerClockSample(tServer, t0))

  const reconnect = () => {
    store.set({ rateLimitRecovering: true, rateLimitRecoveryError: null })
    // Runs on after the socket has connected, because only a whole list completes the recovery.
    recovery.start(RATE_LIMIT_RECOVERY_TIMEOUT_MS, () => failRecovery(RECONNECTION_FAILED))
    // An earlier recovery may have failed with the socket still open. Then there is nothing to
    // connect, and a join is enough.
    if (socket.connected) connection.join()
    else socket.connect()
  }
  return { reconnect, isStopped: () => isStopped }
}
