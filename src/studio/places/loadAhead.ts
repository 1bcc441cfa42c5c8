import { importSpare } from '@/lib/lazy/loadFailure'
import type { Studio } from '../state/Studio'
import { settledOf } from '../state/settledOf'
import { watch } from '../state/watch'

type Preload = () => Promise<unknown>

const wanted = new Set<Preload>()

/** Names something that opens at a press, so that it is there by then. */
export const loadAhead = (preload: Preload): void => void wanted.add(preload)

/** Fetches it all, one after the other, once the page has joined and rests. What fails is loaded by the press. */
export function fetchAhead(studio: Studio, signal: AbortSignal): void {
  const fetchAll = async () => {
    for (const preload of wanted) {
      if (signal.aborted) return
      await importSpare(preload).catch(() => null)
    }
  }
  watch(
    settledOf(studio),
    (isSettled) => isSettled,
    (isSettled) => isSettled && !studio.role.get().isRecorder && void fetchAll(),
    signal,
  )
}
