/*
 * Builds the object through which the page talks to the main process, and exposes it under one
 * name. Arguments from the page are turned into plain text and booleans before they are sent, and
 * commands are checked against the allowed names. Calls that need an answer return a promise, and
 * a live session is only announced. Picks and app states come back through listeners, which the
 * page removes with the function it got on subscribing.
 */
import {
  canShareSystemAudio,
  DESKTOP_CHANNELS,
  hasSystemSharePicker,
  isAppCommand,
} from '@protocol/desktopChannels'
import type {
  DesktopAppBridge,
  DesktopAppState,
  DesktopBridge,
  DesktopPlatform,
  DesktopScreenShare,
  ScreenSharePick,
} from '@/lib/platform/desktopBridge'
import { toText } from '../toText'
import type { BridgeHost } from './BridgeHost'
import { createSecurityChecks } from './createSecurityChecks'

/** Puts `halvoDesktop` on the page. The main process checks every sender again, so nothing here is trusted. */
export function installDesktopBridge(host: BridgeHost): void {
  const { ipcRenderer, system } = host
  const bridge: DesktopBridge = {
    isDesktopShell: true,
    platform: system.platform as DesktopPlatform,
    writeClipboardText: (text) => ipcRenderer.invoke(DESKTOP_CHANNELS.clipboardWriteText, toText(text)),
    setLiveSession: (active) => ipcRenderer.send(DESKTOP_CHANNELS.liveSession, active === true),
    focusLiveSession: (targetPath) =>
      ipcRenderer.invoke(DESKTOP_CHANNELS.focusLiveSession, toText(targetPath)),
    screenShare: createScreenShare(host),
    app: createAppSettings(host),
    // The outside service refuses pages with the app's own scheme. Pages from a web server use it
    // directly.
    securityCheck: location.protocol === 'halvo-studio:' ? createSecurityChecks(host) : undefined,
    versions: { shellRuntime: system.shellRuntime, browserEngine: system.browserEngine },
  }
  host.contextBridge.exposeInMainWorld('halvoDesktop', bridge)
}

function createScreenShare({ ipcRenderer, system }: BridgeHost): DesktopScreenShare {
  // There is room for one listener, and a new one replaces the old.
  let pickListener: ((pick: ScreenSharePick) => void) | null = null
  const choose: DesktopScreenShare['choose'] = (requestId, choice) =>
    ipcRenderer.invoke(
      DESKTOP_CHANNELS.screenShareChoice,
      toText(requestId),
      choice ? { sourceId: toText(choice.sourceId), shareAudio: choice.shareAudio === true } : null,
    )
  // Subscribed once when the bridge is built, not in `onPick`, so that a pick is heard even if the
  // page never listens. Nobody waits for the automatic answer, so its failure is ignored.
  ipcRenderer.on(DESKTOP_CHANNELS.screenSharePick, (_event, pick: ScreenSharePick) => {
    // If the page has no picker, the request is answered at once.
    if (pickListener) pickListener(pick)
    else choose(pick.requestId).catch(() => {})
  })
  return {
    canShareSound: canShareSystemAudio(system.platform, system.version),
    usesSystemPicker: hasSystemSharePicker(system.platform, system.version),
    onPick(listener) {
      pickListener = listener
      return () => {
        // Clears the slot only if it still holds this listener. If B has replaced A, stopping A
        // must not silence B.
        if (pickListener === listener) pickListener = null
      }
    },
    choose,
    refresh: (requestId) => ipcRenderer.invoke(DESKTOP_CHANNELS.screenShareRefresh, toText(requestId)),
    openScreenRecordingSettings: () => ipcRenderer.invoke(DESKTOP_CHANNELS.openScreenRecordingSettings),
  }
}

function createAppSettings({ ipcRenderer }: BridgeHost): DesktopAppBridge {
  return {
    getState: () => ipcRenderer.invoke(DESKTOP_CHANNELS.appState),
    // Being async, it also gives a refusal as a promise, so the page can await every command
    // alike.
    run: async (command) =>
      isAppCommand(command) ? ipcRenderer.invoke(DESKTOP_CHANNELS.appCommand, command) : false,
    onState(listener) {
      // Keeps the event object away from the page. The same function must be passed to
      // `removeListener`, so it is held in a constant.
      const hear = (_event: unknown, state: DesktopAppState) => listener(state)
      ipcRenderer.on(DESKTOP_CHANNELS.appState, hear)
      return () => void ipcRenderer.removeListener(DESKTOP_CHANNELS.appState, hear)
    },
  }
}
