import type { ContextBridge, IpcRenderer } from 'electron'

/**
 * The parts of the runtime that a bridge needs. They are passed in, so that tests and the Chromium
 * replacement can run the same bridge.
 */
export interface BridgeHost {
  contextBridge: Pick<ContextBridge, 'exposeInMainWorld'>
  ipcRenderer: Pick<IpcRenderer, 'invoke' | 'send' | 'on' | 'removeListener'>
  system: {
    platform: string
    /** Of the operating system. */
    version: string
    shellRuntime: string
    browserEngine: string
  }
}
