import { REPORT_CHANNEL } from '@protocol/desktopChannels'
import { toText } from '../toText'
import { electronBridgeHost } from './electronBridgeHost'

/** The only function with which the check's page can reach the shell. */
electronBridgeHost.contextBridge.exposeInMainWorld('halvoSecurityCheck', {
  report: (type: unknown, value?: unknown) =>
    electronBridgeHost.ipcRenderer.send(REPORT_CHANNEL, toText(type), toText(value)),
})
