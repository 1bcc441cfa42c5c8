import type { AuthSessionOptions } from '@/lib/session/authSessionRequests'
import { appParams } from '@/lib/settings/appParams'

/** How the doors reach the session API; the steps of the second factor take it as `authSessionOptions`. */
export const AUTH_SESSION_OPTIONS: AuthSessionOptions = {
  fallbackApiUrl: appParams.authSessionApiUrl,
  deploymentEnvironment: appParams.deploymentEnvironment,
}
