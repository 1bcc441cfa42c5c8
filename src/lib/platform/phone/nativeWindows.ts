import { openExternalLink, toOutsideWebUrl, toSameOriginPath } from '@/lib/platform/openLinks'
import { InAppBrowserPlugin } from '@/lib/platform/phone/inAppBrowserPlugin'

/** Window event: the person closed the browser that lay over the phone app. */
export const NATIVE_BROWSER_FINISHED_EVENT = 'halvo:native-browser-finished'

/**
 * Stands in for the window that the phone app cannot give. Callers that open a blank window first and set its address
 * later work unchanged.
 */
export class InAppBrowserHandle {
  closed = false
  readonly location: { get href(): string; set href(address: string | URL | null | undefined) }

  constructor(address = '') {
    const follow = (next: string) => {
      address = next
      if (!this.closed) void openExternalLink(next)
    }
    this.location = {
      get href(): string {
        return address
      },
      set href(next: string | URL | null | undefined) {
        follow(String(next ?? ''))
      },
    }
  }

  close(): void {
    this.closed = true
    InAppBrowserPlugin.close().catch(() => {})
  }

  focus(): void {}

  blur(): void {}
}

function openNativeWindow(address: string): InAppBrowserHandle | null {
  if (!address) return new InAppBrowserHandle()
  const outsideUrl = toOutsideWebUrl(address)
  if (outsideUrl) {
    void openExternalLink(outsideUrl)
    return new InAppBrowserHandle(outsideUrl)
  }
  const ownPath = toSameOriginPath(address)
  if (ownPath === null) return null
  window.location.assign(ownPath)
  return new InAppBrowserHandle(address)
}

function replaceWindowOpen(): void {
  const openWindow = window.open.bind(window)
  window.open = (address, ...others) => {
    const handle = openNativeWindow(address ? String(address) : '')
    return handle ? (handle as unknown as Window) : openWindow(address, ...others)
  }
}

function openClickedLinkOutside(event: MouseEvent): void {
  if (event.defaultPrevented || !(event.target instanceof Element)) return
  const link = event.target.closest('a[href]')
  const address = link?.getAttribute('href') ?? ''
  if (!link || link.hasAttribute('download') || address.startsWith('#') || !toOutsideWebUrl(address)) return
  event.preventDefault()
  void openExternalLink(address)
}

/** Keeps the phone app's web view in the app: outside pages open in the system's browser. */
export function installNativeWindows(): void {
  replaceWindowOpen()
  document.addEventListener('click', openClickedLinkOutside)
  InAppBrowserPlugin.addListener('browserFinished', () => {
    window.dispatchEvent(new Event(NATIVE_BROWSER_FINISHED_EVENT))
  }).catch(() => {})
}
