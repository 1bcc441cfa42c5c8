/*
 * Keeps the list of open windows and plays the application's events around them. A window enters
 * the list when it opens and leaves on its `closed` event, which is also where the end of the last
 * window is noticed, unless a quit is under way.
 */
import { EventEmitter } from 'node:events'
import type { BaseWindowConstructorOptions } from 'electron'
import { StandInWindow } from './StandInWindow'

interface AppFacts {
  isPackaged: boolean
  version: string
  folders: Record<string, string>
}

/** The life of the application: its windows, and how it quits. */
export class StandInApp extends EventEmitter {
  readonly isPackaged: boolean
  readonly switches = new Map<string, string | undefined>()
  readonly commandLine = {
    appendSwitch: (name: string, value?: string) => void this.switches.set(name, value),
  }
  readonly windows: StandInWindow[] = []
  userModelId = ''
  hasQuit = false
  readonly #facts: AppFacts
  #isQuitting = false

  constructor(facts: AppFacts) {
    super()
    this.#facts = facts
    this.isPackaged = facts.isPackaged
  }

  whenReady = async () => {}
  getVersion = () => this.#facts.version
  getPath = (name: string) => this.#facts.folders[name] ?? ''
  setAppUserModelId = (id: string) => void (this.userModelId = id)

  openWindow(options: BaseWindowConstructorOptions): StandInWindow {
    const win = new StandInWindow(options)
    this.windows.push(win)
    win.on('focus', () => this.windows.forEach((other) => other !== win && other.blur()))
    win.on('closed', () => {
      this.windows.splice(this.windows.indexOf(win), 1)
      if (this.windows.length === 0 && !this.#isQuitting) this.emit('window-all-closed')
    })
    return win
  }

  /** Closes every window; the first that refuses calls the quit off. */
  quit(): void {
    if (this.hasQuit) return
    this.emit('before-quit')
    this.#isQuitting = true
    // Walks a copy, because each closing window removes itself from the list. Windows closed
    // before a refusal stay closed.
    const isFree = [...this.windows].every((win) => win.close())
    this.#isQuitting = false
    // A listener may have called `quit` again during the closing, and `quit` must be emitted once.
    if (!isFree || this.hasQuit) return
    this.hasQuit = true
    this.emit('quit')
  }
}
