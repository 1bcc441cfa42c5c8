/*
 * Wraps a Playwright page in the events and methods that the shell expects of its web contents.
 * The object exists at once, while the browser's page arrives later through `whenOpen`, so calls
 * made early wait for it. Browser events are translated into the shell's events, and addresses are
 * converted on the way in and out. Sizes and pictures go through a shared `takeTurn`.
 */
import { EventEmitter } from 'node:events'
import type { WindowOpenHandlerResponse } from 'electron'
import type { CDPSession, Dialog, Frame, Page } from 'playwright-core'
import { Preventable } from '../Preventable'
import { toBrowserAddress, toShellAddress } from './appAddresses'
import type { TakeTurn } from './createTurns'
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
  /** A document that replaces the content of an address at the next load. */
  document: { address: string; html: string } | null = null
  openHandler: (details: { url: string }) => WindowOpenHandlerResponse = () => ({ action: 'deny' })
  #size = { width: 0, height: 0 }
  #zoom = 1
  readonly #frames = new Map<Frame, number>()
  #page: Page | null = null
  /**
   * A count and not a flag, because loads can overlap: the first to end must not hide that another
   * is still running.
   */
  #shellLoads = 0
  readonly #takeTurn: TakeTurn

  constructor(opening: Promise<Page>, takeTurn: TakeTurn) {
    super()
    this.#takeTurn = takeTurn
    this.whenOpen = opening.then((page) => {
      this.#page = page
      // Runs before `whenOpen` resolves, so the listeners are attached before any load that waits
      // for it.
      this.#follow(page)
      return page
    })
  }

  /**
   * True while the shell itself loads something. When the page navigates, the shell is asked first.
   */
  get isShellLoading(): boolean {
    return this.#shellLoads > 0
  }

  #follow(page: Page): void {
    page.on('load', () => {
      this.emit('did-finish-load')
      this.#tellTitle(page)
    })
    page.on('close', () => this.emit('destroyed'))
    page.on('crash', () => this.emit('render-process-gone', {}, { reason: 'crashed' }))
    page.on('requestfailed', (request) => {
      // For the shell's own loads, the caller gets the failure.
      const isOfPage = request.isNavigationRequest() && !this.isShellLoading
      if (isOfPage && request.frame() === page.mainFrame())
        void this.#fail(page, request.url(), request.failure()?.errorText)
    })
    // Playwright leaves a page waiting while a dialog it reports to a listener is unanswered, so
    // each one gets an answer.
    page.on('dialog', (dialog) => this.#answer(dialog))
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
      .then((session) => this.#followNavigation(page, session))
      .catch(() => {})
  }

  async #followNavigation(page: Page, session: CDPSession): Promise<void> {
    session.on('Page.frameNavigated', ({ frame }) => {
      // A frame with a parent is embedded in the page, and its navigation does not change the
      // page's address.
      if (!frame.parentId) this.emit('did-navigate', {}, toShellAddress(frame.url))
    })
    session.on('Page.navigatedWithinDocument', () => {
      this.emit('did-navigate-in-page')
      // Moving within a document fires no `load`, so the title is read here as well.
      this.#tellTitle(page)
    })
    // Comes after the listeners, so that no event is sent before they can hear it.
    await session.send('Page.enable')
  }

  #tellTitle(page: Page): void {
    page.title().then(
      (title) => this.emit('page-title-updated', {}, title),
      () => {},
    )
  }

  #answer(dialog: Dialog): void {
    const event = new Preventable()
    if (dialog.type() === 'beforeunload') this.emit('will-prevent-unload', event)
    // For `beforeunload`, a listener that prevents the event lets the page go, and otherwise the
    // page stays. Other dialogs emit nothing and are dismissed.
    void (event.defaultPrevented ? dialog.accept() : dialog.dismiss())
  }

  frameOf(frame: Frame): ShellFrame {
    const parent = frame.parentFrame()
    // Numbers frames from 1 in the order they are first seen and keeps the number, so the same
    // frame can be recognised in later messages.
    if (!this.#frames.has(frame)) this.#frames.set(frame, this.#frames.size + 1)
    return {
      url: toShellAddress(frame.url()),
      parent: parent && this.frameOf(parent),
      processId: this.id,
      routingId: this.#frames.get(frame) ?? 0,
      send: (channel, ...values) => this.send(channel, ...values),
    }
  }

  isDestroyed = () => this.#page?.isClosed() ?? false
  getURL = () => toShellAddress(this.#page?.url() ?? '')
  setWindowOpenHandler = (handler: typeof this.openHandler) => void (this.openHandler = handler)
  setVisualZoomLevelLimits = async () => {}
  openDevTools = () => {}
  closeDevTools = () => {}
  toggleDevTools = () => {}
  isDevToolsFocused = () => false
  focus = () => {}
  executeJavaScript = async (script: string) => (await this.whenOpen).evaluate(script)

  send(channel: string, ...values: unknown[]): void {
    // This function runs inside the page, so it can't use anything from the surrounding code;
    // channel and values travel as arguments. A page without the receiving function drops the
    // message.
    const deliver = ([name, list]: [string, unknown[]]) => {
      const page = window as unknown as Record<symbol, ((name: string, list: unknown[]) => void) | undefined>
      page[Symbol.for('halvo.fromShell')]?.(name, list)
    }
    // Ignores errors, because a page that is being closed can't receive anything.
    this.whenOpen
      .then((page) => page.evaluate(deliver, [channel, values] as [string, unknown[]]))
      .catch(() => {})
  }

  async loadURL(url: string, { baseURLForDataURL = '' } = {}): Promise<void> {
    if (baseURLForDataURL) {
      // The content starts after the first comma: `data:text/html,%3Cp%3E` gives `<p>`. It is
      // stored before the navigation to the base address starts, so it is there when that address
      // is requested.
      const html = decodeURIComponent(url.slice(url.indexOf(',') + 1))
      this.document = { address: baseURLForDataURL, html }
    }
    const address = toBrowserAddress(baseURLForDataURL || url)
    await this.#load(address, (page) => page.goto(address))
  }

  loadFile = (path: string) => this.loadURL(`file://${path}`)
  reload = () => void this.#load(this.getURL(), (page) => page.reload()).catch(() => {})
  reloadIgnoringCache = () => this.reload()

  async #load(address: string, start: (page: Page) => Promise<unknown>): Promise<void> {
    const page = await this.whenOpen
    this.#shellLoads += 1
    try {
      await start(page)
    } catch (error) {
      // The count drops in `finally`, after this wait, so the failure still counts as the shell's
      // own and is not reported a second time by `requestfailed`.
      throw await this.#fail(page, address, String(error))
    } finally {
      this.#shellLoads -= 1
    }
  }

  /** Reports to the shell that a page couldn't be loaded. Returns the error for the caller. */
  async #fail(page: Page, address: string, words = ''): Promise<Error> {
    // `net::ERR_CONNECTION_REFUSED at …` gives that name and -102. A name missing from the table
    // keeps its name but gets -2, and text without a name becomes `ERR_FAILED`.
    const name = /ERR_[A-Z_]+/.exec(words)?.[0] ?? 'ERR_FAILED'
    const code = ERROR_CODES[name] ?? -2
    // The browser shows an error page of its own, which would call off the shell's.
    if (name !== 'ERR_ABORTED')
      await page.waitForURL(/^chrome-error:/, { timeout: 2_000, waitUntil: 'commit' }).catch(() => {})
    if (!this.isDestroyed()) this.emit('did-fail-load', {}, code, name, toShellAddress(address), true)
    return Object.assign(new Error(`${name} (${code})`), { errno: code, code: name })
  }

  close({ waitForBeforeUnload = false } = {}): void {
    void this.whenOpen.then((page) => page.close({ runBeforeUnload: waitForBeforeUnload })).catch(() => {})
  }

  /** Zooming a page gives it fewer pixels of its own for the same place in the window. */
  setZoomFactor(factor: number): void {
    this.#zoom = factor
    this.#fit()
  }

  setSize(width: number, height: number): void {
    this.#size = { width, height }
    this.#fit()
  }

  #fit(): void {
    const { width, height } = this.#size
    // A view starts with no size, so a zoom set before the first bounds is just remembered.
    // Afterwards both count: 1000 wide at zoom 1.25 gives the page 800 pixels.
    if (width < 1 || height < 1) return
    const viewport = { width: Math.round(width / this.#zoom), height: Math.round(height / this.#zoom) }
    this.#inTurn((page) => page.setViewportSize(viewport)).catch(() => {})
  }

  async #inTurn<Result>(run: (page: Page) => Promise<Result>): Promise<Result> {
    // Waits for the page before asking for a turn, so a page that opens slowly does not hold one.
    const page = await this.whenOpen
    return this.#takeTurn(() => run(page))
  }

  takePicture = () => this.#inTurn((page) => page.screenshot())

  /** Returns only the top row, because the shell reads nothing else. */
  async capturePage() {
    // Width and picture are read in the same turn, so that a resize that also waits its turn can't
    // come between them.
    const { width, row } = await this.#inTurn(async (page) => {
      const { width = 0 } = page.viewportSize() ?? {}
      const clip = { x: 0, y: 0, width, height: 1 }
      return { width, row: await page.screenshot({ clip, animations: 'allow' }) }
    })
    return { getSize: () => ({ width, height: 1 }), crop: () => ({ toBitmap: () => readTopRow(row) }) }
  }
}
