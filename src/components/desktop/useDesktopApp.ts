import { useCallback, useEffect, useState } from 'react'
import {
  getDesktopBridge,
  type DesktopAppBridge,
  type DesktopAppState,
  type DesktopCommand,
} from '@/lib/platform/desktopBridge'

export type RunDesktopCommand = (command: DesktopCommand) => Promise<boolean | undefined>

/** The desktop shell's settings; none in a browser, in the phone app and in shells that can't run commands. */
export function getDesktopAppBridge(): DesktopAppBridge | null {
  const app = getDesktopBridge()?.app
  return typeof app?.run === 'function' ? app : null
}

/** The state of the desktop app, as it changes, and the way to its commands. */
export function useDesktopApp(): {
  available: boolean
  state: DesktopAppState | null
  run: RunDesktopCommand
} {
  const bridge = getDesktopAppBridge()
  const [state, setState] = useState<DesktopAppState | null>(null)

  useEffect(() => {
    if (!bridge) return undefined
    let isWanted = true
    const stop = bridge.onState((next) => {
      if (isWanted && next) setState(next)
    })
    bridge.getState().then(
      // What was pushed meanwhile is newer.
      (first) => isWanted && first && setState((current) => current ?? first),
      () => {},
    )
    return () => {
      isWanted = false
      stop()
    }
  }, [bridge])

  const run = useCallback<RunDesktopCommand>(
    async (command) => bridge?.run(command).catch(() => false),
    [bridge],
  )
  return { available: bridge !== null, state, run }
}
