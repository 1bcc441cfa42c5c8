/*
 * Plays a web page for the shell without rendering anything. Calls from the shell are recorded in
 * plain fields that a test reads, and calls from the test are turned into events like those that
 * Electron emits. Loading, reloading and following a link all go through loadURL(), which asks
 * about unsaved work first and then changes the address and frame. Events that can be prevented
 * are judged right after emit(), so listeners must call preventDefault() synchronously.
 */
import { EventEmitter } from 'node:events'
import type { WebPreferences, WindowOpenHandlerResponse } from 'electron'
import { Preventable } from '../stand-in/Preventable'

type WindowOpenHandler = (details: { url: string }) => WindowOpenHandlerResponse

export interface TestFrame {
  url: string
  parent: TestFrame | null
  processId: number
  routingId: number
  send: (channel: string, ...values: unknown[]) => void
}

/**
 * Runs on across all pages made in this module, so two of them never share an id.
 */
let lastId = 0

const loadError = (code: number, description: string) =>
  Object.assign(new Error(`${description} (${code})`), { errno: code, code: description })

/** A page without a browser engine. It loads at once, unless a test changes this. */
export class TestPage extends EventEmitter {
  readonly id = (lastId += 1)
  readonly preferences: WebPreferences
  readonly received: { channel: string; values: unknown[] }[] = []
  readonly scripts: string[] = []
  zoomFactor = 1
  hasFocus = false
  hasDevTools = false
  baseUrl = ''
  /** Whether the page asks before it is left, because of unsaved work. */
  hasUnsavedWork = false
  /** It takes a moment to close, as real pages do. */
  closesLate = false
  /** The page doesn't react to anything. */
  hangs = false
  /**
   * Applies to each load from now on, not just the next one, until it is set back to null.
   */
  failure: { code: number; description: string } | null = null
  topRow = Buffer.alloc(0)
  frame: TestFrame
  #url = ''
  #destroyed = false
  #openWindow: WindowOpenHandler = () => ({ action: 'deny' })

  constructor(preferences: WebPreferences) {
    super()
    this.preferences = preferences
    this.frame = this.#frameOf('')
  }

  #frameOf(url: string): TestFrame {
    const send = (channel: string, ...values: unknown[]) => this.send(channel, ...values)
    return { url, parent: null, processId: this.id, routingId: 1, send }
  }

  isDestroyed = () => this.#destroyed
  getURL = () => this.#url
  send = (channel: string, ...values: unknown[]) => void this.received.push({ channel, values })
  focus = () => void (this.hasFocus = true)
  setZoomFactor = (factor: number) => void (this.zoomFactor = factor)
  setVisualZoomLevelLimits = async () => {}
  setWindowOpenHandler = (handler: WindowOpenHandler) => void (this.#openWindow = handler)
  openDevTools = () => void (this.hasDevTools = true)
  closeDevTools = () => void (this.hasDevTools = false)
  toggleDevTools = () => void (this.hasDevTools = !this.hasDevTools)
  isDevToolsFocused = () => false
  reload = () => void this.loadURL(this.#url).catch(() => {})
  reloadIgnoringCache = () => this.reload()
  loadFile = (path: string) => this.loadURL(`file://${path}`)
  executeJavaScript = async (script: string) => void this.scripts.push(script)

  capturePage = async () => ({
    // The bitmap counts four bytes for each pixel, so a row of 8 bytes gives a width of 2. An
    // empty row gives a picture of 0 by 0.
    getSize: () => ({ width: this.topRow.length / 4, height: this.topRow.length > 0 ? 10 : 0 }),
    crop: () => ({ toBitmap: () => this.topRow }),
  })

  async loadURL(url: string, { baseURLForDataURL = '' } = {}): Promise<void> {
    // A page that stays keeps its address and frame, and no navigation event is emitted.
    if (!this.#mayUnload()) throw loadError(-3, 'ERR_ABORTED')
    this.baseUrl = baseURLForDataURL
    // Addresses with data: load even while a failure is set, so that an error page can still be
    // shown.
    const failure = url.startsWith('data:') ? null : this.failure
    this.emit('did-start-navigation', { url, isMainFrame: true, isSameDocument: false })
    if (failure) {
      this.emit('did-fail-load', {}, failure.code, failure.description, url, true)
      throw loadError(failure.code, failure.description)
    }
    this.#url = url
    // Each load makes a new frame object, so one kept from before the load no longer equals
    // page.frame.
    this.frame = this.#frameOf(url)
    this.emit('did-navigate', {}, url)
    this.emit('did-finish-load')
  }

  #mayUnload(): boolean {
    if (!this.hasUnsavedWork) return true
    const event = new Preventable()
    this.emit('will-prevent-unload', event)
    // Preventing this event means leaving the page despite its unsaved work, as in Electron.
    // Without a listener the page stays.
    return event.defaultPrevented
  }

  close({ waitForBeforeUnload = false } = {}): void {
    // Only a close that waits can be held up by a hanging page or unsaved work; a plain close()
    // goes through.
    if (this.#destroyed || (waitForBeforeUnload && (this.hangs || !this.#mayUnload()))) return
    if (this.closesLate) setImmediate(() => this.#destroy())
    else this.#destroy()
  }

  #destroy() {
    // Two late closes may both be waiting, but the event goes out once.
    if (this.#destroyed) return
    this.#destroyed = true
    this.emit('destroyed')
  }

  /** Simulates a click on a link. Returns whether the page may follow it. */
  follow(url: string): boolean {
    const event = new Preventable({ url })
    this.emit('will-navigate', event)
    if (!event.defaultPrevented) void this.loadURL(url).catch(() => {})
    return !event.defaultPrevented
  }

  /** Whether a server may send the page, or a frame in it, on to another address. */
  redirect(url: string, isMainFrame = true): boolean {
    const event = new Preventable({ url, isMainFrame })
    this.emit('will-redirect', event)
    return !event.defaultPrevented
  }

  open(url: string): WindowOpenHandlerResponse {
    return this.#openWindow({ url })
  }

  crash(reason?: string): void {
    this.emit('render-process-gone', {}, { reason })
  }

  click(): void {
    this.emit('before-mouse-event', new Preventable(), { type: 'mouseDown' })
  }

  /** Whether the page still got the key. */
  press(
    key: string,
    modifiers: Partial<Record<'control' | 'meta' | 'alt' | 'shift' | 'isAutoRepeat', boolean>> = {},
  ) {
    const event = new Preventable()
    const none = { control: false, meta: false, alt: false, shift: false, isAutoRepeat: false }
    this.emit('before-input-event', event, { type: 'keyDown', key, code: '', ...none, ...modifiers })
    return !event.defaultPrevented
  }

  lastReceived(channel: string): unknown {
    return this.received.findLast((message) => message.channel === channel)?.values[0]
  }
}
