/*
 * Puts one question to the room again and again until the answer is final, the time is up or
 * nobody wants it any more. Each round first looks at the link, sends with a short limit, and
 * turns what came back into a reply whose reason decides between returning and another round.
 * Callers therefore get failures as values to inspect.
 */
import type { RoomAnswer, RoomPayload, RoomRequestName } from '@protocol/room/events'
import { wait } from '@/lib/async/wait'
import { isRoomLinkReady } from '../../delivery/DeliverySocket'
import { sendWithAnswer } from '../../delivery/sendWithAnswer'
import type { RoomCore } from '../RoomCore'

const ANSWER_WAIT_MS = 2_500
const PAUSE_MS = 250
/** Failures that may pass in a moment, so the request is repeated. */
const PASSING_REASONS = ['socket_error', 'empty_response', 'not_joined', 'verification_unavailable']

type Reply<Name extends RoomRequestName> = Partial<Exclude<RoomAnswer<Name>, void>> & {
  reason?: string
  retryable?: boolean
}

interface PatientRequest {
  timeoutMs: number
  /** The session that the request belongs to. */
  sessionId?: string
  isCurrent?: () => boolean
  /** What to send once an answer was lost: the request may have been carried out. */
  afterLostAnswer?: RoomRequestName
}

/** Repeats the request until the answer is final. Never rejects; a failure has a reason. */
export async function requestRoomAnswer<Name extends RoomRequestName>(
  room: RoomCore,
  event: Name,
  payload: Omit<RoomPayload<Name>, 'meetingId'>,
  { timeoutMs, sessionId, isCurrent = () => true, afterLostAnswer }: PatientRequest,
): Promise<Reply<Name>> {
  const { socket, inputs } = room
  const isWanted = () => room.isLive() && (!sessionId || room.getSessionId() === sessionId) && isCurrent()
  // One deadline covers all tries and pauses, so time spent without a ready link counts too.
  const deadline = performance.now() + timeoutMs
  // This is what the caller gets if the link was not ready once before the deadline.
  let last: Reply<Name> = { reason: 'socket_not_connected' } as Reply<Name>
  let name: RoomRequestName = event

  while (isWanted()) {
    const leftMs = deadline - performance.now()
    if (leftMs <= 0) return last
    if (isRoomLinkReady(socket)) {
      const question = { ...payload, meetingId: inputs.meetingId } as unknown as RoomPayload<Name>
      // The last try is cut to the time left: with 1000 ms to go it waits 1000 ms, not 2500.
      const answer = await sendWithAnswer(socket, name as Name, question, Math.min(ANSWER_WAIT_MS, leftMs))
      // An answer that comes after the session changed is dropped, so it cannot be applied to the
      // next one.
      if (!isWanted()) break
      last = readReply<Name>(answer)
      const isPassing = !!last.retryable || PASSING_REASONS.includes(last.reason ?? '')
      if (!isPassing) return last
      const isLost = last.reason === 'socket_error' || last.reason === 'empty_response'
      // The new name stays for all later rounds, with the same payload.
      if (isLost && afterLostAnswer) name = afterLostAnswer
    }
    await wait(PAUSE_MS, room.stay)
  }
  return { reason: 'session_changed' } as Reply<Name>
}

function readReply<Name extends RoomRequestName>(answer: unknown): Reply<Name> {
  if (!answer) return { reason: 'socket_error' } as Reply<Name>
  const reply = answer as Reply<Name> & { allowed?: boolean; success?: boolean; code?: string }
  // A bare { success: false } tells nothing final, so it becomes 'empty_response' and is asked
  // again.
  const isAnswer = reply.allowed === true || reply.success === true || !!reply.reason || !!reply.code
  if (isAnswer) return { ...reply, reason: reply.reason || reply.code }
  return { reason: 'empty_response', retryable: reply.retryable } as Reply<Name>
}
