import { discardBody } from '../client/bytes'
import { contractsError, throwIfAborted } from '../client/errors'

interface SharedRead {
  answer: Promise<Response>
  controller: AbortController
  /** Callers who still wait for the answer. */
  waiting: number
}

/** Lets callers who ask the same at the same time share one request. It ends early only when all of them have left. */
export function shareReads() {
  const inFlight = new Map<string, SharedRead>()

  function forget(key: string, read: SharedRead) {
    if (inFlight.get(key) === read) inFlight.delete(key)
  }

  function begin(key: string, send: (signal: AbortSignal) => Promise<Response>): SharedRead {
    const controller = new AbortController()
    const read: SharedRead = {
      controller,
      waiting: 0,
      answer: send(controller.signal).finally(() => forget(key, read)),
    }
    inFlight.set(key, read)
    return read
  }

  return async (key: string, send: (signal: AbortSignal) => Promise<Response>, signal?: AbortSignal) => {
    throwIfAborted(signal)
    const read = inFlight.get(key) ?? begin(key, send)
    read.waiting += 1
    let leave = () => {}
    const left = new Promise<never>(
      (_, reject) => (leave = () => reject(contractsError('request_aborted', 499))),
    )
    signal?.addEventListener('abort', leave)
    try {
      const answer = await Promise.race([read.answer, left])
      // The last caller gets the original. Unread, it would buffer all that its clones receive.
      return read.waiting > 1 ? answer.clone() : answer
    } catch (error) {
      if (read.waiting === 1) {
        forget(key, read)
        read.controller.abort()
        read.answer.then(discardBody, () => {})
      }
      throw error
    } finally {
      read.waiting -= 1
      signal?.removeEventListener('abort', leave)
    }
  }
}
