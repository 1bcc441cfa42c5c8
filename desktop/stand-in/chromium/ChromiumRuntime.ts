/*
 * Builds the `Runtime` that the shell's main process runs on, out of one browser context. `open`
 * prepares the context, and `createRuntime` then hands the shell windows, views, channels and a
 * session that all live in this object. Messages from pages arrive in `#hear`, which finds the
 * sending `ChromiumPage` and passes them to the channels, the page's own events or the session.
 * Pictures of whole windows are assembled on a separate page, the desk.
 */
import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { release } from 'node:os'
import { extname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { MessageBoxOptions, Rectangle } from 'electron'
import type { BrowserContext, Frame, Page } from 'playwright-core'
import { DESKTOP_APP_ORIGIN } from '../../policies/addresses'
import { systemClock } from '../../runtime/Clock'
import type { Runtime, ViewOptions } from '../../runtime/Runtime'
import { Preventable } from '../Preventable'
import { StandInApp } from '../StandInApp'
import { StandInChannels } from '../StandInChannels'
import type { StandInWindow } from '../StandInWindow'
import { STAND_IN_ORIGIN, toShellAddress } from './appAddresses'
import { ChromiumPage, type ShellFrame } from './ChromiumPage'
import { createTurns } from './createTurns'
import { drawCard, stitch } from './pictures'
import { relaySockets } from './relaySockets'
import { routeRequests } from './routeRequests'
import { StandInSession } from './StandInSession'

type ServeApp = (request: Request) => Response | Promise<Response>

/**
 * A script template with two gaps, `__FACTS__` and `__BRIDGE__`, which `#openPage` fills for each
 * page.
 */
const PAGE_WORLD = readFileSync(new URL('pageWorld.js', import.meta.url), 'utf8')

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
}

/** The sources that can be shared. A browser can't see other programs. */
const SOURCES = [
  { id: 'screen:0:0', name: 'Entire screen', color: '#0f766e' },
  { id: 'window:7:0', name: 'Slides', color: '#b45309' },
]

export interface ChromiumRuntimeOptions {
  /** Keeps zoom and downloads. */
  dataFolder: string
  isPackaged?: boolean
  /** The origin of the app's pages while it runs from its sources. */
  devOrigin?: string
}

interface StandInSource {
  id: string
  name: string
  thumbnail: ReturnType<typeof imageOf>
}

interface StandInView {
  webContents: ChromiumPage
  bounds: Rectangle
  isVisible: boolean
}

/**
 * What a page sends through `__tellShell`. `ask` is answered with a value or a problem, and
 * `capture` with the chosen source or undefined; the other kinds get no answer.
 */
type PageMessage =
  | { kind: 'tell' | 'ask'; channel: string; values: unknown[] }
  | { kind: 'capture'; audioRequested: boolean; userGesture: boolean }
  | { kind: 'open'; address: string }
  | { kind: 'fullScreen'; isOn: boolean }
  | { kind: 'mouseDown' }
  | { kind: 'key'; press: object }

/**
 * Runs the shell's main process with an installed Chromium, for machines without the runtime's own
 * program. Each page view is a page of the browser. A window only exists as a picture of its views.
 */
export class ChromiumRuntime {
  readonly app: StandInApp
  readonly opened: string[] = []
  clipboard = ''
  /** Chooses a button in the shell's dialogs, by its number. */
  answerDialog = (options: MessageBoxOptions): number => options.defaultId ?? 0
  readonly #context: BrowserContext
  /**
   * A page of no window, on which pictures are stitched and source cards drawn. Both replace what
   * it shows, so each use takes a turn.
   */
  readonly #desk: Page
  readonly #options: ChromiumRuntimeOptions
  readonly #channels = new StandInChannels()
  readonly #session = new StandInSession()
  readonly #takeTurn = createTurns()
  readonly #pages = new Map<Page, ChromiumPage>()
  /**
   * The order of the views matters: `pagesOf` takes the first as the application and the second as
   * the strip.
   */
  readonly #views = new Map<StandInWindow, StandInView[]>()
  #sources: Promise<StandInSource[]> | null = null
  /**
   * Answers with an error until the shell registers its own through `protocol.handle`.
   */
  #serveApp: ServeApp = () => Response.error()

  private constructor(context: BrowserContext, desk: Page, options: ChromiumRuntimeOptions) {
    this.#context = context
    this.#desk = desk
    this.#options = options
    this.app = new StandInApp({
      isPackaged: options.isPackaged === true,
      version: '1.0.0',
      folders: { userData: options.dataFolder, downloads: join(options.dataFolder, 'downloads') },
    })
  }

  /** The browser's context belongs to the shell from now on, and ends with it. */
  static async open(context: BrowserContext, options: ChromiumRuntimeOptions): Promise<ChromiumRuntime> {
    // Reuses the page that a context may already have, and opens one otherwise.
    const desk = context.pages()[0] ?? (await context.newPage())
    const host = new ChromiumRuntime(context, desk, options)
    // The binding and the routes belong to the context, so they must be in place before the shell
    // opens its first view; later pages then have them from their first request.
    await context.exposeBinding('__tellShell', ({ page, frame }, message: PageMessage) =>
      host.#hear(page, frame, message),
    )
    await routeRequests(context, {
      findPage: (source) => host.#pages.get(source),
      // Looks up `#serveApp` at each request, because the shell replaces it after this line has
      // run.
      serveApp: (request) => host.#serveApp(request),
    })
    if (options.isPackaged) await relaySockets(context)
    host.app.on('quit', () => void host.close())
    return host
  }

  /** Ends the browser; the shell's windows go with it. */
  close = () => this.#context.close()

  /** A picture of a window as a person would see it, with all of its views. */
  async pictureOf(win: StandInWindow | undefined = this.app.windows[0]): Promise<Buffer> {
    const views = (win && this.#views.get(win)) ?? []
    const layers = views
      .filter(({ isVisible, bounds }) => isVisible && bounds.height > 0)
      .map(async ({ webContents, bounds }) => ({ png: await webContents.takePicture(), ...bounds }))
    // The views' pictures each take a turn of their own and are awaited first, so no turn is
    // requested from within another.
    const pictures = await Promise.all(layers)
    return this.#takeTurn(() => stitch(this.#desk, win?.getBounds() ?? { width: 1, height: 1 }, pictures))
  }

  /** The browser's pages behind a window: the application, and the strip above it. */
  async pagesOf(win: StandInWindow | undefined = this.app.windows[0]): Promise<{ app: Page; strip: Page }> {
    const [app, strip] = (win && this.#views.get(win)) ?? []
    if (!app || !strip) throw new Error('There is no such window.')
    return { app: await app.webContents.whenOpen, strip: await strip.webContents.whenOpen }
  }

  async #hear(source: Page, frame: Frame, message: PageMessage): Promise<unknown> {
    const sender = this.#pages.get(source)
    // The desk is not in `#pages`, nor is a page that is still opening, so their messages are
    // dropped.
    if (!sender) return undefined
    const event = { sender, senderFrame: sender.frameOf(frame) }
    switch (message.kind) {
      case 'tell':
        return void this.#channels.emit(message.channel, event, ...message.values)
      case 'ask':
        return this.#channels.invoke(event, message.channel, message.values).then(
          (value) => ({ value }),
          (error: Error) => ({ problem: error.message }),
        )
      case 'open': {
        // Without a page that the browser has made, the new window loads the address itself.
        const response = sender.openHandler({ url: toShellAddress(message.address) })
        if (response.action === 'allow') response.createWindow?.({})
        return undefined
      }
      case 'fullScreen':
        return void sender.emit(message.isOn ? 'enter-html-full-screen' : 'leave-html-full-screen')
      case 'mouseDown':
        // Nothing reads this event afterwards, so a listener that prevents it does not stop the
        // click in the page.
        return void sender.emit('before-mouse-event', new Preventable(), { type: 'mouseDown' })
      case 'key':
        return void sender.emit('before-input-event', new Preventable(), {
          type: 'keyDown',
          ...message.press,
        })
      case 'capture': {
        const video = (await this.#session.capture(event.senderFrame, message))?.video
        // Read after the session has decided, so sources that the shell listed while deciding are
        // found. If none were ever listed, or no video was granted, the page gets undefined.
        const chosen = (await this.#sources)?.find(({ id }) => video && 'id' in video && id === video.id)
        return chosen && { name: chosen.name, picture: chosen.thumbnail.toDataURL() }
      }
    }
  }

  get #appOrigin(): string {
    return this.#options.isPackaged ? DESKTOP_APP_ORIGIN : (this.#options.devOrigin ?? '')
  }

  async #openPage(bridgeFile: string): Promise<Page> {
    const [page, bridge] = await Promise.all([this.#context.newPage(), readFile(bridgeFile, 'utf8')])
    const facts = {
      platform: process.platform,
      systemVersion: release(),
      versions: { electron: 'Chromium stand-in', chrome: this.#context.browser()?.version() ?? '' },
      protocol: `${this.#appOrigin.split(':', 1)[0]}:`,
    }
    // As a function, the bridge sees the given `require`, `process` and `location` instead of the
    // page's. The line break before the brace keeps a comment at the end of the bridge from
    // swallowing it.
    const installBridge = `function (require, process, location) {\n${bridge}\n}`
    // The replacements are functions because `replace` would read signs such as `$&` in a plain
    // string as patterns. Facts go in before the bridge, so the bridge's own text is never
    // searched for `__FACTS__`.
    const content = PAGE_WORLD.replace('__FACTS__', () => JSON.stringify(facts)).replace(
      '__BRIDGE__',
      () => installBridge,
    )
    // Runs in each new document before the page's own scripts. It is added before the page is
    // handed out, so the first load already has it.
    await page.addInitScript({ content })
    return page
  }

  #openView({ webPreferences }: ViewOptions): StandInView {
    const page = new ChromiumPage(this.#openPage(webPreferences.preload ?? ''), this.#takeTurn)
    // Registered before the shell holds the view, so it runs before any load the shell requests,
    // and the first message finds its sender.
    void page.whenOpen.then((opened) => {
      this.#pages.set(opened, page)
      opened.on('download', (download) => this.#session.download(download))
    })
    page.setZoomFactor(webPreferences.zoomFactor ?? 1)
    const view = { webContents: page, bounds: { x: 0, y: 0, width: 0, height: 0 }, isVisible: true }
    // Adds the methods to `view` itself and returns that same object, so later changes to its
    // bounds and visibility show in `pictureOf`.
    return Object.assign(view, {
      setBackgroundColor: () => {},
      setVisible: (isVisible: boolean) => void (view.isVisible = isVisible),
      setBounds: (bounds: Rectangle) => {
        view.bounds = bounds
        page.setSize(bounds.width, bounds.height)
      },
    })
  }

  #listSources(): Promise<StandInSource[]> {
    // Keeps the promise and not the result, so calls that overlap share one drawing.
    this.#sources ??= this.#takeTurn(async () => {
      const sources: StandInSource[] = []
      // One card after the other, because all are drawn on the same desk.
      for (const { id, name, color } of SOURCES) {
        sources.push({ id, name, thumbnail: imageOf(await drawCard(this.#desk, name, color)) })
      }
      return sources
    })
    return this.#sources
  }

  #ask(options: MessageBoxOptions): number {
    const answer = this.answerDialog(options)
    // Logs the label of the chosen button, or its number if there is no such label.
    console.log(
      `[desktop] ${options.message} ${options.detail ?? ''} → ${options.buttons?.[answer] ?? answer}`,
    )
    return answer
  }

  /** Creates the runtime for the shell's main process. */
  createRuntime(): Runtime {
    const display = () => ({ workArea: { x: 0, y: 0, width: 1600, height: 1040 } })
    const runtime = {
      platform: process.platform,
      systemVersion: release(),
      execPath: process.execPath,
      clock: systemClock,
      app: this.app,
      protocol: {
        registerSchemesAsPrivileged: () => {},
        // The scheme is ignored, and the function registered last serves the requests.
        handle: (_scheme: string, serve: ServeApp) => void (this.#serveApp = serve),
      },
      fetchFile: async (fileUrl: string) => {
        const path = fileURLToPath(fileUrl)
        // A file ending outside the table is sent as plain bytes: `.css` gives `text/css`, while
        // `.txt` gives `application/octet-stream`.
        const type = CONTENT_TYPES[extname(path)] ?? 'application/octet-stream'
        return new Response(await readFile(path), { headers: { 'Content-Type': type } })
      },
      openWindow: (options: object) => this.app.openWindow(options),
      openView: (options: ViewOptions) => this.#openView(options),
      addView: (win: StandInWindow, view: StandInView) =>
        void this.#views.set(win, [...(this.#views.get(win) ?? []), view]),
      allWindows: () => this.app.windows,
      focusedWindow: () => this.app.windows.find((win) => win.isFocused()) ?? null,
      // Every name gets the same session, so permissions and downloads are shared by all views.
      session: () => this.#session,
      channels: this.#channels,
      // `processId` carries the page's own number here, as set in `frameOf`.
      pageOfFrame: ({ processId }: ShellFrame) =>
        [...this.#pages.values()].find(({ id }) => id === processId),
      screen: { getPrimaryDisplay: display, getDisplayMatching: display },
      capturer: { getSources: () => this.#listSources() },
      dialog: {
        // The options come last, whether or not a window is passed before them.
        showMessageBoxSync: (...values: unknown[]) => this.#ask(values.at(-1) as MessageBoxOptions),
        showMessageBox: async (...values: unknown[]) => ({
          response: this.#ask(values.at(-1) as MessageBoxOptions),
        }),
      },
      clipboard: { writeText: async (text: string) => void (this.clipboard = text) },
      openExternal: async (address: string) => {
        this.opened.push(address)
        console.log(`[desktop] Opens outside the app: ${address}`)
      },
      setMenu: () => {},
      theme: new EventEmitter(),
      systemPreferences: { getMediaAccessStatus: () => 'granted' },
      loadUpdater: async () => Promise.reject(new Error('Only installed apps update themselves.')),
      macUpdater: new EventEmitter(),
      runProgram: async () => Promise.reject(new Error('There is no such program here.')),
    }
    // The object covers a part of the real types, so the compiler can't check it against
    // `Runtime`; a member added there must be added here by hand.
    return runtime as unknown as Runtime
  }

  /**
   * Gives the browser the permissions that the shell has decided. Call it after the shell has set
   * them.
   */
  async grantPermissions(): Promise<void> {
    // The session is asked about the app's own origin, but the browser needs the origin it really
    // loads from, which differs in a packaged run.
    const origin = this.#options.isPackaged ? STAND_IN_ORIGIN : this.#appOrigin
    const names = this.#session.grantedTo(`${this.#appOrigin}/`)
    await this.#context.grantPermissions([...names, 'local-network-access'], { origin })
  }
}

/**
 * Wraps the bytes in the few image methods used here. The bytes 1, 2, 3 give a data address that
 * ends in `AQID`.
 */
const imageOf = (jpeg: Buffer) => ({
  isEmpty: () => false,
  toJPEG: () => jpeg,
  toDataURL: () => `data:image/jpeg;base64,${jpeg.toString('base64')}`,
})
