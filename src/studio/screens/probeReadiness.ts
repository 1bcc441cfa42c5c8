import { limitSignal } from '@/lib/async/limitSignal'
import { API_BASE_URL } from '@/lib/settings/appParams'

const PROBE_TIMEOUT_MS = 4_000

/** Whether the API itself answers, and not a portal or proxy in its place. */
export async function probeReadiness(signal: AbortSignal): Promise<boolean> {
  try {
    const limited = limitSignal(signal, PROBE_TIMEOUT_MS)
    const response = await fetch(`${API_BASE_URL}/ready`, {
      cache: 'no-store',
      redirect: 'manual',
      signal: limited,
    })
    const isPlainText = /text\/plain/i.test(response.headers.get('Content-Type') ?? '')
    return (
      response.status === 200 &&
      !response.redirected &&
      isPlainText &&
      (await response.text()).trim() === 'ready'
    )
  } catch {
    return false
  }
}
