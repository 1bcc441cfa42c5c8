import type { RoomAnswer, RoomPayload, RoomRequestName } from '@protocol/room/events'
import type { DeliverySocket } from './DeliverySocket'

interface TimedSocket {
  emit(event: string, payload: unknown, answer: (error: Error | null, reply?: unknown) => void): unknown
}

/**
 * What came back, an empty answer as an empty record; null when none came in time or the connection
 * broke.
 */
export type MaybeAnswer<Name extends RoomRequestName> = Partial<Exclude<RoomAnswer<Name>, void>> | null

/** Sends once. Only a connected socket may be used: the request would otherwise be lost. */
export function sendWithAnswer<Name extends RoomRequestName>(
  socket: DeliverySocket,
  event: Name,
  payload: RoomPayload<Name>,
  timeoutMs: number,
): Promise<MaybeAnswer<Name>> {
  return new Promise((resolve) => {
    const timed = socket.timeout(timeoutMs) as TimedSocket
    timed.emit(event, payload, (error, reply) => resolve(error ? null : ((reply ?? {}) as MaybeAnswer<Name>)))
  })
}
