import { logger } from '@/lib/logging/logger'
import { isMobileRuntime } from '@/lib/platform/device'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { ClientBinding, Engine } from '../core/Engine'
import { isRealtimeDebugEnabled } from './debug/isRealtimeDebugEnabled'
import { recordMicrophones } from './health/micProcessing'

type FollowClient = (binding: ClientBinding) => void

function followClientsOnceLoaded(engine: Engine, loading: Promise<FollowClient>) {
  const loaded = loading.catch((error: unknown) =>
    logger.warn('[Agora] An observer of the call did not load:', errorMessageOf(error)),
  )
  engine.events.clientBound.subscribe(async (binding) => {
    const follow = await loaded
    if (follow && !binding.signal.aborted) follow(binding)
  })
}

/** Adds what watches a call. A phone's care and the debug recorder are loaded only where they run. */
export function installObservers(engine: Engine): void {
  recordMicrophones(engine)
  if (isMobileRuntime()) {
    followClientsOnceLoaded(
      engine,
      import('../thermal/createPhoneCare').then(({ createPhoneCare }) => createPhoneCare(engine)),
    )
  }
  if (isRealtimeDebugEnabled()) {
    followClientsOnceLoaded(
      engine,
      import('./debug/recordSession').then(({ recordSession }) => recordSession(engine)),
    )
  }
}
