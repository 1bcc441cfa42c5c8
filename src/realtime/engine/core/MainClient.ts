import { createSignal } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { bestEffortLeave } from '@/realtime/local-media/publishing/boundedCalls'
import type { MediaClient } from '@/realtime/media/MediaClient'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { Engine } from './Engine'

/** Holds the engine's main client, and with it every listener and timer that the modules bind to it. */
export class MainClient {
  readonly #engine: Engine
  #unbind: ((isSwap: boolean) => void) | null = null

  constructor(engine: Engine) {
    this.#engine = engine
  }

  /** Builds and binds a client. The one before it leaves on its own; the next join waits for that. */
  replace({ isSwap = false } = {}): MediaClient {
    const engine = this.#engine
    const client = engine.buildClient()
    this.drop({ isSwap })
    engine.client = client
    engine.state.patch({ rtcClient: client, connectionState: client.connectionState })
    this.#bind(client)
    return client
  }

  /** Unbinds the client, and has it leave and release what it holds. */
  drop({ isSwap = false } = {}) {
    const { client, life } = this.#engine
    if (!client) return
    this.unbind(isSwap)
    this.#engine.client = null
    const left = life.leaveInFlight ?? bestEffortLeave(client)
    void life.trackLeave(left.then(() => releaseClient(client)))
  }

  /** Ends all listeners and timers of the client. */
  unbind(isSwap = false) {
    const unbind = this.#unbind
    this.#unbind = null
    unbind?.(isSwap)
  }

  #bind(client: MediaClient) {
    const bound = new AbortController()
    const unbinding = createSignal<[isSwap: boolean]>()
    this.#unbind = (isSwap) => {
      bound.abort()
      unbinding.emit(isSwap)
      client.removeAllListeners()
    }
    this.#engine.events.clientBound.emit({
      client,
      signal: bound.signal,
      on: (event, listener) => client.on(event, listener),
      onUnbind: (cleanUp) => void unbinding.subscribe(cleanUp),
      every(periodMs, work) {
        const timer = setInterval(work, periodMs)
        unbinding.subscribe(() => clearInterval(timer))
      },
    })
  }
}

/** Frees what a client holds; a failure is only logged. */
export async function releaseClient(client: MediaClient): Promise<void> {
  try {
    await client.release?.()
  } catch (error) {
    logger.warn('[Agora] client.release() failed during leaveChannel:', errorMessageOf(error))
  }
}
