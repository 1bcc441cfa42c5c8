/**
 * The program of the process that `openCapturingBrowser` starts. It controls one browser and ends
 * with it.
 */
import type { Browser, Page } from 'playwright-core'
import { type CaptureBridge, encodeOwnTab, PICTURE } from './encodeOwnTab'
import type { BrowserNews, BrowserOrder, BrowserWish } from './openCapturingBrowser'
import { openPublicTunnel } from './publicTunnel'

const SWITCHES = [
  '--auto-accept-this-tab-capture',
  '--autoplay-policy=no-user-gesture-required',
  // A muted tab is captured silent. This keeps the room off the machine's speakers instead.
  '--disable-audio-output',
  '--disable-gpu',
  '--disable-software-rasterizer',
  // The media network's addresses must be ones that the others on this machine can reach.
  '--disable-features=WebRtcHideLocalIpsWithMdns',
  '--allow-loopback-in-peer-connection',
]

/**
 * The browser is controlled through a pipe and ends when that is closed. So none is left if the
 * platform is killed.
 */
async function launch({ program, address }: BrowserWish): Promise<Browser> {
  const { chromium } = await import('playwright-core')
  const tunnel = await openPublicTunnel()
  const start = (chromiumSandbox: boolean) =>
    chromium.launch({
      executablePath: program,
      args: SWITCHES,
      // Without the popup blocker, a web page on the stage could open windows without end.
      ignoreDefaultArgs: ['--mute-audio', '--disable-popup-blocking'],
      chromiumSandbox,
      // Web pages on the stage reach the platform only in the way that everybody can, and nothing
      // else on this machine. The last matching rule counts.
      proxy: { server: tunnel.address, bypass: `<-loopback>, ${new URL(address).host}` },
      // Ignores these signals, because the platform first saves running recordings.
      handleSIGINT: false,
      handleSIGTERM: false,
    })
  const startSafest = () =>
    process.getuid?.() === 0
      ? start(false)
      : start(true).catch(() => {
          console.warn('This machine gives Chromium no sandbox: rooms are captured without one.')
          return start(false)
        })
  try {
    const browser = await startSafest()
    browser.once('disconnected', tunnel.close)
    return browser
  } catch (error) {
    tunnel.close()
    throw error
  }
}

async function connectBridge(page: Page, { onPackets, onLost }: BrowserWish) {
  // Web pages on the stage can also call these functions, so only calls from our own page are
  // accepted.
  const offer = <Values extends unknown[]>(name: keyof CaptureBridge, answer: (...values: Values) => void) =>
    page.exposeBinding(name, ({ frame }, ...values) => {
      if (frame === page.mainFrame()) answer(...(values as Values))
    })
  await offer('halvoDeliver', onPackets)
  await offer('halvoCaptureFailed', onLost)
  // Our TypeScript loader wraps every named function in a call of this helper.
  await page.addInitScript('globalThis.__name ??= (named) => named')
}

/** Opens an address in a browser of its own. */
async function open(wish: BrowserWish) {
  const browser = await launch(wish)
  try {
    const page = await browser.newPage({ viewport: { width: PICTURE.width, height: PICTURE.height } })
    await connectBridge(page, wish)
    const answer = await page.goto(wish.address, { waitUntil: 'domcontentloaded' })
    if (!answer?.ok()) throw new Error(`The Studio page answered ${answer?.status()}.`)
    page.on('crash', () => wish.onLost('The page has crashed.'))
    page.on('close', () => wish.onLost('The browser has ended.'))
    const askForKeyFrame = () => (globalThis as unknown as CaptureBridge).halvoAskForKeyFrame?.()
    return {
      startCapturing: () => page.evaluate(encodeOwnTab, PICTURE),
      // If this fails, the next regular key frame is used.
      askForKeyFrame: () => void page.evaluate(askForKeyFrame).catch(() => {}),
      close: () => browser.close(),
    }
  } catch (error) {
    await browser.close()
    throw error
  }
}

const tell = (news: BrowserNews) => void process.send?.(news)
const fail = (error: unknown) => tell({ is: 'failed', reason: String(error) })

async function follow(wish: Extract<BrowserOrder, { do: 'open' }>) {
  const browser = await open({
    ...wish,
    onPackets: (packets, format) => tell({ is: 'captured', packets, format }),
    onLost: (reason) => tell({ is: 'lost', reason }),
  })
  process.on('message', (order: BrowserOrder) => {
    if (order.do === 'capture') browser.startCapturing().then(() => tell({ is: 'capturing' }), fail)
    if (order.do === 'send a key frame') browser.askForKeyFrame()
    if (order.do === 'close') void browser.close().finally(() => process.exit())
  })
  tell({ is: 'open' })
}

process.once('message', (order: BrowserOrder) => {
  if (order.do === 'open') follow(order).catch(fail)
})
// The platform has ended.
process.on('disconnect', () => process.exit())
// The platform first saves running recordings.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => {})
