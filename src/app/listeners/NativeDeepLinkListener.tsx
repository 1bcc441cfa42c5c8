import { useEffect, useEffectEvent } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { getEnvironmentForHost } from '@/lib/links/environments'
import { parseUrl } from '@/lib/links/parseUrl'
import { validateRoomLink } from '@/lib/links/roomLink'
import { logger } from '@/lib/logging/logger'
import { getNativePluginMethods, isNativePluginAvailable } from '@/lib/platform/nativePlugins'
import { openExternalLink } from '@/lib/platform/openLinks'
import { NativeAppPlugin } from '@/lib/platform/phone/nativeAppPlugin'
import { subscribeNativeAppUrls } from './subscribeNativeAppUrls'

/** Whether an address that reached the phone app is one of our own pages, and nothing dressed up as one. */
function isOwnPageUrl(url: URL): boolean {
  const { protocol, hostname, port, username, password } = url
  return protocol === 'https:' && !port && !username && !password && getEnvironmentForHost(hostname) !== null
}

/** Opens room links that the phone hands to the app; other pages of ours open in the phone's browser view. */
export default function NativeDeepLinkListener() {
  const { pathname, search, hash } = useLocation()
  const navigate = useNavigate()

  const open = useEffectEvent((address: unknown) => {
    const url = typeof address === 'string' ? parseUrl(address) : null
    if (!url || !isOwnPageUrl(url)) return
    const { path } = validateRoomLink(url.href)
    if (path === null) void openExternalLink(url.href).catch(() => {})
    else if (path !== pathname + search + hash) void navigate(path)
  })

  useEffect(() => {
    if (!isNativePluginAvailable('App')) return
    const methods = getNativePluginMethods('App')
    const listen = methods.includes('addListener')
    const readLaunchUrl = methods.includes('getLaunchUrl')
    if (!listen && !readLaunchUrl) return
    return subscribeNativeAppUrls(
      NativeAppPlugin,
      (url) => open(url),
      (operation) => logger.warn('[DeepLink] Native URL subscription failed', operation),
      { listen, readLaunchUrl },
    )
  }, [])
  return null
}
