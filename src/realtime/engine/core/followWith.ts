import { wait } from '@/lib/async/wait'
import { importSpare } from '@/lib/lazy/loadFailure'
import type { Signal } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { errorMessageOf } from '@/realtime/media/mediaErrors'

/** A client's binding, or one stay in the channel. */
interface Span {
  readonly signal: AbortSignal
}

type Follow<Followed> = (followed: Followed) => void

const RETRY_MS = 10_000

/** Follows each span with code that is loaded when the first span begins. */
export function followWith<Followed extends Span>(
  begun: Signal<[span: Followed]>,
  load: () => Promise<Follow<Followed>>,
): void {
  let loading: Promise<Follow<Followed>> | null = null
  const whenLoaded = async (span: Followed) => {
    while (!span.signal.aborted) {
      loading ??= importSpare(load)
      const follow = await loading.catch((error: unknown) => {
        loading = null
        logger.warn('[Agora] A part of the engine did not load:', errorMessageOf(error))
      })
      if (span.signal.aborted) return
      if (follow) return follow(span)
      await wait(RETRY_MS, span.signal)
    }
  }
  begun.subscribe((span) => void whenLoaded(span))
}
