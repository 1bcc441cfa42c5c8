import { type AnyRecord, recordOf } from '@protocol/fields'
import { askAgain } from '@/lib/async/askAgain'
import { wait } from '@/lib/async/wait'

/** A time between two bounds, so that the people of one room do not all ask at once. */
export const spreadMs = (least: number, most: number) => least + Math.random() * (most - least)

/** The pause after a failed read: 1.5 s, doubling up to 10 s. */
export const retryPauseMs = (failures: number) => Math.min(10_000, 1500 * 2 ** (failures - 1))

interface News {
  signal: AbortSignal
  sessionId: string
  afterNewsMs: readonly [least: number, most: number]
  /** Narrows the news of the session further. */
  isRelevant?: (news: AnyRecord) => boolean
}

/** Calls back a moment after the room has said that a contract changed; once for a whole burst. */
export function onContractNews(
  { signal, sessionId, afterNewsMs, isRelevant }: News,
  onNews: () => void,
): void {
  let isPending = false
  const hear = async (event: Event) => {
    const news = recordOf((event as CustomEvent).detail)
    if (isPending || (news.sessionId ?? sessionId) !== sessionId || isRelevant?.(news) === false) return
    isPending = true
    const isWanted = await wait(spreadMs(...afterNewsMs), signal)
    isPending = false
    if (isWanted) onNews()
  }
  window.addEventListener('halvo:contracts-changed', (event) => void hear(event), { signal })
}

interface Reading extends News {
  read: (signal: AbortSignal) => Promise<unknown>
  /** Until the next read; `failures` counts those since the last good one, and null ends the reading. */
  pauseMs: (failures: number) => number | null
}

/**
 * Reads now, after the room's news, and by a timer. News during a read causes another one, and a
 * hidden page catches up when it is looked at. Returns a function that reads at once.
 */
export function keepCurrent({ read, pauseMs, ...news }: Reading): () => void {
  const { signal } = news
  let isStale = true
  let isFirst = true
  const askNow = askAgain({
    signal,
    async ask() {
      isStale = document.hidden && !isFirst
      isFirst = false
      if (!isStale) await read(signal)
    },
    onAnswer: () => (isStale && !document.hidden ? 0 : pauseMs(0)),
    onFailure: (_, failures) => pauseMs(failures),
  })
  const refresh = () => {
    isStale = true
    askNow()
  }
  onContractNews(news, refresh)
  document.addEventListener('visibilitychange', () => isStale && askNow(), { signal })
  return refresh
}
