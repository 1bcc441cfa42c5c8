import { MINUTE_MS } from '@protocol/durations'

const OLD_AFTER_MS = 5 * MINUTE_MS

/**
 * Whether an answer is so old that whoever comes back to its page should read it anew. A read that
 * has failed is not repeated: people have gone on without it, and a form would make way for its loader.
 */
export const isReadLongAgo = ({ state }: { state: { dataUpdatedAt: number } }): boolean =>
  state.dataUpdatedAt > 0 && Date.now() - state.dataUpdatedAt > OLD_AFTER_MS
