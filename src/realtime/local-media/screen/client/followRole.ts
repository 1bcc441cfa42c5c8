import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import type { Engine } from '@/realtime/engine/core/Engine'
import { waitForSdkQueueIdle } from '@/realtime/engine/queue/publishQueue'
import { TOKEN_RENEWAL_DELAYS_MS } from '@/realtime/engine/timings'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { setClientRoleSafely } from '../../publishing/boundedCalls'

/**
 * Keeps the main client's role in step with the user's. A user who becomes audience loses their
 * share first, even if the network refuses the role. Call this before `installDevices`, which
 * switches the devices off.
 */
export function followRole(engine: Engine): void {
  const { inputs, state, events } = engine
  const syncs = createStillWanted()
  let { role } = inputs.get()
  let isInStep = true

  /** Tries again for a while: the token that allows the new role may still be on its way. */
  async function sync(wanted: AbortSignal) {
    for (const delayMs of TOKEN_RENEWAL_DELAYS_MS) {
      await wait(delayMs, wanted)
      // A client refuses to become audience while it still sends.
      await waitForSdkQueueIdle(engine.client)
      if (!engine.client || wanted.aborted) return
      try {
        await setClientRoleSafely(engine.client, role)
        return await engine.reconcileLocalPublish('role-change')
      } catch (error) {
        logger.warn('[Agora] Failed to sync client role:', errorMessageOf(error))
      }
    }
    // The next change of the session's state tries again, for example when the user retries a
    // device.
    if (!wanted.aborted) isInStep = false
  }

  const syncWhenJoined = () => {
    if (isInStep || !state.get().joined || inputs.get().mode !== 'live') return
    isInStep = true
    void sync(syncs.begin())
  }
  inputs.subscribe(() => {
    if (inputs.get().role === role) return
    role = inputs.get().role
    isInStep = false
    if (engine.isAudience()) void engine.share?.actions.stopScreenShare()
    syncWhenJoined()
  })
  state.subscribe(syncWhenJoined)
  events.joinStarting.subscribe(() => (isInStep = true))
  events.sessionEnded.subscribe(syncs.end)
}
