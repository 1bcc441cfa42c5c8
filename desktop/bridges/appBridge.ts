/*
 * Puts the bridge on the page first, then watches its theme.
 */
import { electronBridgeHost } from './electronBridgeHost'
import { installDesktopBridge } from './installDesktopBridge'
import { watchRootTheme } from './watchRootTheme'

installDesktopBridge(electronBridgeHost)
watchRootTheme(electronBridgeHost)
