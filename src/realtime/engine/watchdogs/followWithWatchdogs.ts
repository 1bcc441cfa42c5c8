import { wait } from '@/lib/async/wait'
import { importSpare } from '@/lib/lazy/loadFailure'
import type { ClientBinding, Engine } from '../core/Engine'
import type { Receiving } from '../receiving/Receiving'

const RETRY_MS = 10_000

/** Has each client watched once it is in use. The watchdogs are loaded with the first one. */
export function followWithWatchdogs(engine: Engine, receiving: Receiving): void {
  const watchOver = async (binding: ClientBinding) => {
    while (!binding.signal.aborted) {
      const watchdogs = await importSpare(() => import('./startWatchdogs')).catch(() => null)
      if (binding.signal.aborted) return
      if (watchdogs) return watchdogs.startWatchdogs(engine, receiving, binding)
      await wait(RETRY_MS, binding.signal)
    }
  }
  engine.events.clientBound.subscribe((binding) => void watchOver(binding))
}
