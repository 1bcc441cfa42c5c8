import { requestFile } from '@/lib/api/requestJson'

const PROBE_TIMEOUT_MS = 4_000

/** Whether the API itself answers, and not a portal or proxy in its place. */
export async function probeReadiness(signal: AbortSignal): Promise<boolean> {
  try {
    const answer = await requestFile('/ready', {
      token: null,
      cache: 'no-store',
      redirect: 'manual',
      signal,
      timeoutMs: PROBE_TIMEOUT_MS,
    })
    return answer.type.startsWith('text/plain') && (await answer.text()).trim() === 'ready'
  } catch {
    return false
  }
}
