import { idText } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'

/** Short, because a press may wait for it. */
const TIMEOUT_MS = 5_000

/**
 * The event that a room holds now; empty without one. The page's address names none if its host has
 * only opened the room, and the event before if they have stayed for this one.
 */
export async function findHeldEvent(roomKey: string, signal?: AbortSignal): Promise<string> {
  const path = `/webinar-viewer/${encodeURIComponent(roomKey)}/status`
  const { webinarId } = await requestJson(path, { signal, failsOn: 'status', timeoutMs: TIMEOUT_MS })
  return idText(webinarId)
}
