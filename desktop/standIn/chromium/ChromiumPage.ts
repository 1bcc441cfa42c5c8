import { EventEmitter } from 'node:events'
import type { WindowOpenHandlerResponse } from 'electron'
import type { CDPSession, Dialog, Frame, Page } from 'playwright-core'
import { Preventable } from '../Preventable'
import { toBrowserAddress, toShellAddress } from './appAddresses'
import { readTopRow } from './pictures'

const ERROR_CODES: Record<string, number> = {
  ERR_ABORTED: -3,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
}

export interface ShellFrame {
  url: string
  parent: ShellFrame | null
  processId: number
  routingId: number
  send: (channel: string, ...values: unknown[]) => void
}

let lastId = 0

/** A page of the browser that behaves like a page of the runtime, from before the browser has opened it. */
export class ChromiumPage extends EventEmitter {
  readonly id = (lastId += 1)
  readonly whenOpen: Promise<Page>
  /** A load that the shell itself has started; pages have to ask. */
  isShellLoading = false
  /** A document that stands in for an address, for the next load. */
  document: { address: string; html: string } | null = null
  openHandler: (details: { url: string }) => WindowOpenHandlerResponse = () => ({ action: 'deny' })
  private size = { width: 0, height: 0 }
  private zoom = 1
  private readonly frames = new Map<Frame, number>()
  private page: Page | null = null

  constructor(opening: Promise<Page>) {
    super()
    this.whenOpen = opening.then((page) => {
      this.page = page
      this.follow(page)
      return page
    })
  }

  private follow(page: Page): void {
    page.on('load', () => {
      this.emit('did-finish-load')
      this.tellTitle(page)
    })
    page.on('close', () => this.emit('destroyed'))
    page.on('crash', () => this.emit('render-process-gone', {}, { reason: 'crashed' }))
    page.on('dialog', (dialog) => this.answer(dialog))
    page.on('console', (message) => {
      const { url, lineNumber } = message.location()
      this.emit('console-message', {
        level: message.type(),
        message: message.text(),
        sourceId: url,
        lineNumber,
      })
    })
    page
      .context()
      .newCDPSession(page)
      .then((session) => this.followNavigation(page, session))
      .catch(() => {})
  }

  private async followNavigation(page: Page, session: CDPSession): Promise<void> {
    session.on('Page.frameNavigated', ({ frame }) => {
      if (!frame.parentId) this.emit('did-navigate', {}, toShellAddress(frame.url))
    })
    session.on('Page.navigatedWithinDocument', () => {
      this.emit('did-navigate-in-page')
      this.tellTitle(page)
    })
    await session.send('Page.enable')
  }

  private tellTitle(page: Page): void {
    page.title().then(
      (title) => this.emit('page-title-updated', {}, title),
      () => {},
    )
  }

  private answer(dialog: Dialog): void {
    const event = new Preventable()
    if (dialog.type() === 'beforeunload') this.emit('will-prevent-unload', event)
    void (event.defaultPrevented ? dialog.accept() : dialog.dismiss())
  }

  frameOf(frame: Frame): ShellFrame {
    const parent = frame.parentFrame()
    if (!this.frames.has(frame)) this.frames.set(frame, this.frames.size + 1)
    return {
      url: toShellAddress(frame.url()),
      parent: parent && this.frameOf(parent),
      processId: this.id,
      routingId: this.frames.get(frame) ?? 0,
      send: (channel, ...values) => this.send(channel, ...values),
    }
  }

  isDestroyed = () => this.page?.isClosed() ?? false
  getURL = () => toShellAddress(this.page?.url() ?? '')
  setWindowOpenHandler = (handler: typeof this.openHandler) => void (this.openHandler = handler)
  setVisualZoomLevelLimits = async () => {}
  openDevTools = () => {}
  closeDevTools = () => {}
  toggleDevTools = () => {}
  isDevToolsFocused = () => false
  focus = () => {}
  executeJavaScript = async (script: string) => (await this.whenOpen).evaluate(script)

  send(channel: string, ...values: unknown[]): void {
    const deliver = ([name, list]: [string, unknown[]]) => {
      const page = window as unknown as Record<symbol, ((name: string, list: unknown[]) => void) | undefined>
      page[Symbol.for('halvo.fromShell')]?.(name, list)
    }
    // A page that is just leaving hears nothing more.
    this.whenOpen
      .then((page) => page.evaluate(deliver, [channel, values] as [string, unknown[]]))
      .catch(() => {})
  }

  async loadURL(url: string, { baseURLForDataURL = '' } = {}): Promise<void> {
    if (baseURLForDataURL) {
      const html = decodeURIComponent(url.slice(url.indexOf(',') + 1))
      this.document = { address: baseURLForDataURL, html }
    }
    await this.load((page) => page.goto(toBrowserAddress(baseURLForDataURL || url)))
  }

  loadFile = (path: string) => this.loadURL(`file://${path}`)
  reload = () => void this.load((page) => page.reload()).catch(() => {})
  reloadIgnoringCache = () => this.reload()

  private async load(start: (page: Page) => Promise<unknown>): Promise<void> {
    const page = await this.whenOpen
    this.isShellLoading = true
    try {
      await start(page)
    } catch (error) {
      const name = /ERR_[A-Z_]+/.exec(String(error))?.[0] ?? 'ERR_FAILED'
      const code = ERROR_CODES[name] ?? -2
      if (!this.isDestroyed()) this.emit('did-fail-load', {}, code, name, this.getURL(), true)
      throw Object.assign(new Error(`${name} (${code})`), { errno: code, code: name })
    } finally {
      this.isShellLoading = false
    }
  }

  close({ waitForBeforeUnload = false } = {}): void {
    void this.whenOpen.then((page) => page.close({ runBeforeUnload: waitForBeforeUnload })).catch(() => {})
  }

  /** Zooming a page gives it fewer pixels of its own for the same place in the window. */
  setZoomFactor(factor: number): void {
    this.zoom = factor
    this.fit()
  }

  setSize(width: number, height: number): void {
    this.size = { width, height }
    this.fit()
  }

  private fit(): void {
    const { width, height } = this.size
    if (width < 1 || height < 1) return
    const viewport = { width: Math.round(width / this.zoom), height: Math.round(height / this.zoom) }
    this.whenOpen.then((page) => page.setViewportSize(viewport)).catch(() => {})
  }

  /** Its top row only, for that is all the shell looks at. */
  async capturePage() {
    const page = await this.whenOpen
    const { width } = page.viewportSize() ?? { width: 0 }
    const row = await page.screenshot({ clip: { x: 0, y: 0, width, height: 1 }, animations: 'allow' })
    return { getSize: () => ({ width, height: 1 }), crop: () => ({ toBitmap: () => readTopRow(row) }) }
  }
}
