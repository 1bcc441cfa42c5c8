import { logger } from '@/lib/logging/logger'
import { emitRoomRequest } from '../../delivery/emitRoomRequest'
import { readHandshakeErrorCode } from '../../socket/handshake'
import { installHandshakeRetry } from '../../socket/installHandshakeRetry'
import { isServerClockRough, recordServerClockSample } from '../../socket/serverClock'
import { watchSocketOnlineState } from '../../socket/watchSocketOnlineState'
import { ownSourceRoomId } from '../breakouts/followBreakouts'
import type { Roster } from '../people/Roster'
import type { RoomCore } from '../RoomCore'
import type { Snapshots } from '../snapshot/Snapshots'
import type { Joining } from './Joining'
import { noteLaunch } from './launches'
import type { Refusals } from './Refusals'
import { Timer } from './Timer'

/** A page that has not joined again after this time reads the room's state, which may tell why. */
const LATE_JOIN_MS = 2_000
const CLOCK_RETRY_MS = 1_000
const MAX_CLOCK_RETRIES = 5

interface Subjects {
  joining: Joining
  refusals: Refusals
  roster: Roster
  snapshots: Snapshots
}

/** Takes each new connection to a confirmed join. */
export function followConnection(room: RoomCore, { joining, refusals, roster, snapshots }: Subjects): void {
  const { socket, store, inputs, authSource, selfUnmute } = room
  const { meetingId } = inputs
  const lateRefresh = new Timer(room.stay)
  const askClock = followClock(room)

  socket.on('connect', () => {
    if (!room.isLive()) {
      socket.disconnect()
      return
    }
    askClock()
    roster.awaitList()
    if (authSource.current()) store.set({ accountSignInLapsed: false })
    const isReconnect = joining.begin()
    selfUnmute.noteConnected()
    if (isReconnect) lateRefresh.start(LATE_JOIN_MS, () => void snapshots.refresh('reconnect'))
  })
  socket.on('disconnect', () => joining.pause())
  socket.on('handoff:promoted', () => {
    roster.forgetEarly()
    watchSocketOnlineState(socket)
  })

  socket.on('meeting-state:join-saved', ({ joinAttemptId }) => joining.confirm(joinAttemptId))
  socket.on('meeting-state:admission-required', refusals.take)
  joining.onJoined = (hasMoved) => {
    refusals.forget()
    noteLaunch(room)
    store.set({ roomServiceUnavailable: false, accountSignInLapsed: false, isMeetingEnded: false })
    enterChannel(room)
    room.repeatMediaState()
    room.syncStage()
    void askSession(room)
    lateRefresh.stop()
    // The room reports changes only from now on. A snapshot read before may lack the latest ones.
    if (!hasMoved) void snapshots.refresh(snapshots.isMissing ? 'manual' : 'reconnect')
  }

  installHandshakeRetry(socket, {
    label: 'MeetingState',
    shouldRetry: room.isLive,
    authSource,
    onRejected: ({ credentialDropped }) => {
      const hasLapsed = credentialDropped && !!inputs.accountUserId && !authSource.current()
      if (hasLapsed) store.set({ accountSignInLapsed: true })
      joining.expectRejoin()
    },
  })
  socket.on('connect_error', (error) => {
    if (room.isLive() || socket.active) return
    const details = { meetingId, code: readHandshakeErrorCode(error) }
    logger.warn('[MeetingState] Socket handshake rejected after a terminal disconnect, not retrying', details)
  })
  watchSocketOnlineState(socket)
}

/** Timers and shared videos need the server's time exactly, so a slow answer is followed by a few more questions. */
function followClock({ socket, stay }: RoomCore): () => void {
  const retry = new Timer(stay)
  let retriesLeft = 0
  const ping = () => socket.emit('halvo:ping', { t0: Date.now() })
  socket.on('halvo:pong', ({ tServer, t0 }) => {
    recordServerClockSample(tServer, t0)
    if (isServerClockRough() && retriesLeft-- > 0) retry.start(CLOCK_RETRY_MS, ping)
  })
  socket.on('disconnect', () => retry.stop())
  return () => {
    retriesLeft = MAX_CLOCK_RETRIES
    ping()
  }
}

/** Once for each connection. */
function enterChannel(room: RoomCore): void {
  const { socket, inputs, self, store } = room
  const { meetingId, participantId } = inputs
  if (socket.roomChannelJoined) return
  socket.roomChannelJoined = true
  socket.emit('join-meeting', meetingId, participantId, self.name)
  const sourceRoomId = ownSourceRoomId(room)
  if (sourceRoomId) socket.emit('join-meeting', sourceRoomId, participantId, self.name)
  const { visitedRoomId: visitingRoomId } = store.get()
  // A guest who was made co-host may visit a breakout room, too.
  if (inputs.isHost || visitingRoomId)
    socket.emit('breakout:register-host', {
      meetingId,
      hostId: participantId,
      hostUserId: inputs.accountUserId ?? null,
      visitingRoomId,
    })
}

/** Presses and messages carry the session's id, so the page needs it even without a snapshot. */
async function askSession(room: RoomCore): Promise<void> {
  const { socket, inputs } = room
  const question = { meetingId: inputs.meetingId }
  const answer = await emitRoomRequest(socket, 'meeting-state:request-live-session-state', question)
  if ('sessionId' in answer) room.noteSession(answer.meetingStartedAt, answer.sessionId)
}
