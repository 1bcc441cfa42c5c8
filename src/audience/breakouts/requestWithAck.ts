import type { RequestAnswer, RoomPayload, RoomRequestName } from '@protocol/room/events'
import { toast } from '@/lib/toasts/toast'
import type { RoomSocket } from '@/realtime/room/client/RoomCore'
import { sendWithAnswer } from '@/realtime/room/delivery/sendWithAnswer'

const ANSWER_WAIT_MS = 8_000

export type AckOutcome = 'done' | 'offline' | 'timedOut' | 'refused'

/** Asks the room once, without waiting for a lost connection to come back. */
export async function requestWithAck<Name extends RoomRequestName>(
  socket: RoomSocket | undefined,
  event: Name,
  payload: RoomPayload<Name>,
): Promise<AckOutcome> {
  if (!socket?.connected) return 'offline'
  const answer: RequestAnswer | null = await sendWithAnswer(socket, event, payload, ANSWER_WAIT_MS)
  if (!answer) return 'timedOut'
  return answer.success ? 'done' : 'refused'
}

/** Tells the person that a request had no effect. */
export const showFailure = (title: string, description: string): void =>
  void toast.error(title, { description })
