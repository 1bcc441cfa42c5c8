/*
 * Turns the server's answers into the guest's status and decides when to ask again. Each connect
 * sends a join; the answer then settles the matter, plans another join on the rejoin timer, or
 * leaves the guest waiting. The handlers share that timer, a second one that measures how long the
 * server has been unable to decide, and two delays that grow from try to try. Handlers that plan
 * or stop joins must keep these in step, since the returned function joins only when no join is
 * planned.
 */
import { logger } from '@/lib/logging/logger'
import { Timer } from '@/realtime/room/client/connection/Timer'
import type { GuestConnection } from './GuestConnection'
import { isWaitingOver, judgeAdmission } from './judgeAdmission'

/** How often somebody who is held back asks whether that has changed. */
const ADMISSION_HOLD_RECHECK_MS = 15_000
const HOLD_SPREAD_MS = 1_000
const POLICY_RETRY_MS = { first: 1_500, most: 15_000, spread: 750 }
const SESSION_RETRY_MS = { first: 5_000, most: 8_000, spread: 1_000 }
const POLICY_DELAYED_MS = 20_000

/**
 * Joins on each connection, and joins again until somebody has decided. Returns a function that
 * joins once more, unless a join is planned already.
 */
export function followAnswers(connection: GuestConnection): () => void {
  const { socket, store, life, isWaiting, isOurs } = connection
  const rejoin = new Timer(life)
  const patience = new Timer(life)
  const seenEventIds = new Set<string>()
  let policyRetryMs = POLICY_RETRY_MS.first
  let sessionRetryMs = SESSION_RETRY_MS.first

  // The random part spreads guests who were held back at the same moment. Connection and status
  // are checked when the timer fires, as both may have changed since; after a lost connection the
  // next connect joins anyway.
  const joinAgainAfter = (ms: number, spreadMs: number) =>
    rejoin.start(ms + Math.random() * spreadMs, () => {
      if (socket.connected && isWaiting()) connection.join()
    })
  const forgetDelays = () => {
    policyRetryMs = POLICY_RETRY_MS.first
    sessionRetryMs = SESSION_RETRY_MS.first
  }
  // Any real answer shows that the server can decide again, so the warnings about delay, outage
  // and unknown room go together.
  const noteAnswer = () => {
    patience.stop()
    socket.roomServicePaused = false
    store.set({ policyDelayed: false, roomServiceUnavailable: false, isRoomUnknown: false })
  }

  socket.on('connect', () => {
    if (!isWaiting()) return
    // The join below replaces the planned one, and a new connection starts again from the short
    // delays.
    rejoin.stop()
    forgetDelays()
    // During a move to another server the guest keeps the status on screen, so the change of
    // socket doesn't show.
    if (!socket.releaseMoving) store.set({ status: 'connecting' })
    connection.join()
  })
  socket.on('disconnect', () => {
    socket.cancelHandoff()
    rejoin.stop()
    if (isWaiting() && !socket.releaseMoving) store.set({ status: 'connecting' })
  })
  socket.on('release:delayed', () => {
    if (!isWaiting()) return
    // What is known of the host stays while the old socket still delivers notices; without a
    // connection it is unknown.
    store.set({ status: 'connecting', ...(socket.connected ? {} : { hostOnline: null }) })
  })

  // A notice that comes while a join is planned changes nothing, so a burst of them neither
  // postpones the join nor doubles the delay more than once.
  const tryLater = (notice: { meetingId: string }) => {
    if (!isOurs(notice) || !isWaiting() || rejoin.isRunning) return
    store.set({ status: 'connecting' })
    // Started by the first failure and left running through later ones: it measures 20 seconds
    // since the trouble began, not since the last try.
    if (!patience.isRunning) patience.start(POLICY_DELAYED_MS, () => store.set({ policyDelayed: true }))
    // Successive waits are 1.5, 3, 6, 12 and then 15 seconds, each with up to 0.75 seconds added.
    joinAgainAfter(policyRetryMs, POLICY_RETRY_MS.spread)
    policyRetryMs = Math.min(policyRetryMs * 2, POLICY_RETRY_MS.most)
  }
  socket.on('waiting-room-policy-unavailable', tryLater)
  socket.on('waiting-room-join-failed', (notice) => {
    tryLater(notice)
    if (!isOurs(notice) || !isWaiting()) return
    if (notice.reason === 'PARTICIPANT_ID_IN_USE') store.set({ isIdInUse: true })
    else store.set({ isRoomUnknown: true })
  })

  const waitForNext = (notice: { meetingId: string }) => {
    if (!isOurs(notice) || !isWaiting()) return
    noteAnswer()
    // Read before the status is overwritten: only a guest who was in "waiting" had a session to
    // lose. Once true, the flag outlasts further pending notices until a join completes.
    const { status, isBetweenSessions } = store.get()
    store.set({
      status: 'waiting-for-session',
      hostOnline: null,
      isBetweenSessions: isBetweenSessions || status === 'waiting',
    })
    // Successive waits are 5, 7.5 and then 8 seconds, plus up to one second.
    joinAgainAfter(sessionRetryMs, SESSION_RETRY_MS.spread)
    sessionRetryMs = Math.min(sessionRetryMs * 1.5, SESSION_RETRY_MS.most)
  }
  socket.on('waiting-room-session-pending', waitForNext)
  socket.on('waiting-room-join-complete', (notice) => {
    if (!isOurs(notice) || !isWaiting()) return
    noteAnswer()
    rejoin.stop()
    forgetDelays()
    store.set({ status: 'waiting', isBetweenSessions: false, registrationEmailsEnabled: null })
  })

  socket.on('admission-response', (response) => {
    noteAnswer()
    const verdict = judgeAdmission(response)
    const isFinal = isWaitingOver(verdict.status)
    // A hold may be lifted later, so the guest asks again even after the same answer.
    if (!isFinal) joinAgainAfter(ADMISSION_HOLD_RECHECK_MS, HOLD_SPREAD_MS)
    const { eventId } = response
    // An answer with a known id was applied before, so it is neither stored nor acknowledged
    // again. Answers without an id are applied each time.
    if (eventId && seenEventIds.has(eventId)) return
    if (eventId) seenEventIds.add(eventId)
    if (isFinal) rejoin.stop()
    store.set(verdict)
    if (verdict.status === 'admitted' && eventId && socket.connected) {
      const { meetingId, odId } = connection.target
      socket.emit('waiting-room-admission-ack', { meetingId, odId, eventId })
    }
  })
  socket.on('waiting-room-closed', (notice) => {
    // For somebody who comes for a later session, the end of the current one isn't the end of the
    // waiting: it counts as a pending session and the joins go on.
    if (connection.person().isLater) return waitForNext(notice)
    if (!isOurs(notice) || !isWaiting()) return
    patience.stop()
    rejoin.stop()
    store.set({ status: 'closed', policyDelayed: false })
  })
  socket.on('meeting-state:force-disconnect', ({ reason }) => {
    if (reason !== 'rate_limited') return
    logger.warn('[WaitingRoom] Force-disconnected by server rate limiter')
    rejoin.stop()
    store.set({ status: 'rate_limited' })
  })

  return () => {
    if (isWaiting() && !rejoin.isRunning) connection.join()
  }
}
