/*
 * Keeps a socket open that asks to watch one run and passes on the news of its end. Each connect
 * sends the request anew, and an accepted request leads to onWatching, where the caller can poll
 * for an end that it missed while disconnected. Aborting the signal disconnects the socket.
 */
import type { RecapClientEvents, RecapServerEvents, WatchedRun } from '@protocol/room/recap'
import { Timer } from '@/realtime/room/client/connection/Timer'
import { openRoomConnection } from '@/realtime/room/socket/openRoomConnection'
import { watchSocketOnlineState } from '@/realtime/room/socket/watchSocketOnlineState'

const ANSWER_WAIT_MS = 5_000
const WATCH_RETRIES = 3

export interface RunEndListeners {
  /** The server watches the run from now on. It may have ended just before. */
  onWatching: () => void
  onEnded: () => void
}

const spread = (floorMs: number, spreadMs: number) => floorMs + Math.random() * spreadMs

/** Has the server say at once when a run ends, over a connection of its own that lasts until the signal aborts. */
export function watchRunEnd(
  run: WatchedRun,
  { onWatching, onEnded }: RunEndListeners,
  signal: AbortSignal,
): void {
  // An abort listener added to a signal that has already aborted would not fire, and the socket
  // would stay open.
  if (signal.aborted) return
  const socket = openRoomConnection<RecapServerEvents, RecapClientEvents>()
  const reconnect = new Timer(signal)
  const nextStep = new Timer(signal)
  let refusals = 0

  const connectIn = (ms: number) => reconnect.start(ms, () => socket.connected || socket.connect())
  // Sends up to four times per connection, with waits of 2, 4 and 8 s between, each lengthened by
  // up to 1 s.
  const sendWatch = (retries: number) => {
    if (!socket.connected) return
    socket.timeout(ANSWER_WAIT_MS).emit('session-recap:watch', run, (error, answer) => {
      if (!error && answer?.ok) nextStep.start(spread(0, 2_000), onWatching)
      else if (retries < WATCH_RETRIES)
        nextStep.start(spread(Math.min(2_000 * 2 ** retries, 10_000), 1_000), () => sendWatch(retries + 1))
    })
  }

  socket.on('connect', () => {
    refusals = 0
    sendWatch(0)
  })
  socket.on('session-recap:ended', ({ runStartMs }) => runStartMs === run.runStartMs && onEnded())
  socket.on('server:draining', () => {
    socket.disconnect()
    connectIn(spread(100, 1_400))
  })
  // A Socket.IO client doesn't reconnect by itself when the server closed the socket.
  socket.on('disconnect', (reason) => reason === 'io server disconnect' && connectIn(spread(1_000, 1_000)))
  // An active socket retries by itself. Otherwise the waits are 1, 2, 4 and then 5 s, until a
  // connect resets the count.
  socket.on('connect_error', () => socket.active || connectIn(Math.min(1_000 * 2 ** refusals++, 5_000)))
  signal.addEventListener('abort', () => socket.disconnect(), { once: true })
  watchSocketOnlineState(socket)
  socket.connect()
}
