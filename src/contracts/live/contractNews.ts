import { type AnyRecord, recordOf } from '@protocol/fields'
import { wait } from '@/lib/async/wait'

/** A time between two bounds, so that the people of one room do not all ask at once. */
export const spreadMs = (least: number, most: number) => least + Math.random() * (most - least)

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
