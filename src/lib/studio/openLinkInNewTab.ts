interface LinkToOpen {
  url: string
  isMobile: boolean
  isNative?: boolean
  onNavigateAway?: ((url: string) => void) | null
  openWindow?: (url: string, target: string, features: string) => unknown
}

/** Opens a link beside a live page. On phones that suspends the meeting, so the caller decides. */
export function openLinkInNewTab({
  url,
  isMobile,
  isNative = false,
  onNavigateAway,
  openWindow,
}: LinkToOpen): void {
  if (isMobile || isNative) onNavigateAway?.(url)
  else (openWindow ?? window.open)(url, '_blank', 'noopener,noreferrer')
}
