/*
 * Decides which API base a page uses, from build settings and the host it was loaded from. The
 * rules run in a fixed order: a feature tunnel first, then staging, then the page's own server on
 * a loopback host, and last the normalized base that was asked for. Native shells skip the staging
 * and loopback rules, so only a feature tunnel can override their base.
 */
import type { BuildSettings } from '@protocol/buildSettings'
import { isLoopbackHost } from '@protocol/loopback'
import { parseUrl } from '../links/parseUrl'
import { readHostList } from './hostLists'

/** Where the page itself was loaded from; null outside a page. */
export interface PageHost {
  hostname: string
  isNativeShell: boolean
}

const ABSOLUTE_WEB_ADDRESS = /^https?:\/\//i

export function normalizeApiBase(base: string): string {
  const trimmed = base.replace(/\/+$/, '')
  if (!trimmed) return '/api'
  return trimmed.endsWith('/api') ? trimmed : `${trimmed}/api`
}

/** The API of a feature under test. A wrong value must stop the page: it would test the wrong server. */
export function readFeatureApiOrigin(settings: BuildSettings): string | null {
  if (!settings.FEATURE_API_ORIGIN) return null
  const url = parseUrl(settings.FEATURE_API_ORIGIN)
  // Splits off the first label, so exactly one may stand before the tunnel domain: "a.b.<domain>"
  // leaves "b.<domain>", which does not match. An address that did not parse leaves both parts
  // empty and fails the protocol check.
  const [label, ...domain] = url?.hostname.split('.') ?? []
  const isTunnel =
    url?.protocol === 'https:' &&
    /^[a-z0-9-]+$/.test(label ?? '') &&
    domain.join('.') === settings.QA_TUNNEL_DOMAIN &&
    url.pathname === '/' &&
    !url.search &&
    !url.hash &&
    !url.username &&
    !url.password
  if (!isTunnel) throw new Error('Feature API must be an HTTPS local QA tunnel origin')
  return url.origin
}

function stagingApiBase(settings: BuildSettings): string {
  const chosen = parseUrl(settings.STAGING_API_ORIGIN?.trim() ?? '')
  // The host must match a list entry exactly. A refused address falls back quietly to
  // STAGING_API_URL, while a wrong feature address throws.
  const isAccepted =
    chosen?.protocol === 'https:' && readHostList(settings.STAGING_API_HOSTS).includes(chosen.hostname)
  return isAccepted ? `${chosen.origin}/api` : (settings.STAGING_API_URL ?? '/api')
}

function usesStagingApi(settings: BuildSettings, page: PageHost | null): boolean {
  if (!page || page.isNativeShell) return false
  const host = page.hostname.trim().toLowerCase()
  // Asked before the declared environment, so a listed staging host uses staging even where that
  // says production.
  if (readHostList(settings.STAGING_WEB_HOSTS).includes(host)) return true
  if (settings.HALVO_HOSTING_ENV === 'preview') return true
  if (settings.HALVO_HOSTING_ENV === 'production' || settings.HALVO_HOSTING_ENV === 'development')
    return false
  // The dot in front makes this match only hosts below the domain, not the domain itself or a name
  // that merely ends in the same letters.
  if (!settings.PREVIEW_HOSTING_DOMAIN || !host.endsWith(`.${settings.PREVIEW_HOSTING_DOMAIN}`)) return false
  return !readHostList(settings.PRODUCTION_PREVIEW_HOSTS).includes(host)
}

/** Which API a page talks to when it is asked to use `base`. */
export function chooseApiBase(base: string, settings: BuildSettings, page: PageHost | null): string {
  const featureOrigin = readFeatureApiOrigin(settings)
  if (featureOrigin) return `${featureOrigin}/api`
  if (usesStagingApi(settings, page)) return stagingApiBase(settings)
  // Only absolute bases are replaced here. A path such as "/v2" already stays on the page's server
  // and goes on to become "/v2/api".
  if (page && !page.isNativeShell && isLoopbackHost(page.hostname) && ABSOLUTE_WEB_ADDRESS.test(base))
    return '/api'
  return normalizeApiBase(base)
}
