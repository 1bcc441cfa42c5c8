/*
 * Hands each client binding to a function that is loaded when the first one arrives. Bindings
 * share one load, and a failed one is tried again after a pause for as long as the binding lives.
 */
import { wait } from '@/lib/async/wait'
import { importSpare } from '@/lib/lazy/loadFailure'
import { logger } from '@/lib/logging/logger'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { ClientBinding, Engine } from './Engine'

type FollowClient = (binding: ClientBinding) => void

const RETRY_MS = 10_000

/** Has every client followed by code that is loaded with the first one: before that it has nothing to do. */
export function followClientsWith(engine: Pick<Engine, 'events'>, load: () => Promise<FollowClient>): void {
  let loading: Promise<FollowClient> | null = null
  const whenLoaded = async (binding: ClientBinding) => {
    while (!binding.signal.aborted) {
      loading ??= importSpare(load)
      const follow = await loading.catch((error: unknown) => {
        loading = null
        logger.warn('[Agora] A part of the engine did not load:', errorMessageOf(error))
      })
      // The client may have been replaced during the load; following it now would start work for a
      // binding that has already ended.
      if (binding.signal.aborted) return
      if (follow) return follow(binding)
      await wait(RETRY_MS, binding.signal)
    }
  }
  engine.events.clientBound.subscribe((binding) => void whenLoaded(binding))
}
