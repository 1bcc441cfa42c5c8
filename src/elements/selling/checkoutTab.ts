import { translate } from '@/lib/language/translate'
import { isNativeApp } from '@/lib/platform/device'
import { isDesktopShellHost } from '@/lib/platform/hostKind'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'

/** A new tab copies this tab's session storage, which holds the room's grant. */
function forgetCopies(tab: Window): void {
  try {
    tab.sessionStorage.clear()
  } catch {
    // Where the browser refuses its storage, there are none.
  }
}

function dress(tab: Window): void {
  const { document: page } = tab
  const policy = Object.assign(page.createElement('meta'), { name: 'referrer', content: 'no-referrer' })
  page.head.append(policy)
  page.title = translate('Opening secure checkout…')
  page.body.textContent = page.title
  page.body.style.cssText = 'margin:2rem;font:16px system-ui,sans-serif'
  forgetCopies(tab)
}

/**
 * Opens a blank tab for a payment page whose address is not known yet. Call it inside the buyer's click: a tab
 * that opens after a request is blocked as a pop-up. The apps hand pages to the system's browser and need none.
 */
export function openCheckoutPlaceholderTab(): Window | null {
  if (typeof window === 'undefined' || isDesktopShellHost() || isNativeApp()) return null
  const tab = window.open('', '_blank')
  try {
    if (tab) {
      tab.opener = null
      dress(tab)
    }
    return tab
  } catch {
    closeCheckoutPlaceholderTab(tab)
    return null
  }
}

/**
 * Sends the placeholder to the payment page, or opens one without it; returns whether the page
 * opened.
 */
export function navigateCheckoutTab(placeholder: Window | null, address: string): boolean {
  if (!placeholder) return openLinkInNewWindow(address)
  if (placeholder.closed) return false
  placeholder.location.replace(address)
  return true
}

/** Closes a placeholder that was not used. */
export function closeCheckoutPlaceholderTab(placeholder: Window | null): void {
  placeholder?.close()
}
