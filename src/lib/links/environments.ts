import { isNativeShellHost } from '../platform/hostKind'
import { isStagingApiHost, isStagingWebHost, resolveApiBaseFrom } from '../settings/appParams'
import { BUILD_ENV } from '../settings/buildEnv'
import { readHostList } from '../settings/hostLists'
import { isSameOriginUrl } from './isSameOriginUrl'
import { parseUrl } from './parseUrl'

/** The two environments. They share no rooms and no accounts. */
export type Environment = 'production' | 'staging'

export function getEnvironmentForHost(host: string): Environment | null {
  if (readHostList(BUILD_ENV.PRODUCTION_WEB_HOSTS).includes(host.toLowerCase())) return 'production'
  return isStagingWebHost(host) ? 'staging' : null
}

function environmentOfApiHost(host: string): Environment | null {
  if (readHostList(BUILD_ENV.PRODUCTION_API_HOSTS).includes(host)) return 'production'
  return isStagingApiHost(host) ? 'staging' : null
}

/** The environment whose API this page talks to; null when it is neither, as on one's own machine. */
export function getApiEnvironment(): Environment | null {
  if (typeof window === 'undefined') return null
  const api = parseUrl(resolveApiBaseFrom(BUILD_ENV.API_URL), window.location.href)
  if (!api) return null
  if (!isSameOriginUrl(api)) return environmentOfApiHost(api.hostname)
  return getEnvironmentForHost(window.location.hostname) ?? (isNativeShellHost() ? 'production' : null)
}
