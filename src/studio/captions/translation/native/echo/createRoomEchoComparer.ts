import type { EchoComparison } from './echoAnalysis'

export type CompareEcho = (played: Float32Array, heard: Float32Array) => Promise<EchoComparison | null>

/** Has a worker compare sounds, from the first request on. After one failure it answers nothing any more. */
export function createRoomEchoComparer() {
  const pending = new Map<number, (answer: EchoComparison | null) => void>()
  let worker: Worker | undefined
  let isClosed = false
  let lastId = 0

  function close() {
    isClosed = true
    for (const answer of pending.values()) answer(null)
    pending.clear()
    worker?.terminate()
  }

  function start() {
    const started = new Worker(new URL('./translationRoomEchoWorker.ts', import.meta.url), { type: 'module' })
    started.addEventListener('error', close)
    started.addEventListener('message', ({ data }: MessageEvent<EchoComparison & { id: number }>) => {
      pending.get(data.id)?.(data)
      pending.delete(data.id)
    })
    return started
  }

  /** The two buffers are handed over, and unusable afterwards. */
  const compare: CompareEcho = (played, heard) =>
    new Promise((resolve) => {
      if (isClosed) return resolve(null)
      const id = ++lastId
      pending.set(id, resolve)
      try {
        worker ??= start()
        worker.postMessage({ id, played, heard }, [played.buffer, heard.buffer])
      } catch {
        close()
      }
    })

  return { compare, close, failed: () => isClosed }
}
