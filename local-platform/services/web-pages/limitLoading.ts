import { MB } from '../../ground/http/bodyLimits'
import { limitMemory } from '../../ground/limitMemory'
import { tooManyTries } from '../../ground/refusal'

/** For all pages that are being loaded. Most need less than one megabyte. */
const MAX_BYTES = 250 * MB

interface Loader {
  /** The network address of the person who needs the page. */
  ip: string
  timeoutMs: number
}

/** Given to the function that loads, so that it keeps to the limits. */
export interface Loading {
  /** Aborted when it takes too long, or when others need the memory. */
  signal: AbortSignal
  /** Call it with the size of each part that has arrived. */
  add: (bytes: number) => void
}

/**
 * Limits what is in memory of all pages that are being loaded. Somebody may ask for hundreds of large
 * ones at once. If it is too much, loading ends at the address that needs the most.
 */
export function limitLoading(most = MAX_BYTES) {
  const memory = limitMemory<{ ip: string; stop: AbortController }>({
    most,
    addressOf: ({ ip }) => ip,
    end: ({ stop }) => stop.abort(tooManyTries(1, 'Too many webpage requests.', 'rate_limited')),
  })
  return async <Loaded>(
    { ip, timeoutMs }: Loader,
    load: (loading: Loading) => Promise<Loaded>,
  ): Promise<Loaded> => {
    const stop = new AbortController()
    const holder = { ip, stop }
    memory.enter(holder)
    const add = (bytes: number) => {
      memory.add(holder, bytes)
      stop.signal.throwIfAborted()
    }
    try {
      return await load({ signal: AbortSignal.any([stop.signal, AbortSignal.timeout(timeoutMs)]), add })
    } catch (error) {
      // The error may only say that the connection has ended.
      stop.signal.throwIfAborted()
      throw error
    } finally {
      memory.leave(holder)
    }
  }
}

/** Loads pages from other sites within these limits. */
export const loadWithin = limitLoading()
