import { contextBridge, ipcRenderer } from 'electron'
import type { BridgeHost } from './BridgeHost'

/** The runtime as the bridge scripts of sandboxed pages see it. */
export const electronBridgeHost: BridgeHost = {
  contextBridge,
  ipcRenderer,
  system: {
    platform: process.platform,
    version: process.getSystemVersion(),
    shellRuntime: process.versions.electron ?? '',
    browserEngine: process.versions.chrome ?? '',
  },
}
