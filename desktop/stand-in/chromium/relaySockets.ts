import type { BrowserContext } from 'playwright-core'
import { WebSocket } from 'ws'
import { DESKTOP_APP_ORIGIN } from '../../policies/addresses'

/**
 * Opens sockets for the installed app. The browser would send its own origin, which servers refuse.
 */
export async function relaySockets(context: BrowserContext): Promise<void> {
  await context.routeWebSocket(/./, (page) => {
    const server = new WebSocket(page.url(), { origin: DESKTOP_APP_ORIGIN })
    const opened = new Promise((resolve) => server.once('open', resolve))
    page.onMessage((message) => void opened.then(() => server.send(message)))
    page.onClose(() => server.close())
    server.on('message', (data: Buffer, isBinary) => page.send(isBinary ? data : data.toString()))
    // An error is always followed by a close, and that is all the page learns.
    server.on('error', () => {})
    server.on('close', () => void page.close().catch(() => {}))
  })
}
