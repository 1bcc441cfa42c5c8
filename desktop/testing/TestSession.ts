/*
 * Stands in for a browser session by keeping the handlers that the shell sets, so that a test can
 * put questions to them. Setting a kind of handler again replaces the earlier one. Permission
 * answers come back at once, a screen request as a promise, and downloads go through an event.
 */
import { EventEmitter } from 'node:events'
import type { Streams } from 'electron'
import type { ShellSession } from '../runtime/Runtime'
import type { TestFrame, TestPage } from './TestPage'

type Handlers = {
  check: NonNullable<Parameters<ShellSession['setPermissionCheckHandler']>[0]>
  request: NonNullable<Parameters<ShellSession['setPermissionRequestHandler']>[0]>
  capture: NonNullable<Parameters<ShellSession['setDisplayMediaRequestHandler']>[0]>
}

export class TestSession extends EventEmitter {
  #handlers: Partial<Handlers> = {}
  usesSystemPicker = false
  readonly webRequest = { onErrorOccurred: () => {} }

  setPermissionCheckHandler = (handler: Handlers['check']) => void (this.#handlers.check = handler)
  setPermissionRequestHandler = (handler: Handlers['request']) => void (this.#handlers.request = handler)
  setDisplayMediaRequestHandler = (handler: Handlers['capture'], options?: { useSystemPicker: boolean }) => {
    this.#handlers.capture = handler
    this.usesSystemPicker = options?.useSystemPicker === true
  }

  isAllowed(permission: string, origin: string): boolean {
    // With no check handler set, everything is allowed.
    return this.#handlers.check?.(null, permission as 'media', origin, {} as never) ?? true
  }

  grants(page: TestPage, permission: string, requestingUrl = page.getURL()): boolean | undefined {
    // Stays undefined when there is no handler, or when it answers only after it has returned.
    let answer: boolean | undefined
    const details = { requestingUrl, isMainFrame: requestingUrl === page.getURL() } as never
    this.#handlers.request?.(
      page as never,
      permission as 'media',
      (isGranted) => (answer = isGranted),
      details,
    )
    return answer
  }

  /** Simulates a page's request to share the screen. Resolves with what the page gets. */
  capture(frame: TestFrame | null, facts: Record<string, unknown> = {}): Promise<Streams | null> {
    // Without a handler the promise never resolves. Values in facts replace the defaults, so a
    // test can leave out the user gesture or change the origin.
    return new Promise((resolve) => {
      const request = {
        frame,
        securityOrigin: frame ? new URL(frame.url).origin : '',
        audioRequested: false,
        videoRequested: true,
        userGesture: true,
        ...facts,
      }
      this.#handlers.capture?.(request as never, resolve)
    })
  }

  download(suggestedName: string): { path: string; finish: () => void } {
    const item = Object.assign(new EventEmitter(), {
      path: '',
      getFilename: () => suggestedName,
      setSavePath: (path: string) => void (item.path = path),
      finish: () => void item.emit('done'),
    })
    // Listeners run during emit(), so a path that they set at once is already in the returned
    // item.
    this.emit('will-download', {}, item)
    return item
  }
}
