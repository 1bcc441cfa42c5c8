import { isLoopbackHost } from '@protocol/loopback'
import { isNativeShellHost } from '../platform/hostKind'
import { BUILD_ENV } from '../settings/buildEnv'
import { isUnderDomain, readHostList } from '../settings/hostLists'
import { isWebUrl, parseUrl } from './parseUrl'

function isOwnWebHost(host: string): boolean {
  const { PRODUCTION_WEB_HOSTS, STAGING_WEB_HOSTS, OTHER_OWN_WEB_HOSTS, PREVIEW_HOSTING_DOMAIN } = BUILD_ENV
  const ownHosts = [PRODUCTION_WEB_HOSTS, STAGING_WEB_HOSTS, OTHER_OWN_WEB_HOSTS].flatMap(readHostList)
  const publicHost = parseUrl(BUILD_ENV.PUBLIC_APP_ORIGIN ?? '')?.hostname
  const isPreview = !!PREVIEW_HOSTING_DOMAIN && isUnderDomain(host, PREVIEW_HOSTING_DOMAIN)
  return isPreview || host === publicHost || ownHosts.includes(host) || isLoopbackHost(host)
}

/** Whether this page is served under a customer's own domain, where their brand replaces ours. */
export function isCustomDomainHost(): boolean {
  if (typeof window === 'undefined' || isNativeShellHost()) return false
  const { hostname } = window.location
  return isWebUrl(window.location) && hostname !== '' && !isOwnWebHost(hostname.toLowerCase())
}
