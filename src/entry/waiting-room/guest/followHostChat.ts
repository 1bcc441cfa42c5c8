import type { WaitingRoomMessage } from '@protocol/room/waitingRoom'
import { logger } from '@/lib/logging/logger'
import type { GuestConnection } from './GuestConnection'

/** A message without an answer after this time counts as not sent. */
const SEND_PATIENCE_MS = 8_000

/** The talk with the host, the guest's own lines included: the server sends them back. */
export function followHostChat({ socket, store, target, life }: GuestConnection): void {
  const { meetingId, odId } = target

  socket.on('waiting-room-join-complete', () => {
    socket.emit('get-waiting-room-chat', { meetingId, odId }, (messages) => {
      if (!life.aborted && Array.isArray(messages) && messages.length > 0) store.set({ messages })
    })
  })
  socket.on('waiting-room-chat', (message) => {
    const isKnown = store.get().messages.some(({ id }) => id === message.id)
    if (!isKnown) store.change('messages', (messages) => [...messages, message])
  })
}

/**
 * Sends the host a message, and returns whether it arrived. The proof is the server's answer or the
 * message itself, which comes back even if the connection broke before the answer.
 */
export function sendToHost(connection: GuestConnection, said: string): Promise<boolean> {
  const { socket, store, target, life } = connection
  const message = said.trim()
  if (!message) return Promise.resolve(false)
  if (!socket.connected) {
    logger.warn('[WaitingRoom] Cannot send message: socket is not connected')
    return Promise.resolve(false)
  }
  const isTheLine = (line: WaitingRoomMessage) => !line.fromHost && line.message === message
  const countLines = () => store.get().messages.filter(isTheLine).length
  const before = countLines()

  return new Promise((resolve) => {
    const finish = (hasArrived: boolean, problem = 'Unknown error') => {
      clearTimeout(timer)
      stopListening()
      life.removeEventListener('abort', giveUp)
      if (!hasArrived) logger.error('[WaitingRoom] Failed to send message to host', problem)
      resolve(hasArrived)
    }
    const giveUp = () => finish(countLines() > before)
    const timer = setTimeout(giveUp, SEND_PATIENCE_MS)
    const stopListening = store.subscribe(() => {
      if (countLines() > before) finish(true)
    })
    life.addEventListener('abort', giveUp)

    const { meetingId, odId } = target
    const { odName } = connection.person()
    socket.emit('waiting-room-chat-to-host', { meetingId, odId, odName, message }, (answer) => {
      if (answer?.ok) finish(true)
      else finish(false, answer?.message)
    })
  })
}
