import { statusOf } from '@/lib/api/ApiError'
import { functionsApi } from '@/lib/api/functionsApi'
import { logger } from '@/lib/logging/logger'
import { getAuthToken } from '@/lib/session/tokenStore'

const FLUSH_INTERVAL_MS = 60_000
const NOTHING = { speaker_seconds: 0, chat_messages: 0, reactions_given: 0, reactions_received: 0 }

type Counts = typeof NOTHING
export type EngagementCounter = keyof Counts

/** Counts how much one signed-in person takes part in one event, and reports each count once. */
export class EngagementTracker {
  readonly #eventId: string
  /** What no request carries yet. Counts of a failed request come back here. */
  #unsent = { ...NOTHING }
  #rejectedToken: string | null = null

  constructor(eventId: string) {
    this.#eventId = eventId
  }

  /** Reports the arrival, then what is new at intervals, and the rest when the signal aborts. */
  start(isMuted: () => boolean, signal: AbortSignal): void {
    void this.#report('join ping', { ...NOTHING, join_time: new Date().toISOString(), is_final: false })
    const timers = [
      setInterval(() => isMuted() || this.count('speaker_seconds'), 1_000),
      setInterval(() => void this.flush(), FLUSH_INTERVAL_MS),
    ]
    signal.addEventListener('abort', () => {
      timers.forEach(clearInterval)
      void this.flush(true)
    })
  }

  count(counter: EngagementCounter, amount = 1): void {
    this.#unsent[counter] += amount
  }

  async flush(isFinal = false): Promise<void> {
    const counts = this.#unsent
    if (!isFinal && !Object.values(counts).some(Boolean)) return
    this.#unsent = { ...NOTHING }
    if (await this.#report('flush', { ...counts, is_final: isFinal })) return
    for (const [counter, amount] of Object.entries(counts)) this.count(counter as EngagementCounter, amount)
  }

  async #report(what: string, payload: object): Promise<boolean> {
    const token = getAuthToken()
    if (!token || token === this.#rejectedToken) return false
    try {
      await functionsApi.invoke('trackEngagement', { event_id: this.#eventId, ...payload })
      return true
    } catch (error) {
      if (statusOf(error) === 401) this.#rejectedToken = token
      logger.warn(`[EngagementTracker] ${what} failed:`, error)
      return false
    }
  }
}
