import type { ServerToClientEvents } from '@protocol/room/events'
import type { TranslationRoomRequests, TranslationStateReply } from '@protocol/room/translation'
import type { HandoffSocket, Hearable } from '@/realtime/room/socket/HandoffSocket'

const ANSWER_WITHIN_MS = 8_000

/** One room connection. Whatever is built on it ends with its signal. */
export interface TranslationLink {
  socket: Pick<HandoffSocket, 'connected' | 'on' | 'off' | 'emit'>
  meetingId: string
  signal: AbortSignal
}

export type TranslationRequestName = Exclude<keyof TranslationRoomRequests, 'translation:audio'>
export type TranslationPayload<Name extends TranslationRequestName> = Omit<
  TranslationRoomRequests[Name]['payload'],
  'meetingId'
>

/**
 * Sends a request to the room. It never rejects: a missing connection or answer is also a reply.
 */
export function sendTranslationRequest<Name extends TranslationRequestName>(
  { socket, meetingId }: TranslationLink,
  event: Name,
  payload: TranslationPayload<Name>,
): Promise<TranslationStateReply> {
  if (!socket.connected) return Promise.resolve({ ok: false, reason: 'not_connected' })
  return new Promise((resolve) => {
    const limit = setTimeout(resolve, ANSWER_WITHIN_MS, { ok: false, reason: 'timeout' })
    socket.emit(
      event as 'translation:get-state',
      { ...payload, meetingId },
      (reply?: TranslationStateReply) => {
        clearTimeout(limit)
        resolve(reply ?? { ok: false, reason: 'no_ack' })
      },
    )
  })
}

type Heard = Hearable<ServerToClientEvents>

/** Listens for as long as the link lasts. What names another meeting is left out. */
export function hear<Name extends keyof Heard>(
  link: TranslationLink,
  event: Name,
  listener: Heard[Name],
): void {
  const { socket, meetingId, signal } = link
  const filtered = ((notice?: { meetingId?: string }) => {
    if ((notice?.meetingId ?? meetingId) === meetingId) (listener as (notice: unknown) => void)(notice)
  }) as Heard[Name]
  socket.on(event, filtered)
  signal.addEventListener('abort', () => socket.off(event, filtered))
}
