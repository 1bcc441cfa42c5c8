import { logger } from '../logging/logger'
import { createLiveRecord } from './Live'

export type LoadedRecord<Facts> = Facts & {
  /** "failed" only while nothing has ever been loaded. */
  status: 'loading' | 'ready' | 'failed'
}

/** What the API answers, for code outside components that reads it, too. Its owner reloads it after each change. */
export function createLoadedRecord<Facts extends object>(none: Facts, load: () => Promise<Facts>) {
  const state = createLiveRecord<LoadedRecord<Facts>>({ ...none, status: 'loading' })
  let newestLoad: Promise<void> | null = null

  function noteFailure(error: unknown): void {
    logger.warn('[Loaded record] Loading failed:', error)
    if (state.get().status === 'loading') state.set({ ...state.get(), status: 'failed' })
  }

  /** Loads unless that has been done. */
  const loaded = (): Promise<void> => newestLoad ?? reload()

  /** Never rejects. If a later load has started, this one ends together with it. */
  function reload(): Promise<void> {
    if (state.get().status === 'failed') state.set({ ...state.get(), status: 'loading' })
    const unlessOvertaken =
      <Outcome>(take: (outcome: Outcome) => void) =>
      (outcome: Outcome) =>
        newestLoad === ownLoad ? take(outcome) : loaded()
    const ownLoad: Promise<void> = load().then(
      unlessOvertaken((facts) => state.set({ ...facts, status: 'ready' })),
      unlessOvertaken(noteFailure),
    )
    newestLoad = ownLoad
    return ownLoad
  }

  return { ...state, reload, loaded }
}
