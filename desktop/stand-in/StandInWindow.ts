/*
 * Models a window as bounds plus a set of state names, and emits an event where a change matters
 * to listeners. Closing runs in two stages: `close` asks the listeners, and `destroy` ends the
 * window without asking.
 */
import { EventEmitter } from 'node:events'
import type { BaseWindowConstructorOptions, Rectangle } from 'electron'
import { Preventable } from './Preventable'

let lastId = 0

/** A window without a screen. It has the same state and events as a real one. */
export class StandInWindow extends EventEmitter {
  readonly id = (lastId += 1)
  readonly options: BaseWindowConstructorOptions
  title: string
  parent: StandInWindow | null = null
  #bounds: Rectangle
  readonly #states = new Set<'destroyed' | 'visible' | 'focused' | 'minimized' | 'maximized' | 'fullScreen'>()

  constructor(options: BaseWindowConstructorOptions) {
    super()
    this.options = options
    this.title = options.title ?? ''
    const { x = 0, y = 0, width = 800, height = 600 } = options
    this.#bounds = { x, y, width, height }
    // Visible from the start does not mean focused; focus comes from `show` or `focus`.
    if (options.show !== false) this.#states.add('visible')
  }

  isDestroyed = () => this.#states.has('destroyed')
  isVisible = () => this.#states.has('visible')
  isFocused = () => this.#states.has('focused')
  isMinimized = () => this.#states.has('minimized')
  isMaximized = () => this.#states.has('maximized')
  isFullScreen = () => this.#states.has('fullScreen')
  getBounds = () => this.#bounds
  getContentSize = () => [this.#bounds.width, this.#bounds.height]
  /**
   * Built from the window's number: window 1 gives `window:1001:0`.
   */
  getMediaSourceId = () => `window:${1000 + this.id}:0`

  show(): void {
    this.#states.add('visible')
    this.focus()
  }

  focus(): void {
    if (this.isFocused()) return
    this.#states.add('focused')
    this.emit('focus')
  }

  blur(): void {
    // `delete` tells whether the window had the focus, so blurring an unfocused window emits
    // nothing.
    if (this.#states.delete('focused')) this.emit('blur')
  }

  minimize(): void {
    this.#states.add('minimized')
    // The focus goes first, so `blur` arrives before `minimize`. `restore` does not bring it back.
    this.blur()
    this.emit('minimize')
  }

  restore(): void {
    this.#states.delete('minimized')
    this.emit('restore')
  }

  maximize(): void {
    this.#states.add('maximized')
    this.emit('maximize')
  }

  unmaximize(): void {
    this.#states.delete('maximized')
    this.emit('unmaximize')
  }

  setFullScreen(isOn: boolean): void {
    if (isOn === this.isFullScreen()) return
    if (isOn) this.#states.add('fullScreen')
    else this.#states.delete('fullScreen')
    this.emit(isOn ? 'enter-full-screen' : 'leave-full-screen')
  }

  setBounds(bounds: Partial<Rectangle>): void {
    // Fields left out keep their values, so a caller can change the height alone. `resize` follows
    // even when the size stays the same, whereas `setPosition` emits nothing.
    this.#bounds = { ...this.#bounds, ...bounds }
    this.emit('resize')
  }

  setPosition(x: number, y: number): void {
    this.#bounds = { ...this.#bounds, x, y }
  }

  setTitle(title: string): void {
    this.title = title
  }

  setParentWindow(parent: StandInWindow | null): void {
    this.parent = parent
  }

  /** Returns false if a listener prevented it. The window may still close later. */
  close(): boolean {
    if (this.isDestroyed()) return true
    const event = new Preventable()
    this.emit('close', event)
    if (!event.defaultPrevented) this.destroy()
    return !event.defaultPrevented
  }

  destroy(): void {
    if (this.isDestroyed()) return
    // Clears every other state before `closed` goes out, so listeners already see a window that is
    // destroyed, hidden and unfocused.
    this.#states.clear()
    this.#states.add('destroyed')
    this.emit('closed')
  }
}
