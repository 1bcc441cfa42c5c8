/*
 * Connects the strip's page to the window it belongs to.
 */
import { electronBridgeHost } from './electronBridgeHost'
import { installChromeStrip } from './installChromeStrip'

installChromeStrip(electronBridgeHost)
