import { useEffect, useRef } from 'react'
import type { JsonRequest } from '@/lib/api/requestJson'
import { logger } from '@/lib/logging/logger'
import type { Recording } from './recording'
import { recordingPath } from './recordingRequests'

const DURATION_PROBE_TIMEOUT_MS = 8_000
const SELF_HEAL_BUDGET = 10
const SELF_HEAL_PARALLEL_PROBES = 2

/** The length of a video in seconds, read from its metadata; null when it cannot be read or the signal ends it. */
function probeMediaDuration(url: string, signal: AbortSignal): Promise<number | null> {
  return new Promise((resolve) => {
    const video = Object.assign(document.createElement('video'), { preload: 'metadata', muted: true })
    const listening = new AbortController()
    const timer = setTimeout(giveUp, DURATION_PROBE_TIMEOUT_MS)
    function finish(seconds: number | null) {
      clearTimeout(timer)
      listening.abort()
      // Loading nothing stops the download.
      video.removeAttribute('src')
      video.load()
      resolve(seconds)
    }
    function giveUp() {
      finish(null)
    }
    const measure = () =>
      finish(Number.isFinite(video.duration) && video.duration > 0 ? video.duration : null)
    video.addEventListener('loadedmetadata', measure, { signal: listening.signal })
    video.addEventListener('error', giveUp, { signal: listening.signal })
    signal.addEventListener('abort', giveUp, { signal: listening.signal })
    video.src = url
  })
}

interface Healer {
  apiRequest: (path: string, request: JsonRequest) => Promise<unknown>
  /** Called after a run that wrote at least one length. */
  onHealed: () => void
}

/** Works the queue off, and returns how many lengths were written. */
async function healQueue(
  queue: Recording[],
  apiRequest: Healer['apiRequest'],
  signal: AbortSignal,
): Promise<number> {
  let healed = 0
  for (let next = queue.shift(); next && !signal.aborted; next = queue.shift()) {
    const seconds = await probeMediaDuration(next.file_url, signal)
    if (seconds === null) continue
    try {
      const body = { duration: Math.round(seconds) }
      await apiRequest(recordingPath(next.id, '/media-duration'), { method: 'PATCH', body })
      healed += 1
    } catch (error) {
      logger.warn(
        '[RecordingsTab] duration self-heal failed:',
        error instanceof Error ? error.message : error,
      )
    }
  }
  return healed
}

/** Measures ready recordings that have no length and writes it back: each once, and only a few for each visit. */
export function useRecordingDurationSelfHeal(
  recordings: readonly Recording[],
  { apiRequest, onHealed }: Healer,
) {
  const attempted = useRef(new Set<string>())
  useEffect(() => {
    const tried = attempted.current
    const queue = recordings
      .filter((one) => one.status === 'ready' && one.duration_seconds <= 0 && one.file_url.trim())
      .filter(({ id }) => id && !tried.has(id))
      .slice(0, SELF_HEAL_BUDGET - tried.size)
    for (const { id } of queue) tried.add(id)
    const run = new AbortController()
    const workers = Array.from({ length: SELF_HEAL_PARALLEL_PROBES }, () =>
      healQueue(queue, apiRequest, run.signal),
    )
    void Promise.all(workers).then((counts) => !run.signal.aborted && counts.some(Boolean) && onHealed())
    return () => run.abort()
  }, [recordings, apiRequest, onHealed])
}
