import { REPORT_CHANNEL } from '@protocol/desktopChannels'
import { toText } from '../toText'
import { electronBridgeHost } from './electronBridgeHost'

/** The check page's only way out. */
electronBridgeHost.contextBridge.exposeInMainWorld('halvoSecurityCheck', {
  report: (type: unknown, value?: unknown) =>
    electronBridgeHost.ipcRenderer.send(REPORT_CHANNEL, toText(type), toText(value)),
})
