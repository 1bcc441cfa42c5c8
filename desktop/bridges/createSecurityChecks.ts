/*
 * Starts human-verification checks for the page and passes on their progress. Each check has its
 * own number, which travels with the request, its states and its cancel message, so one channel
 * listener serves several checks at once.
 */
import { CANCEL_CHANNEL, SOLVE_CHANNEL, STATE_CHANNEL } from '@protocol/desktopChannels'
import type { DesktopSecurityCheck, SecurityCheckState } from '@/lib/platform/desktopBridge'
import { toText } from '../toText'
import type { BridgeHost } from './BridgeHost'

/** The page's end of the human-verification window. */
export function createSecurityChecks({ ipcRenderer }: BridgeHost): DesktopSecurityCheck {
  let lastSecurityCheckId = 0
  const securityCheckListeners = new Map<number, (state: SecurityCheckState) => void>()
  ipcRenderer.on(STATE_CHANNEL, (_event, id: number, state: SecurityCheckState) =>
    securityCheckListeners.get(id)?.(state),
  )

  async function solve(id: number, request: Partial<Parameters<DesktopSecurityCheck['solve']>[0]>) {
    try {
      const token: unknown = await ipcRenderer.invoke(SOLVE_CHANNEL, {
        id,
        siteKey: toText(request.siteKey),
        action: toText(request.action),
        theme: request.theme === 'light' ? 'light' : 'dark',
      })
      if (typeof token === 'string' && token !== '') return token
      throw new Error('The security check did not finish.')
    } finally {
      // Runs after success and failure alike, so ended checks don't pile up in the map and late
      // states find no listener.
      securityCheckListeners.delete(id)
    }
  }

  return {
    solve(request, onState) {
      const id = (lastSecurityCheckId += 1)
      // Stored before the request goes out, so that no early state is missed. `cancel` leaves it
      // in place until the request settles.
      if (typeof onState === 'function') securityCheckListeners.set(id, onState)
      return { token: solve(id, request ?? {}), cancel: () => ipcRenderer.send(CANCEL_CHANNEL, id) }
    },
  }
}
