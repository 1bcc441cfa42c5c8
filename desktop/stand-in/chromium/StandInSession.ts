import { EventEmitter } from 'node:events'
import type { Streams } from 'electron'
import type { Download } from 'playwright-core'
import type { ShellSession } from '../../runtime/Runtime'
import type { ShellFrame } from './ChromiumPage'

type RequestHandler = NonNullable<Parameters<ShellSession['setPermissionRequestHandler']>[0]>
type CaptureHandler = NonNullable<Parameters<ShellSession['setDisplayMediaRequestHandler']>[0]>

/** The browser's names of permissions, with the names that the shell uses. */
const PERMISSIONS = {
  camera: 'media',
  microphone: 'media',
  'clipboard-read': 'clipboard-read',
  'clipboard-write': 'clipboard-sanitized-write',
  geolocation: 'geolocation',
  notifications: 'notifications',
} as const

/** Stores what the shell allows its pages. */
export class StandInSession extends EventEmitter {
  readonly webRequest = { onErrorOccurred: () => {} }
  #requestHandler: RequestHandler = (_page, _permission, answer) => answer(false)
  #captureHandler: CaptureHandler = (_request, answer) => answer(null)

  setPermissionCheckHandler = () => {}
  setPermissionRequestHandler = (handler: RequestHandler) => void (this.#requestHandler = handler)
  setDisplayMediaRequestHandler = (handler: CaptureHandler) => void (this.#captureHandler = handler)

  /** The browser wants to know beforehand, so the shell is asked for each. */
  grantedTo(requestingUrl: string): string[] {
    const isGranted = (permission: string) => {
      let answer = false
      const note = (isAllowed: boolean) => void (answer = isAllowed)
      this.#requestHandler({ getURL: () => requestingUrl } as never, permission as 'media', note, {
        requestingUrl,
      } as never)
      return answer
    }
    return Object.entries(PERMISSIONS).flatMap(([name, permission]) => (isGranted(permission) ? [name] : []))
  }

  capture(
    frame: ShellFrame,
    facts: { audioRequested: boolean; userGesture: boolean },
  ): Promise<Streams | null> {
    const securityOrigin = frame.url.startsWith('halvo-studio:')
      ? 'halvo-studio://app'
      : new URL(frame.url).origin
    return new Promise((resolve) =>
      this.#captureHandler({ frame, securityOrigin, videoRequested: true, ...facts } as never, resolve),
    )
  }

  download(source: Download): void {
    const item = Object.assign(new EventEmitter(), {
      getFilename: () => source.suggestedFilename(),
      setSavePath: (path: string) =>
        void source.saveAs(path).then(
          () => item.emit('done', {}, 'completed'),
          () => item.emit('done', {}, 'interrupted'),
        ),
    })
    this.emit('will-download', {}, item)
  }
}
