import { TINT_REFRESH_CHANNEL } from '@protocol/desktopChannels'
import type { BridgeHost } from './BridgeHost'
import { whenDocumentReady } from './whenDocumentReady'

/** Lets the strip above the page follow a change between light and dark at once. */
export function watchRootTheme({ ipcRenderer }: BridgeHost): void {
  if (window.top !== window) return
  whenDocumentReady(() => {
    const root = document.documentElement
    const readTheme = () => `${root.getAttribute('class') ?? ''}|${root.getAttribute('data-theme') ?? ''}`
    let known = readTheme()
    new MutationObserver(() => {
      const theme = readTheme()
      if (theme === known) return
      known = theme
      ipcRenderer.send(TINT_REFRESH_CHANNEL)
    }).observe(root, { attributes: true, attributeFilter: ['class', 'data-theme'] })
  })
}
