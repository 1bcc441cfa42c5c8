import type { RequestAnswer, RoomAnswer, RoomPayload, RoomRequestName } from '@protocol/room/events'
import { translate } from '@/lib/language/translate'
import { isRoomLinkReady, type DeliverySocket } from './DeliverySocket'
import { sendWithAnswer } from './sendWithAnswer'

const ROOM_REQUEST_TIMEOUT_MS = 10_000
/** A request whose connection does not come back within this time is not sent at all. */
const ROOM_REQUEST_HOLD_MS = 15_000

/** The room's answer; without `ok` it has an `error` that can be shown. */
export type RoomReply<Name extends RoomRequestName> = Partial<Exclude<RoomAnswer<Name>, void>> &
  ({ ok: true; error?: string } | { ok: false; error: string })

/** Waits until the room can answer. False when it could not for too long. */
function waitForRoomLink(socket: DeliverySocket): Promise<boolean> {
  if (isRoomLinkReady(socket)) return Promise.resolve(true)
  const held = (socket.heldRoomRequests ??= new Set())
  return new Promise((resolve) => {
    const finish = (isReady: boolean) => {
      clearTimeout(timer)
      held.delete(release)
      resolve(isReady)
    }
    const release = () => finish(true)
    const timer = setTimeout(() => finish(false), ROOM_REQUEST_HOLD_MS)
    held.add(release)
  })
}

/** Lets the held requests go, once the room can answer again. */
export function releaseHeldRoomRequests(socket: DeliverySocket): void {
  if (!isRoomLinkReady(socket)) return
  for (const release of socket.heldRoomRequests ?? []) release()
}

/** Asks the room once, as soon as it can answer. Never rejects. */
export async function emitRoomRequest<Name extends RoomRequestName>(
  socket: DeliverySocket | null | undefined,
  event: Name,
  payload: RoomPayload<Name>,
  timeoutMs = ROOM_REQUEST_TIMEOUT_MS,
): Promise<RoomReply<Name>> {
  const fail = (error: string, reply: object = {}) => ({ ...reply, ok: false, error }) as RoomReply<Name>
  if (!socket) return fail(translate('Not connected to the meeting server.'))
  if (!(await waitForRoomLink(socket)))
    return fail(
      translate("Room controls didn't reconnect in time, so nothing changed. Try again in a moment."),
    )

  const reply: RequestAnswer | null = await sendWithAnswer(socket, event, payload, timeoutMs)
  if (!reply) return fail(translate('The action timed out. Check your connection and try again.'))
  if (reply.ok) return { ...reply, ok: true } as RoomReply<Name>
  return fail(translate(reply.error || 'The action was not accepted by the meeting server.'), reply)
}
