/*
 * Passes a host's `execute` and `look` socket events to the room tools and sends each result back
 * through the event's acknowledgement.
 */
import type { OxaActionResult } from '@protocol/oxa/tools'
import { text } from '@/lib/language/text'
import type { RoomSocket } from '@/realtime/room/client/RoomCore'
import type { OxaRoomTools } from './OxaRoomTools'

const NOT_LOADED: OxaActionResult = { ok: false, message: text("That didn't work.") }

/** Answers the assistant's requests on a host's socket. The tools are loaded with the first one. */
export function answerOxaRequests(
  socket: RoomSocket,
  loadTools: () => Promise<OxaRoomTools>,
  signal: AbortSignal,
): void {
  let tools: Promise<OxaRoomTools> | null = null
  for (const kind of ['execute', 'look'] as const) {
    const hear = (request: unknown, acknowledge?: (result: OxaActionResult) => void) => {
      tools ??= loadTools()
      // Runs only when loading fails: it drops the shared promise so that the next request loads
      // again, while this one is answered with NOT_LOADED.
      const giveUp = () => {
        tools = null
        return NOT_LOADED
      }
      void tools.then((loaded) => loaded[kind](request), giveUp).then(acknowledge)
    }
    socket.on(`oxa:${kind}`, hear)
    signal.addEventListener('abort', () => socket.off(`oxa:${kind}`, hear))
  }
}
