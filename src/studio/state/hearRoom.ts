import type { RoomNotices } from '@protocol/room/events'
import type { Studio } from './Studio'
import { watch } from './watch'

/** Hears one kind of notice on whichever connection the page has to its room, until the signal aborts. */
export function hearRoom<Name extends keyof RoomNotices>(
  { room }: Pick<Studio, 'room'>,
  name: Name,
  listener: (notice: RoomNotices[Name]) => void,
  signal: AbortSignal,
): void {
  let heard = room.get().socket
  // TypeScript can't tell that the listener is the one of this name.
  const hear = listener as never
  const stop = () => heard?.off(name, hear)
  const listen = (socket: typeof heard) => {
    stop()
    heard = socket
    socket?.on(name, hear)
  }
  watch(room, ({ socket }) => socket, listen, signal)
  signal.addEventListener('abort', stop)
}
