import { appParams } from '@/lib/settings/appParams'
import { buildAuthSessionUrl } from '@/lib/session/authSessionRequests'

const CONFIG_TIMEOUT_MS = 8_000

/** The whole page asks once. */
let cached: Promise<string | null> | null = null

async function askForSiteKey(): Promise<string | null> {
  const url = buildAuthSessionUrl(`auth/turnstile?hostname=${encodeURIComponent(window.location.hostname)}`, {
    fallbackApiUrl: appParams.authSessionApiUrl,
    deploymentEnvironment: appParams.deploymentEnvironment,
  })
  const response = await fetch(url, { cache: 'no-store', signal: AbortSignal.timeout(CONFIG_TIMEOUT_MS) })
  if (!response.ok) throw new Error(`config ${response.status}`)
  const answer = (await response.json()) as { siteKey?: unknown } | null
  return typeof answer?.siteKey === 'string' && answer.siteKey ? answer.siteKey : null
}

/** The site key of the verification service, or null where the platform has verification off for this host. */
export function loadHumanVerificationConfig({ fresh = false } = {}): Promise<string | null> {
  if (fresh || !cached) {
    const asked = askForSiteKey()
    cached = asked
    asked.catch(() => {
      if (cached === asked) cached = null
    })
  }
  return cached
}
