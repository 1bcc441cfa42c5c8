import { idText } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { createLive, type Live } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { hearRoom } from '../state/hearRoom'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'
import { watch } from '../state/watch'

/** Short, because a press may wait for it. */
const TIMEOUT_MS = 5_000

interface HeldEvent extends Live<string> {
  /** Asks the room now, and returns the answer. Without one, the last answer counts. */
  ask: () => Promise<string>
}

function followHeldEvent(studio: Studio): HeldEvent {
  const { room, webinarId } = studio.entry.get()
  const { get, set, subscribe } = createLive(webinarId)
  const ask = async () => {
    const path = `/webinar-viewer/${encodeURIComponent(room.key)}/status`
    try {
      const answer = await requestJson(path, { failsOn: 'status', timeoutMs: TIMEOUT_MS })
      set(idText(answer.webinarId) || webinarId)
    } catch (error) {
      logger.warn("[Studio] Could not ask for the room's event:", error)
    }
    return get()
  }
  const { signal: life } = new AbortController()
  const askInside = (sessionId: string) => void (sessionId && ask())
  watch(studio.room, (now) => (now.isRoomJoinConfirmed && now.liveSessionId) || '', askInside, life)
  hearRoom(studio, 'meeting-state:session-changed', () => void ask(), life)
  return { get, subscribe, ask }
}

/**
 * The id of the event that the room holds. Everything in the Studio asks here, and not the page's
 * address: that names no event if its host has only opened the room, and the event before if they
 * have stayed for this one. While the room holds none, the event in the address counts.
 */
export const heldEventOf = studioPart(followHeldEvent)
