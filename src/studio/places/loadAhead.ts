import { wait } from '@/lib/async/wait'
import { importSpare } from '@/lib/lazy/loadFailure'
import { settledOf } from '../state/settledOf'
import type { Studio } from '../state/Studio'
import { watch } from '../state/watch'

type Preload = () => Promise<unknown>

const RETRY_MS = 30_000

const wanted = new Set<Preload>()

/** Adds the code of something that opens at a press, to be loaded before the press. */
export const loadAhead = (preload: Preload): void => void wanted.add(preload)

/** Fetches it all, one after the other, once the page has joined and rests; what fails, again after a while. */
export function fetchAhead(studio: Studio, signal: AbortSignal): void {
  const fetchAll = async (preloads: Iterable<Preload>): Promise<void> => {
    const failed: Preload[] = []
    for (const preload of preloads) {
      if (signal.aborted) return
      await importSpare(preload).catch(() => failed.push(preload))
    }
    if (failed.length > 0 && (await wait(RETRY_MS, signal))) await fetchAll(failed)
  }
  watch(
    settledOf(studio),
    (isSettled) => isSettled,
    (isSettled) => isSettled && !studio.role.get().isRecorder && void fetchAll(wanted),
    signal,
  )
}
