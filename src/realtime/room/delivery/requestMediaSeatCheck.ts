import type { HandoffSocket } from '../socket/HandoffSocket'
import type { DeliverySocket } from './DeliverySocket'
import { sendWithAnswer } from './sendWithAnswer'

/** What the page knows about the room's answers to media-seat questions; kept on the socket. */
export interface MediaSeatCheckState {
  /** The connection that was asked. */
  mediaSeatCheckOn?: string
  mediaSeatCheckSupported?: boolean
  mediaSeatProbeSentAt?: number
}

const ANSWER_WAIT_MS = 10_000

/** Finds out, once for each connection, whether the room can say who holds a media seat. */
export async function requestMediaSeatCheck(
  socket: DeliverySocket & Pick<HandoffSocket, 'id'> & MediaSeatCheckState,
  meetingId: string,
): Promise<void> {
  const connection = socket.id
  if (!socket.connected || !connection || socket.mediaSeatCheckOn === connection) return
  socket.mediaSeatCheckOn = connection
  socket.mediaSeatCheckSupported = false
  socket.mediaSeatProbeSentAt = Date.now()
  const question = { meetingId, probe: true } as const
  const answer = await sendWithAnswer(socket, 'meeting-state:media-seat-check', question, ANSWER_WAIT_MS)
  if (answer?.supported && socket.id === connection) socket.mediaSeatCheckSupported = true
}
