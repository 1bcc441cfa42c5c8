import { translate } from '@/lib/language/translate'
import { isWebUrl, parseUrl } from '@/lib/links/parseUrl'
import { isLiveSessionPage } from '@/lib/live/liveSession'
import { logger } from '@/lib/logging/logger'
import { isNativeApp } from '@/lib/platform/device'
import { isDesktopShellHost } from '@/lib/platform/hostKind'
import { InAppBrowserPlugin } from '@/lib/platform/phone/inAppBrowserPlugin'
import { safeLink } from '@/lib/safety/safeLink'
import { toast } from '@/lib/toasts/toast'

/** Window event of the phone app; its detail carries the `url` that could not be opened. */
const NATIVE_OPEN_FAILED_EVENT = 'halvo:native-open-failed'

/** The absolute web address of another site; null for this one's own pages and for anything else. */
export function toOutsideWebUrl(address: string): string | null {
  const url = parseUrl(address, window.location.href)
  return isWebUrl(url) && url.origin !== window.location.origin ? url.href : null
}

/** Path, query and fragment of an address on this site; null for every other address. */
export function toSameOriginPath(address: string): string | null {
  const url = parseUrl(address, window.location.href)
  if (!url || url.origin !== window.location.origin) return null
  return (url.pathname || '/') + url.search + url.hash
}

async function copyForLater(address: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(address)
    return true
  } catch {
    return false
  }
}

async function reportFailedOpening(url: string, error: unknown): Promise<void> {
  logger.warn('[PhoneApp] Failed to open external link:', error instanceof Error ? error.message : error)
  window.dispatchEvent(new CustomEvent(NATIVE_OPEN_FAILED_EVENT, { detail: { url } }))
  const isCopied = await copyForLater(url)
  toast.error(translate('Could not open link.'), {
    description: isCopied ? translate('The URL was copied to your clipboard.') : url,
  })
}

/**
 * Opens another site beside the page: in the phone app in the system's own browser, for the app's
 * web view must never leave the app. Returns whether it opened.
 */
export async function openExternalLink(address: string): Promise<boolean> {
  const url = toOutsideWebUrl(address)
  if (!url) return false
  if (!isNativeApp()) return openLinkInNewWindow(url)
  try {
    await InAppBrowserPlugin.open({ url })
    return true
  } catch (error) {
    await reportFailedOpening(url, error)
    return false
  }
}

/** Leaves this page for the address, unless people are live on it. */
function openHere(url: string): boolean {
  if (isLiveSessionPage()) return false
  try {
    window.location.assign(url)
    return true
  } catch {
    return false
  }
}

/**
 * Opens an address in a window of its own. Where the browser refuses the window, this page goes there instead; a
 * running session is never left for that, and the answer is then false.
 */
export function openLinkInNewWindow(address: string | null | undefined): boolean {
  const url = safeLink(address, { contact: true })
  if (!url) return false
  const isOutside = toOutsideWebUrl(url) !== null
  if (isNativeApp()) {
    if (!isOutside) return openHere(url)
    void openExternalLink(url)
    return true
  }
  const opened = window.open(url, '_blank')
  if (opened) {
    cutOpener(opened)
    return true
  }
  // The desktop shell hands outside links to the system's browser, so the page never gets a window for them.
  return (isDesktopShellHost() && isOutside) || openHere(url)
}

function cutOpener(opened: Window): void {
  try {
    opened.opener = null
  } catch {
    // If the window can't be accessed, it can't access this page either.
  }
}
