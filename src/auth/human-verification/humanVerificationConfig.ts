import { textOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { resolveAuthSessionApiBase } from '@/lib/session/authSessionRequests'
import { AUTH_SESSION_OPTIONS } from '../session/authSessionOptions'

const CONFIG_TIMEOUT_MS = 8_000

/** The whole page asks once. */
let cached: Promise<string | null> | null = null

async function askForSiteKey(): Promise<string | null> {
  const { siteKey } = await requestJson(
    `/auth/turnstile?hostname=${encodeURIComponent(window.location.hostname)}`,
    {
      base: resolveAuthSessionApiBase(AUTH_SESSION_OPTIONS),
      token: null,
      cache: 'no-store',
      timeoutMs: CONFIG_TIMEOUT_MS,
      failsOn: 'status',
      mustBeJson: true,
    },
  )
  return textOf(siteKey) || null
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
