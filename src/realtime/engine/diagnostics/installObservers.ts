import { isMobileRuntime } from '@/lib/platform/device'
import type { Engine } from '../core/Engine'
import { followWith } from '../core/followWith'
import { isRealtimeDebugEnabled } from './debug/isRealtimeDebugEnabled'
import { recordMicrophones } from './health/micProcessing'

/** Adds what watches a call. A phone's care and the debug recorder are loaded only where they run. */
export function installObservers(engine: Engine): void {
  recordMicrophones(engine)
  if (isMobileRuntime())
    followWith(engine.events.clientBound, async () =>
      (await import('../thermal/createPhoneCare')).createPhoneCare(engine),
    )
  if (isRealtimeDebugEnabled())
    followWith(engine.events.clientBound, async () =>
      (await import('./debug/recordSession')).recordSession(engine),
    )
}
