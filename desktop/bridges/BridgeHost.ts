import type { ContextBridge, IpcRenderer } from 'electron'

/** What a bridge needs of the runtime; handed in, so that tests and the Chromium stand-in can run the same bridge. */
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
