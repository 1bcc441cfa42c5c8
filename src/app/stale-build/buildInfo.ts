import { BUILD_ENV, WEB_BUILD_INFO } from '@/lib/settings/buildEnv'

export interface BuildInfo {
  id: string
  builtAt: string
}

/** Asks the site which build it serves now. */
export async function fetchBuildInfo(signal?: AbortSignal, now = Date.now()): Promise<unknown> {
  const response = await fetch(`/build-info.json?t=${now}`, {
    signal,
    cache: 'no-store',
    credentials: 'same-origin',
    headers: { Accept: 'application/json' },
  })
  if (!response.ok) throw new Error(`Build info check failed: ${response.status}`)
  try {
    return await response.json()
  } catch (error) {
    if (signal?.aborted) throw error
    throw new Error('Build info check returned non-JSON content', { cause: error })
  }
}

/** The served build when it is newer than the one this page runs, else null. */
export function readNewerBuild(
  answer: unknown,
  running = { id: WEB_BUILD_INFO.id, builtAt: BUILD_ENV.HALVO_BUILD_TIME ?? '' },
): BuildInfo | null {
  const { id, builtAt } = (typeof answer === 'object' && answer !== null ? answer : {}) as Record<
    string,
    unknown
  >
  if (typeof id !== 'string' || typeof builtAt !== 'string') return null
  // Two builds of one revision differ in their time only.
  const isNewer = Date.parse(builtAt) > Date.parse(running.builtAt)
  return isNewer ? { id, builtAt } : null
}
