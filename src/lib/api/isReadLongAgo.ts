import { MINUTE_MS } from '@protocol/durations'

const OLD_AFTER_MS = 5 * MINUTE_MS

/** Whether an answer is so old that whoever comes back to its page should read it anew. */
export const isReadLongAgo = ({ state }: { state: { dataUpdatedAt: number } }): boolean =>
  Date.now() - state.dataUpdatedAt > OLD_AFTER_MS
