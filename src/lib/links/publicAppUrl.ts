import { isLoopbackHost } from '@protocol/loopback'
import { isNativeShellHost } from '../platform/hostKind'
import { BUILD_ENV } from '../settings/buildEnv'
import { parseUrl } from './parseUrl'

/**
 * The origin under which other people reach this app: never an app's own scheme. On one's own machine it is the
 * page's origin, whatever the deployment's settings say.
 */
export function getPublicAppOrigin(): string {
  const page = typeof window === 'undefined' ? null : window.location
  if (page && !isNativeShellHost() && isLoopbackHost(page.hostname)) return page.origin
  const configured = parseUrl(BUILD_ENV.PUBLIC_APP_ORIGIN ?? '')?.origin
  return configured ?? (page && !isNativeShellHost() ? page.origin : '')
}

/** The address of an in-app path that can be sent to other people. A complete web address stays as it is. */
export function toPublicAppUrl(path: string): string {
  if (/^https?:\/\//i.test(path)) return path
  return `${getPublicAppOrigin()}/${path.replace(/^\/+/, '')}`
}
