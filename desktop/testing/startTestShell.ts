/*
 * Runs the real startShell() against a made-up runtime and gives tests one object to drive it
 * with. The shell calls the runtime's functions, which store what they get in fields of TestShell
 * or answer from fields that a test can set; those are read at each call, so a change after the
 * start counts too. In the other direction, ask() and tell() send messages as a page would. Time
 * moves only through the clock, and work that was started without waiting may need settle() before
 * its result shows.
 */
import { EventEmitter } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import type { BuildSettings } from '@protocol/buildSettings'
import { DESKTOP_CHANNELS } from '@protocol/desktopChannels'
import type { DesktopAppState } from '@/lib/platform/desktopBridge'
import type { Runtime, ViewOptions } from '../runtime/Runtime'
import { StandInApp } from '../stand-in/StandInApp'
import { StandInChannels } from '../stand-in/StandInChannels'
import type { StandInWindow } from '../stand-in/StandInWindow'
import { startShell } from '../startShell'
import { MovableClock, settle } from './MovableClock'
import { type TestFrame, TestPage } from './TestPage'
import { TestSession } from './TestSession'
import { TestUpdater } from './TestUpdater'

export interface TestShellOptions {
  platform?: NodeJS.Platform
  systemVersion?: string
  isPackaged?: boolean
  env?: Record<string, string>
  settings?: BuildSettings
  distDir?: string
  /** Runs before the shell starts, to prepare its surroundings. */
  prepare?: (shell: TestShell) => void
}

interface TestView {
  webContents: TestPage
  bounds: Electron.Rectangle
  isVisible: boolean
  color: string
}

/** The whole main process with a fake runtime. Tests press keys, click and wait like a person. */
export class TestShell {
  readonly clock = new MovableClock()
  readonly updater = new TestUpdater()
  readonly macUpdater = new EventEmitter()
  readonly theme = new EventEmitter()
  readonly channels = new StandInChannels()
  readonly folder = mkdtempSync(join(tmpdir(), 'halvo-desktop-'))
  /**
   * The views of a window in the order they were added: the app's page first, then the strip.
   */
  readonly views = new Map<StandInWindow, TestView[]>()
  readonly opened: string[] = []
  readonly menus: unknown[] = []
  readonly questions: { message: string; detail?: string; buttons?: string[] }[] = []
  readonly app: StandInApp
  readonly protocol = {
    schemes: [] as object[],
    // Gives an error response until the shell registers its own function, which then replaces this
    // one.
    serve: async (_request: Request): Promise<Response> => Response.error(),
  }
  clipboard = ''
  /** The button that the person presses in the next dialogs, and what happens before. */
  answer = 0
  whileAsked = () => {}
  sources: { id: string; name: string }[] = [{ id: 'screen:0:0', name: 'Entire screen' }]
  screenAccess = 'granted'
  /** The output of the tool that checks the app's signature. */
  signature = 'Authority=Developer ID\nTeamIdentifier=ABCDE12345'
  workArea = { x: 0, y: 0, width: 1920, height: 1040 }
  readonly #sessions = new Map<string, TestSession>()

  constructor(isPackaged: boolean) {
    // Both folders are the same temporary one, so files saved there are removed with it after the
    // test.
    const folders = { userData: this.folder, downloads: this.folder }
    this.app = new StandInApp({ isPackaged, version: '1.2.3', folders })
  }

  session(partition = ''): TestSession {
    // Asking for the same partition again gives the same session, so a test reaches the handlers
    // that the shell set. No name means the default one.
    const session = this.#sessions.get(partition) ?? new TestSession()
    this.#sessions.set(partition, session)
    return session
  }

  get windows(): StandInWindow[] {
    return this.app.windows
  }

  /** The window that was opened first is number 0. */
  window(index = 0): StandInWindow {
    const win = this.windows[index]
    if (!win) throw new Error(`There is no window ${index}.`)
    return win
  }

  #view(index: number, layer: number): TestView {
    const view = this.views.get(this.window(index))?.[layer]
    if (!view) throw new Error(`Window ${index} has no view ${layer}.`)
    return view
  }

  appView = (index = 0) => this.#view(index, 0)
  strip = (index = 0) => this.#view(index, 1)
  page = (index = 0) => this.appView(index).webContents

  /** A page asks the main process; `frame` lets another frame of it ask. */
  ask(page: TestPage, channel: string, ...values: unknown[]): Promise<unknown> {
    return this.askFrom(page, page.frame, channel, ...values)
  }

  /**
   * A null frame stands for a message whose frame is already gone.
   */
  askFrom(page: TestPage, frame: TestFrame | null, channel: string, ...values: unknown[]): Promise<unknown> {
    return this.channels.invoke({ sender: page, senderFrame: frame }, channel, values)
  }

  tell(page: TestPage, channel: string, ...values: unknown[]): void {
    this.channels.emit(channel, { sender: page, senderFrame: page.frame }, ...values)
  }

  run = (command: string, page = this.page()) => this.ask(page, DESKTOP_CHANNELS.appCommand, command)
  setLive = (isLive: boolean, page = this.page()) => this.tell(page, DESKTOP_CHANNELS.liveSession, isLive)

  state = async (page = this.page()) => (await this.ask(page, DESKTOP_CHANNELS.appState)) as DesktopAppState

  updateStatus = async () => (await this.state()).update

  /** As when a page of the app opens another one in a window. */
  openFrom(page: TestPage, url: string): TestPage | null {
    const response = page.open(url)
    if (response.action === 'deny') return null
    const { webPreferences = {} } = response.overrideBrowserWindowOptions ?? {}
    const made = new TestPage(webPreferences)
    // The page is handed over before it loads, so listeners attached in createWindow hear its
    // first navigation.
    response.createWindow?.({ webContents: made } as never)
    void made.loadURL(url)
    return made
  }

  /**
   * The options are the last argument, since a parent window may come before them. The answer is
   * read after whileAsked(), which may therefore still change it, or start a meeting while the
   * question is open.
   */
  readonly #showQuestion = (...values: unknown[]) => {
    this.questions.push(values.at(-1) as (typeof this.questions)[number])
    this.whileAsked()
    return this.answer
  }

  #openView({ webPreferences, webContents }: ViewOptions) {
    // A page that was already made, as in openFrom(), is put into the view instead of a new one.
    const page = (webContents as unknown as TestPage | undefined) ?? new TestPage(webPreferences)
    const view: TestView = {
      webContents: page,
      bounds: { x: 0, y: 0, width: 0, height: 0 },
      isVisible: true,
      color: '',
    }
    // The setters are added to the same object that tests read, so bounds, visibility and colour
    // show up there at once.
    return Object.assign(view, {
      setBounds: (bounds: Electron.Rectangle) => void (view.bounds = bounds),
      setVisible: (isVisible: boolean) => void (view.isVisible = isVisible),
      setBackgroundColor: (color: string) => void (view.color = color),
    })
  }

  runtime(platform: NodeJS.Platform, systemVersion: string): Runtime {
    const display = () => ({ workArea: this.workArea })
    const runtime = {
      platform,
      systemVersion,
      execPath: '/opt/halvo/halvo',
      clock: this.clock,
      app: this.app,
      protocol: {
        registerSchemesAsPrivileged: (schemes: object[]) => void this.protocol.schemes.push(...schemes),
        handle: (_scheme: string, serve: typeof this.protocol.serve) => void (this.protocol.serve = serve),
      },
      // The body is the address itself, so a test can see which file would have been served.
      fetchFile: async (fileUrl: string) => new Response(fileUrl),
      openWindow: (options: object) => this.app.openWindow(options),
      openView: (options: ViewOptions) => this.#openView(options),
      addView: (win: StandInWindow, view: TestView) =>
        void this.views.set(win, [...(this.views.get(win) ?? []), view]),
      allWindows: () => this.windows,
      focusedWindow: () => this.windows.find((win) => win.isFocused()) ?? null,
      session: (partition?: string) => this.session(partition),
      channels: this.channels,
      // Finds a page only by its current frame. After a new load the old frame belongs to no page.
      pageOfFrame: (frame: TestFrame) =>
        [...this.views.values()].flat().find(({ webContents }) => webContents.frame === frame)?.webContents,
      screen: { getPrimaryDisplay: display, getDisplayMatching: display },
      capturer: { getSources: async () => this.sources },
      dialog: {
        showMessageBoxSync: this.#showQuestion,
        showMessageBox: async (...values: unknown[]) => ({ response: this.#showQuestion(...values) }),
      },
      clipboard: { writeText: async (text: string) => void (this.clipboard = text) },
      openExternal: async (address: string) => void this.opened.push(address),
      setMenu: (menu: unknown) => void this.menus.push(menu),
      theme: this.theme,
      systemPreferences: { getMediaAccessStatus: () => this.screenAccess },
      loadUpdater: async () => this.updater,
      macUpdater: this.macUpdater,
      // The signature goes to stderr, where codesign writes its details.
      runProgram: async () => ({ stdout: '', stderr: this.signature }),
    }
    // The cast turns off type checking here, so a function that is lacking shows up only when the
    // shell calls it.
    return runtime as unknown as Runtime
  }
}

/**
 * Starts the shell like on a person's computer: installed, on Windows 11. Tests can change this.
 */
export async function startTestShell(options: TestShellOptions = {}): Promise<TestShell> {
  const { platform = 'win32', systemVersion = '10.0.22631', isPackaged = true, env = {} } = options
  // Keeps the shell's log out of the test output. The spies still record the calls, so a test can
  // check them.
  for (const method of ['info', 'warn', 'log', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {})
  }
  const shell = new TestShell(isPackaged)
  // Registered before the shell starts, so the folder goes away even when the start fails. It
  // needs a running test.
  onTestFinished(() => rmSync(shell.folder, { recursive: true, force: true }))
  options.prepare?.(shell)
  await startShell(shell.runtime(platform, systemVersion), {
    folder: '/opt/halvo/desktop/dist',
    distDir: options.distDir,
    env,
    settings: options.settings,
  })
  // Lets work that the start did not wait for take its turn.
  await settle()
  return shell
}
